// The esbuild plugins of the build.
import { readFile } from "node:fs/promises";
import { posix } from "node:path";
import { outputPath, outputSpecifier, resolveImport, toProjectPath } from "./paths.mjs";

/** Holds every file of the main-process bundle, without subfolders, and the workers of all bundles. */
export const BUNDLE_FOLDER = "src/main";

/** How a module names a worker's entry file. Bundlers do not follow it. */
const WORKER_URL = /new URL\(\s*["']([^"']+\.ts)["'],\s*import\.meta\.url,?\s*\)/;
const OWN_LOCATION = new RegExp(`${WORKER_URL.source}|import\\.meta\\.(url|dirname)`, "g");

/** Keeps each import as an import of the built .js file, since Node 20 cannot load .ts. */
export function fileByFile() {
  return {
    name: "file-by-file",
    setup({ onResolve, onLoad, initialOptions: { absWorkingDir: root } }) {
      onResolve({ filter: /^[.#].*\.ts$/ }, ({ path, importer, kind }) => {
        if (kind === "entry-point") return undefined;
        const from = toProjectPath(root, importer);
        return { path: outputSpecifier(from, resolveImport(path, from)), external: true };
      });
      onLoad({ filter: /\.ts$/ }, async ({ path }) => {
        const text = await readFile(path, "utf8");
        const contents = text.replace(OWN_LOCATION, (match, worker) =>
          worker ? match.replace(worker, worker.replace(/\.ts$/, ".js")) : match,
        );
        return { contents, loader: "ts" };
      });
    },
  };
}

/**
 * Makes `import.meta.url` and `import.meta.dirname` in a bundled module name the module's own folder, where its data files
 * are copied. The bundle's files stand in `folder`, without subfolders. Adds each worker entry that a module names to
 * `workers`.
 */
export function keepLocations(workers, folder) {
  return {
    name: "keep-locations",
    setup({ onLoad, initialOptions: { absWorkingDir: root } }) {
      onLoad({ filter: /\.ts$/ }, async ({ path }) => {
        const file = toProjectPath(root, path);
        const own = outputSpecifier(`${folder}/index.js`, file);
        const text = await readFile(path, "utf8");
        const contents = text.replace(OWN_LOCATION, (_match, worker, property) => {
          if (property === "url") return `new URL("${own}", import.meta.url).href`;
          if (property === "dirname") return `import.meta.dirname.concat("/${posix.dirname(own)}")`;
          const entry = resolveImport(worker, file);
          workers.add(entry);
          const built = outputSpecifier(
            `${folder}/index.js`,
            `${BUNDLE_FOLDER}/${workerName(entry)}.js`,
          );
          return `new URL("${built}", import.meta.url)`;
        });
        return { contents, loader: "ts" };
      });
    },
  };
}

/**
 * Bundles every feature that is always on into one file. Each `import()` in wires.ts would start a file of its own, and the
 * code that they share another for each combination: hundreds of files, which take longer to open than to run.
 */
export function bundleFeatures() {
  return {
    name: "bundle-features",
    setup({ onLoad }) {
      onLoad({ filter: /[\\/]main-impl[\\/]wires\.ts$/ }, async ({ path }) => {
        const imports = [];
        const text = await readFile(path, "utf8");
        const list = text.replace(
          /^  (\w+): \(\) => import\((".+?")\),$/gm,
          (_line, name, file) => {
            imports.push(`import * as ${name} from ${file};`);
            return `  ${name}: async () => ${name},`;
          },
        );
        return { contents: [...imports, list].join("\n"), loader: "ts" };
      });
    },
  };
}

/** Returns the name of a worker's bundle inside BUNDLE_FOLDER, without its extension. */
export function workerName(entry) {
  return outputPath(entry).replace(/\.js$/, "").replaceAll("/", "-");
}

/** Keeps `import("….module.ts")` in a page as an import of a separate file. */
export function lazyPageModules(page) {
  return {
    name: "lazy-page-modules",
    setup({ onResolve, initialOptions: { absWorkingDir: root } }) {
      onResolve({ filter: /\.module\.ts$/ }, ({ path, importer, kind }) => {
        if (kind !== "dynamic-import") return undefined;
        const module = resolveImport(path, toProjectPath(root, importer));
        return { path: outputSpecifier(page, module), external: true };
      });
    },
  };
}
