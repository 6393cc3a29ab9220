/**
 * NAME     final-cut-export: takes a timeline that Final Cut exported, once Final Cut's own DTD accepts it
 */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { checkFcpxml } from "#main/editing/fcp/check-fcpxml.ts";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import type { Clock } from "#main/shared/clock.ts";
import { sha256, type UnknownRecord } from "#main/shared/values.ts";
import { findExports } from "./find-exports.ts";
import { SHARED_LINES } from "./lines.ts";
import { MAX_TIMELINE_BYTES, packTimeline } from "./pack-timeline.ts";
import type { ExportReader, ReadOutcome } from "./walkthrough.ts";
import { xmlExported } from "./xml-exported.ts";

/**
 * Decides whether one watched Final Cut export may be used and, if so, packs it as a timeline
 * fact. `finish` runs its checks from cheap to costly: last seen size, DTD, the `xmlExported`
 * verdict, then the bytes themselves. Refusals and success share one evidence record, filled in
 * along the way.
 */
const LINES = {
  ...SHARED_LINES,
  invalid: "That file isn't a timeline that Final Cut accepts, so I won't use it.",
  unchecked: "I couldn't check that timeline, so I won't use it.",
  walkthrough: (folder: string, project: string, library: string | null) =>
    `To see your changes I need "${project}" from Final Cut${library ? `, in the library "${library}"` : ""}. Choose File, then Export XML, and save it in ${folder}.`,
};
export function finalCutReader({ clock, apps }: ToolDeps & { clock: Clock }): ExportReader {
  const tools: ToolDeps = apps ? { apps } : {};
  return {
    flow: "F",
    lines: LINES,
    find: (entries) => findExports(entries),
    async finish({ file, mtimeMs, sizes }, route, { dir, label, since }) {
      const evidence: UnknownRecord = { file_name: basename(file), sizes, dtd: null };
      const refuse = (why: string, line: string, post?: UnknownRecord): ReadOutcome => ({
        ok: false,
        why,
        route,
        line,
        evidence,
        ...(post && { post }),
      });
      // The size comes from the watch, so an oversized file is refused before the DTD check or a
      // read, with `dtd` still null in its evidence. An empty list counts as 0 and passes.
      if ((sizes.at(-1) ?? 0) > MAX_TIMELINE_BYTES) return refuse("too-large", LINES.tooLarge);
      const appPath = (await findFinalCut(tools))?.appPath;
      const dtd = await checkFcpxml(file, { ...tools, appPath });
      // Changes the record that `refuse` already holds, so later refusals carry the DTD result
      // too.
      evidence["dtd"] = dtd.ok
        ? { ok: true, version: dtd.version }
        : { ok: false, why: dtd.why, line: dtd.line ?? null };
      const post = { ...xmlExported({ dir, file, since, mtimeMs, sizes, dtd }) };
      if (!dtd.ok || post.verdict !== "verified") {
        // A DTD that rejected the file gives "invalid"; one that couldn't run, such as
        // "no-xmllint", gives "not-checked". Other reasons, such as "stale", keep their name and
        // get the `notSeen` line.
        const why = post.why === "dtd" ? "invalid" : (post.why ?? "not-checked");
        const said = { invalid: LINES.invalid, "not-checked": LINES.unchecked }[why];
        return refuse(why, said ?? LINES.notSeen(label), post);
      }
      const bytes = await readFile(file).catch(() => null);
      if (!bytes) return refuse("unreadable", LINES.notSeen(label), post);
      // Only what the check has seen is used.
      if (sha256(bytes) !== dtd.sha256) return refuse("changed", LINES.invalid, post);
      const { version } = dtd;
      const fact = packTimeline(bytes, { file, version, route, at: clock.now() });
      if (!fact) return refuse("too-large", LINES.tooLarge, post);
      return { ok: true, route, fact, post, evidence, line: LINES.read };
    },
  };
}
