// Path arithmetic of the build. Project paths are relative to the project root and use forward slashes on every system.
import nativePath, { posix } from "node:path";

const ALIASES = {
  "#main/": "app/src/",
  "#page/": "app/renderer/",
  "#bridge/": "app/bridge/",
  "#dev/": "dev/",
};

/** Converts an absolute path of the operating system to a project path. */
export function toProjectPath(root, absolute, path = nativePath) {
  return path.relative(root, absolute).split(path.sep).join("/");
}

/** Returns a source file's path inside dist/. app/ becomes the top level; dev/ keeps its name. */
export function outputPath(file) {
  return file.replace(/^app\//, "").replace(/\.ts$/, ".js");
}

/** Returns the project path that `specifier` names when `importer` imports it. */
export function resolveImport(specifier, importer) {
  const alias = Object.keys(ALIASES).find((name) => specifier.startsWith(name));
  if (alias) return ALIASES[alias] + specifier.slice(alias.length);
  return posix.join(posix.dirname(importer), specifier);
}

/** Returns the specifier by which the output of `importer` imports the output of `file`. */
export function outputSpecifier(importer, file) {
  // Rooted, so that the working directory, which is not a POSIX path on Windows, plays no part.
  const from = posix.dirname(`/${outputPath(importer)}`);
  const path = posix.relative(from, `/${outputPath(file)}`);
  return path.startsWith("../") ? path : `./${path}`;
}
