/**
 * NAME     fingerprint: changes when a Premiere Pro, a template or a plug-in is installed, updated or removed
 */
import { join } from "node:path";
import { sha256 } from "#main/shared/values.ts";
import { fileStamp, statLines } from "../stat-lines.ts";
import { findPremiere } from "./installs.ts";
import { BUNDLE_EXT_RE, pluginRoots, type PremiereSources, templateRoots } from "./places.ts";

export type PremiereFingerprint =
  | { ok: true; fingerprint: string }
  | { ok: false; installed: false | null; reason: "not-installed" | "unreadable" };

/**
 * Gathers one line for each thing that may change and hashes them all together. The order of the
 * lines is part of the result, so the same state has to be listed in the same order each time.
 */
export async function premiereFingerprint(
  sources: PremiereSources = {},
): Promise<PremiereFingerprint> {
  const { installs, unreadable } = await findPremiere(sources);
  const [first] = installs;
  // With an install that can't be read, nobody knows whether the app is there, so installed is
  // null and not false.
  if (!first)
    return unreadable.length > 0
      ? { ok: false, installed: null, reason: "unreadable" }
      : { ok: false, installed: false, reason: "not-installed" };
  // String keeps a null version visible as "null", where join would make it empty.
  const lines = installs.map(({ bundle, app: { version, build, path } }) =>
    ["app", bundle, version, build, path].map(String).join("\t"),
  );
  lines.push(`info\t${await fileStamp(join(first.app.path, "Contents/Info.plist"))}`);
  // Only the first install's own templates are included, though every install has its line above.
  for (const { dir, source } of templateRoots(first.app.path, sources.home))
    lines.push(["templates", source, dir].join("\t"), ...(await statLines(dir)));
  for (const { dir, source } of pluginRoots(sources)) {
    lines.push(["plug-ins", source, dir].join("\t"));
    const prune = (_: string, name: string) => BUNDLE_EXT_RE.test(name);
    for (const line of await statLines(dir, { maxDepth: 4, prune })) {
      lines.push(line);
      // The path is the first field and is relative to dir, hence the join below.
      const [path = ""] = line.split("\t");
      // A bundle that is updated in place keeps its folder's time.
      if (BUNDLE_EXT_RE.test(path))
        lines.push(`${path}/info\t${await fileStamp(join(dir, path, "Contents/Info.plist"))}`);
    }
  }
  return { ok: true, fingerprint: `sha256:${sha256(lines.join("\n"))}` };
}
