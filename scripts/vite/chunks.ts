import type { Plugin, Rolldown } from "vite";

const ENTRY = "src/app/main.ts";
const APP = "src/app/start-app.ts";
const SIDEBAR = "src/screen/sidebar/";
const FRAMES = "src/app/later/server-frames.ts";

type Graph = Pick<Rolldown.ChunkingContext, "getModuleInfo">;

/** The loads that bring this module with them: the page's entry and the targets of `import()`. */
function rootsOf(id: string, graph: Graph): string[] {
  const reached = new Set([id]);
  for (const module of reached)
    for (const importer of graph.getModuleInfo(module)?.importers ?? []) reached.add(importer);
  return [...reached].filter(
    (module) => module.endsWith(ENTRY) || graph.getModuleInfo(module)?.dynamicImporters.length,
  );
}

function chunkOf(id: string, graph: Graph): string | null {
  const roots = rootsOf(id, graph);
  if (roots.some((root) => root.endsWith(ENTRY))) return "index";
  if (roots.some((root) => root.endsWith(APP))) return "app";
  if (roots.length < 2 || roots.includes(id)) return null;
  // Whoever signs in needs these at once, so they must not bring along what all the other lazy parts share.
  if (roots.some((root) => root.includes(SIDEBAR) || root.endsWith(FRAMES))) return "signed-in";
  return "app-shared";
}

/**
 * Left alone, the bundler makes a file of every set of modules that two lazy parts share, some two hundred
 * in all. This keeps the start to two files, the entry and the app, and what only the lazy parts share to two more.
 */
export function fewChunks(): Plugin {
  return {
    name: "few-chunks",
    apply: "build",
    config: () => ({
      build: {
        rolldownOptions: {
          output: {
            codeSplitting: {
              includeDependenciesRecursively: false,
              groups: [{ name: chunkOf, debugName: "by-roots" }],
            },
          },
        },
      },
    }),
    // The entry imports the app dynamically. This fetches it, and what it needs, beside the entry and not after it.
    transformIndexHtml: (_, { bundle = {} }) =>
      Object.values(bundle)
        .filter((chunk) => chunk.type === "chunk" && (chunk.name === "app" || chunk.name === "rolldown-runtime"))
        .map(({ fileName }) => ({
          tag: "link",
          attrs: { rel: "modulepreload", crossorigin: true, href: `./${fileName}` },
          injectTo: "head",
        })),
  };
}
