/**
 * NAME     module-versions: lists the modules in this build and their versions
 * PURPOSE  A user's report identifies exactly what is running. The list comes from the source
 *          folders.
 * SCOPE    moduleVersions
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { ModuleVersion } from "#bridge/types/host.ts";
import { sourceRoot } from "#main/shared/paths.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord } from "#main/shared/values.ts";

const DEPTH = 3;
const MANIFEST = "module.json";
const known = new Map<string, readonly ModuleVersion[]>();

/** Cached per root. */
export function moduleVersions(root = sourceRoot()): readonly ModuleVersion[] {
  const found = known.get(root) ?? Object.freeze(manifestsIn(root, DEPTH).sort(byId));
  known.set(root, found);
  return found;
}

function manifestsIn(folder: string, deeper: number): ModuleVersion[] {
  const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  return entries.flatMap((entry) => {
    if (entry.isDirectory()) {
      const isOurs = !entry.name.startsWith(".") && entry.name !== "node_modules";
      return isOurs && deeper > 0 ? manifestsIn(join(folder, entry.name), deeper - 1) : [];
    }
    return entry.name === MANIFEST ? readManifest(join(folder, entry.name)) : [];
  });
}

function readManifest(path: string): ModuleVersion[] {
  const { id, kind, version } = parseRecord(attempt(() => readFileSync(path, "utf8")) ?? "") ?? {};
  if (typeof id !== "string" || !id || typeof version !== "string" || !version) return [];
  return [Object.freeze({ id, kind: typeof kind === "string" ? kind : null, version })];
}

/** Locale-independent order. */
function byId(a: ModuleVersion, b: ModuleVersion): number {
  return a.id < b.id ? -1 : Number(a.id > b.id);
}
