import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Plugin } from "vite";

const require = createRequire(import.meta.url);

/** Only the shape matters to a mask, so everything else is cut from the drawing. */
function maskUrl(name: string, color = "black"): string {
  const source = readFileSync(require.resolve(`lucide-static/icons/${name}.svg`), "utf8");
  const shapes = source
    .replace(/^[\s\S]*?<svg[^>]*>|<\/svg>/g, "")
    .replace(/\s*\n\s*| (?=\/>)/g, "")
    .replaceAll('"', "'");
  const stroke = `fill='none' stroke='${color}' stroke-width='2' stroke-linecap='round' stroke-linejoin='round'`;
  const svg = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' ${stroke}>${shapes}</svg>`;
  return `url("data:image/svg+xml,${svg.replace(/[<>#]/g, encodeURIComponent)}")`;
}

/**
 * Lets a style sheet say `icon("send")` for that icon as an inline image, to be used as a mask.
 * Where no mask is possible, `icon("send", "gray")` gives it a colour of its own.
 */
export function inlineIcons(): Plugin {
  const postcssPlugin = {
    postcssPlugin: "inline-icons",
    Declaration(declaration: { value: string }) {
      if (!declaration.value.includes("icon(")) return;
      declaration.value = declaration.value.replace(
        /\bicon\("([\w-]+)"(?:,\s*"(\w+)")?\)/g,
        (_, name: string, color?: string) => maskUrl(name, color),
      );
    },
  };
  return {
    name: "inline-icons",
    config: () => ({ css: { postcss: { plugins: [postcssPlugin] } } }),
    // The icons' licence asks that its notice goes with every copy.
    generateBundle() {
      const source = readFileSync(require.resolve("lucide-static/LICENSE"), "utf8");
      this.emitFile({ type: "asset", fileName: "lucide-license.txt", source });
    },
  };
}
