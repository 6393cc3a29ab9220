/**
 * NAME     editor-delivery: takes a finished edit into Premiere Pro or DaVinci Resolve
 * PURPOSE  These editors open nothing by themselves: the Operator's steps bring the project in, after a tap.
 * NOTES    The project is held to its recording before anything is offered.
 */
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename, dirname, extname } from "node:path";
import { linesFor } from "#main/editing/cards/index.ts";
import { rationalText, sameRational } from "#main/editing/fcp/media-time.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { beginOffer, newOfferId, noteBegun, runOffer } from "./operator-sessions.ts";
import type { StepArgs } from "../operator.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";
import { movieOf } from "../export/export.ts";
import { addGap, finish } from "../export/finish.ts";
import { expectedMovie } from "../export/movie-checks.ts";
import { projectFacts, sequenceExpect, sequenceFacts } from "./project-facts.ts";
import { afterPremiereImport, VERIFIED_CHECKS } from "./premiere-export.ts";
import { untilProjectOpen } from "./premiere-open.ts";
import { mainProject, tagStart, versionTag } from "./project-file.ts";
import { noteFinish, unrunFinish } from "./resolve-finish.ts";
import { refusedByResolve, resolveArgs, resolveLuts, untilResolveOpen } from "./resolve-import.ts";

/**
 * Wider than what can be brought in: it tells whether the job wrote a project of some kind.
 * Without a `g` flag, `test` keeps no position between calls.
 */
const ANY_PROJECT = /\.(?:fcpxml|fcpxmld|xml|otio|edl)$/i;
const IMPORT_RECIPES = {
  resolve: "resolve.import-timeline",
  premiere: "premiere.import-files",
} as const;

/**
 * Picks the project, holds it to the recording's rate, notes its file and then offers the import.
 * Each way out before the offer goes through `finish`, except when the run has left `delivering`
 * during the save.
 */
export async function deliverToEditor(
  lane: Lane,
  run: EditRun,
  written: readonly string[],
): Promise<void> {
  const delivery = (run.delivery ??= { gaps: [] });
  // Files in subfolders or elsewhere are left out, since only the run's own folder is delivered.
  const files = written.filter((file) => dirname(file) === run.outDir);
  const file = mainProject(run, files);
  if (!file) {
    // A project that was written but not chosen as the main one ends the run without this gap.
    if (!files.some((path) => ANY_PROJECT.test(path))) addGap(delivery, "no-project");
    return finish(lane, run);
  }
  delivery.file = file;
  // An unreadable file becomes empty text and is judged by the same readers, so it doesn't throw
  // here.
  const bytes = await readFile(file).catch(() => Buffer.alloc(0));
  const text = bytes.toString("utf8");
  const gap =
    run.editor === "resolve" ? readResolve(run, delivery, text) : readPremiere(run, delivery, text);
  if (gap) {
    addGap(delivery, gap);
    return finish(lane, run);
  }
  if (run.editor === "premiere") delivery.captions = subtitlesOf(run, file, files);
  else {
    // A change makes no new LUT, and the folder may hold those of other edits.
    const earlier = lane.runs.get(run.parent ?? "")?.delivery?.luts;
    // This run's own LUTs are spread last and replace those of its parent under the same key.
    delivery.luts = { ...earlier, ...(await resolveLuts(run, files)) };
  }
  // Hashes the bytes that were just checked, not a second reading, so the record describes the
  // content that passed.
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  record(lane, run, { type: "file", file: { name: basename(file), bytes: bytes.length, sha256 } });
  if (!run.importable) return finish(lane, run);
  await persist(lane, run);
  // A stop can come in while the run is being saved, so the state is looked at again.
  if (run.state === "delivering") await offerImport(lane, run, delivery);
}

function readResolve({ rate }: EditRun, delivery: Delivery, text: string): string | null {
  const facts = projectFacts(text);
  if (!facts?.duration) return "project-unread";
  const { project, frameDuration, duration } = facts;
  // A frame lasts the inverse of the rate, so 30000/1001 is compared with 1001/30000. Fractions
  // avoid the rounding of decimals.
  const isSame =
    rate && frameDuration && sameRational(frameDuration, { num: rate.den, den: rate.num });
  if (!frameDuration || !isSame) return "rate-mismatch";
  const expect = { frameDuration: rationalText(frameDuration), duration: rationalText(duration) };
  // Stored once the rate agrees, so a refused project leaves no name or expectation behind.
  Object.assign(delivery, { project, expect });
  return null;
}

function readPremiere({ rate }: EditRun, delivery: Delivery, text: string): string | null {
  const facts = sequenceFacts(text);
  if (!facts) return "project-unread";
  const { project, timebase, ntsc } = facts;
  // The timebase is a whole number, so the NTSC mark has to agree as well: 30000/1001 rounds to 30
  // and needs it true, while 30/1 also gives 30 but needs it false.
  if (!rate || timebase !== Math.round(rate.num / rate.den) || ntsc !== (rate.den === 1001)) {
    return "rate-mismatch";
  }
  const expect = sequenceExpect(text);
  Object.assign(delivery, { project, ...(expect && { expect }) });
  return null;
}

/** Returns the subtitle files of the same recording and version. */
function subtitlesOf(run: EditRun, project: string, files: readonly string[]): string[] {
  const name = basename(project, extname(project));
  const tagAt = tagStart(name);
  // An untagged “Talk” becomes “Talk ”, so that the version's tag can follow. A tagged name is cut
  // where its tag starts.
  const stem = tagAt < 0 ? `${name} ` : name.slice(0, tagAt);
  // With no version known, the bare start of the tag lets subtitles of each version through.
  const start = `${stem}${versionTag(run) ?? "(Ottervale"}`;
  return files
    .filter((file) => /\.srt$/i.test(file) && basename(file).startsWith(start))
    .toSorted();
}

