/**
 * NAME     broll-scope: decides whether the engine may have a clip read for a cutaway
 * PURPOSE  Only the job's own clips are read, and only under the folders that the user chose.
 */
export interface BrollScope {
  files: readonly string[];
  roots: readonly string[];
}

/** The rules of one system's paths, as `node:path` has them. */
export interface PathRules {
  resolve: (path: string) => string;
  sep: string;
}

export function clipInScope(
  file: unknown,
  scope: BrollScope,
  { resolve, sep }: PathRules,
): boolean {
  if (typeof file !== "string" || file === "" || resolve(file) !== file) return false;
  const isUnderRoot = scope.roots.some((root) => root !== "" && file.startsWith(root + sep));
  return isUnderRoot && scope.files.includes(file);
}
