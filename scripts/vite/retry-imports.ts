import type { Plugin } from "vite";

const IMPORT_CHUNK = `
function importChunk(path) {
  const failures = (globalThis.__tolvira_failed_imports ??= {});
  return import(failures[path] ? path + "?retry=" + failures[path] : path).catch((error) => {
    failures[path] = (failures[path] ?? 0) + 1;
    throw error;
  });
}`.replace(/\n\s*/g, "");

/**
 * Browsers remember a failed `import()` for the life of the page. This makes every later attempt ask
 * for a changed address, so that retrying a lazily loaded module really fetches it again.
 */
export function retryImports(): Plugin {
  return {
    name: "retry-imports",
    generateBundle: {
      // Vite finds the modules to preload by the very calls that are rewritten here.
      order: "post",
      handler(_, bundle) {
        for (const chunk of Object.values(bundle)) {
          if (chunk.type !== "chunk" || chunk.dynamicImports.length === 0) continue;
          chunk.code = `${chunk.code.replace(/\bimport\((?=[`"']\.\/)/g, "importChunk(")}\n${IMPORT_CHUNK}`;
        }
      },
    },
  };
}