async function offerImport(lane: Lane, run: EditRun, delivery: Delivery): Promise<void> {
  const { outDir = "" } = run;
  const editor = run.editor === "premiere" ? "premiere" : "resolve";
  const label = EDITOR_LABELS[editor];
  const folder = basename(outDir);
  const lines = linesFor(run.lang);
  if (!lane.deps.flags().agentMode) {
    delivery.import = { status: "blocked", why: "agent-mode" };
    addGap(delivery, "import-agent-mode");
    tell(lane, run, lines.editorNeedsAgent(label, folder), true);
    return finish(lane, run);
  }
  const refused = editor === "resolve" ? await refusedByResolve(lane, run, delivery) : null;
  // Asking Resolve takes time, and a run that was stopped meanwhile must not be finished again.
  if (run.state !== "delivering") return;
  if (refused) {
    delivery.import = { status: "blocked", why: refused.why };
    addGap(delivery, "import-not-run");
    // The reason comes as a ready line and not from `lines`, so it is told only when the run has
    // no language set.
    if (!run.lang) tell(lane, run, refused.line, true);
    return finish(lane, run);
  }
  const { file, project = "", captions = [] } = delivery;
  const recipe = IMPORT_RECIPES[editor];
  const args: StepArgs =
    editor === "premiere"
      ? { jobDir: outDir, project: file, captions, sequence: project }
      : resolveArgs(run, delivery);
  const untilOpen = editor === "premiere" ? untilProjectOpen : untilResolveOpen;
  // Waits for the editor to have a place for the import before any steps are offered.
  const open = await untilOpen(lane, run, { recipe, args });
  if (run.state !== "delivering") return;
  if (open !== "open") {
    // A person's no is recorded without a gap; running out of other ways to get it open counts as
    // one.
    const isDeclined = open === "declined";
    delivery.import = { status: isDeclined ? "declined" : "blocked", why: "not-open" };
    if (!isDeclined) addGap(delivery, "import-not-run");
    return finish(lane, run);
  }
  if (!lane.deps.operator || !beginOffer(lane, run)) {
    // A run that has moved on is left alone. Otherwise a missing operator and a busy one get
    // different gaps.
    if (run.state !== "delivering") return;
    delivery.import = { status: "blocked", why: "busy" };
    addGap(delivery, lane.deps.operator ? "import-busy" : "import-not-run");
    return finish(lane, run);
  }
  const offerId = newOfferId(lane, run, "i");
  // The id goes on the delivery before the offer is made, so the record names the offer while it
  // waits.
  delivery.import = { status: "offered", offerId, at: lane.deps.clock.now() };
  const ended = await runOffer(lane, run, {
    offerId,
    recipe,
    args,
    post: editor === "premiere" ? "premiereImported" : "renderVerified",
    expect: {
      ...expectedMovie(run, delivery),
      file,
      timeline: project,
      ...(delivery.luts && { luts: delivery.luts }),
      voices: [run.file, run.companion?.file],
    },
    onOffered: () => tell(lane, run, lines.editorOffer(label), true),
    onSession: () => noteBegun(lane, run),
    onRender(by) {
      const line = by === "resolve" ? lines.renderAuto : lines.renderAsk;
      tell(lane, run, line(project, folder), true);
    },
  });
  // No result means there is nothing to settle here, and the import stays as offered.
  if (!ended) return;
  const { status, why, via, evidence, line, left } = ended;
  // An offer that timed out is stored as declined. It adds no gap below, and the declined line
  // isn't told, since that looks at the original status.
  delivery.import = {
    status: status === "ok" ? "verified" : status === "timeout" ? "declined" : status,
    why,
    offerId,
    ...(via && { via }),
  };
  if (editor === "resolve" && (status === "ok" || status === "unverified")) {
    // An unverified import still gets its finish noted, but a movie is taken only from one that
    // ended ok.
    const movie =
      status === "ok" && movieOf(run, { file: `${outDir}/${evidence.file_name ?? ""}`, evidence });
    if (movie) {
      delivery.movie = movie;
      delivery.checks = { passed: VERIFIED_CHECKS, failed: [] };
    }
    // `unrunFinish` is called only when the evidence brings no finish of its own.
    noteFinish(lane, run, evidence.finish ?? (await unrunFinish(lane, run)));
  }
  if (status === "blocked" || status === "failed") addGap(delivery, gapOf(status, why));
  // The project itself came in, so the import stays verified and the subtitles left over become a
  // gap.
  if (editor === "premiere" && status === "ok" && left > 0) addGap(delivery, "import-subtitles");
  if (status === "declined") tell(lane, run, lines.editorDeclined(label), true);
  if (line && !run.lang) tell(lane, run, line, true);
  step(lane, run, { type: "operate-no" });
  // A verified Premiere import isn't the end of the run, so `afterPremiereImport` takes over in
  // place of `finish`.
  if (editor === "premiere" && status === "ok") return afterPremiereImport(lane, run, delivery);
  finish(lane, run);
}

/**
 * The reason goes before the status: a failure for “busy” gives import-busy, while one for “error”
 * falls through to import-failed.
 */
function gapOf(status: "blocked" | "failed", why: string | null): string {
  if (why === "language") return "import-language";
  if (why === "busy") return "import-busy";
  if (why === "agent-mode-off") return "import-agent-mode";
  return status === "blocked" ? "import-not-run" : "import-failed";
}
