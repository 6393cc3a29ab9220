/**
 * NAME     revise: changes a delivered edit, as the next version of it
 * PURPOSE  The engine reads the change and prices it. Nothing of the edit changes before the yes to its card.
 * NOTES    A change starts from the latest version, also while Undo shows an earlier one.
 */
import {
  cantChangeCard,
  failWords,
  linesFor,
  minutesText,
  priceText,
  progressLine,
  revisionCard,
} from "#main/editing/cards/index.ts";
import { failReason } from "#main/editing/gates/run/fail-reason.ts";
import { namesHandEdits } from "#main/editing/gates/spoken-turns/hand-edits.ts";
import { EVENT_NAME } from "#main/editing/intake/library.ts";
import { ORDER } from "#main/editing/resolve/features/index.ts";
import type { PricedChange, Revised as PricedRevision } from "#main/jobs/runner/changes/revise.ts";
import { captionLookChange, colourChange, hintsFromWords } from "#main/jobs/video-options/index.ts";
import { isRecord } from "#main/shared/values.ts";
import { type EditOp, MAX_REQUEST, type Stage } from "#main/shared/video-wire.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import type { Entry } from "../deps.ts";
import { waitsForYes } from "../plan/approval.ts";
import { planHash } from "../plan/plan-hash.ts";
import { importStepOf, movieSteps } from "../plan/show-plan.ts";
import { canCarryOn, type EditRun, runName } from "../run/run-record.ts";
import { offerCarryOn } from "../cards/carry-on.ts";
import { storyOf } from "../story/pile.ts";
import { end, newRun, persist, record, step } from "../run/run-steps.ts";
import { opsSaid } from "./ops-said.ts";
import {
  ancestryOf,
  isChanging,
  isDelivered,
  isLatest,
  isSuperseded,
  latestOf,
  versionOf,
} from "./versions.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

export interface ReviseOptions {
  via: Exclude<Entry, "studio">;
  ops?: readonly EditOp[];
  language?: string | null;
  /** The caller shows why a change can't be made. A card would say it again. */
  isShown?: boolean;
}
export type Revised =
  | { ok: true; runId: string; revision: number }
  | { ok: false; why: string; line?: string };

export async function revise(
  lane: Lane,
  runId: string,
  words: string,
  { via, ops, language, isShown = false }: ReviseOptions,
): Promise<Revised> {
  const shown = lane.runs.get(runId);
  if (!lane.deps.flags().enabled) {
    const line = linesFor(language).off;
    if (via === "voice" && shown) tell(lane, shown, line);
    return { ok: false, why: "off", line };
  }
  const { jobId } = shown ?? {};
  if (!shown || !jobId) return { ok: false, why: "no-run" };
  const latest = latestOf(lane, jobId);
  if (!latest || !isDelivered(shown)) return { ok: false, why: "not-delivered" };
  const waiting = waitsForYes(lane, via, language, jobId);
  if (waiting) return waiting;
  const lines = linesFor(language ?? latest.lang);
  const other = [...lane.runs.values()].find((run) => run.jobId === jobId && isChanging(run));
  if (other?.state === "awaiting-approval") replace(lane, other);
  else if (other) {
    const line = lines.underWay(progressLine({ name: runName(other), ...other.progress }));
    if (via === "voice") tell(lane, other, line);
    return { ok: false, why: "changing", line };
  }
  const unfinished = unfinishedChanges(lane, jobId);
  // One that the user turned down is left, as any other.
  const made = unfinished.find((run) => run.jobDone && (run.state === "interrupted" || !run.quiet));
  if (made) {
    offerCarryOn(lane, made); // the job's own state is that version already
    return { ok: false, why: "changing", line: lines.carryOnNotice(runName(made)) };
  }

  const run = startFrom(lane, latest, { entry: via, language: language ?? latest.lang });
  if (!ops && namesHandEdits(words)) run.handEdited = true;
  step(lane, run, { type: "revise", via });
  lane.byJob.set(jobId, run.id);
  const request = cutText(words, MAX_REQUEST);
  const project = latest.delivery?.project ?? latest.project;
  const change = ops ? { ops, via } : { request, via };
  const answer = await answerOf(() =>
    lane.deps.jobs.revise({ jobId, revise: change, ...(project && { project }) }),
  );
  if (run.state !== "revising") {
    // Another change may have been asked for while this one ended.
    if (lane.byJob.get(jobId) === run.id) lane.byJob.set(jobId, latest.id);
    return { ok: false, why: "stopped" };
  }
  if (!answer?.ok) {
    lane.byJob.set(jobId, latest.id);
    const refusal = cantChange(lane, run, { answer, isShown });
    if (answer?.code === UNFINISHED) offerStoppedChange(lane, jobId);
    return refusal;
  }
  for (const earlier of unfinished) giveUp(lane, earlier);
  showChange(lane, run, { plan: answer.plan, shown, latest, request });
  return { ok: true, runId: run.id, revision: versionOf(run) };
}

/** The next change in words takes the place of the one that waits for its yes. */
function replace(lane: Lane, run: EditRun): void {
  run.reason = "change";
  step(lane, run, { type: "decline" });
}

/** Changes that failed or were cut short. The next one starts from the delivered edit again. */
function unfinishedChanges(lane: Lane, jobId: string): EditRun[] {
  return [...lane.runs.values()].filter(
    (run) => run.jobId === jobId && run.parent !== undefined && canCarryOn(run),
  );
}

/** The job is too large to keep the delivered edit beside a change, and can only go on with that. */
const UNFINISHED = "change_unfinished";

function offerStoppedChange(lane: Lane, jobId: string): void {
  const last = [...lane.runs.values()].findLast(
    (run) => run.jobId === jobId && run.parent && run.approval,
  );
  if (last && canCarryOn(last)) offerCarryOn(lane, last); // a failed one may be lost for good
}

/** Its work is no longer in the job, so that it can't be carried on. */
function giveUp(lane: Lane, run: EditRun): void {
  run.isLost = true;
  dropCards(lane, run.id, "carry-on");
  run.reason = "change";
  if (run.state === "interrupted") step(lane, run, { type: "stop" });
  else void persist(lane, run);
}

/** A run of the same job, with the recording and the choices of the latest version. */
function startFrom(
  lane: Lane,
  latest: EditRun,
  { entry, language }: { entry: Entry; language: string | undefined },
): EditRun {
  const run = newRun(lane, entry, language);
  const { file, source, companion, clip, name, library, into, outDir, rate, level } = latest;
  const { editor, studio, asked, spec, jobId, engine, importable, finalCut, exportStep } = latest;
  const kept = { file, source, companion, clip, name, library, into, outDir, rate, level };
  const plan = { editor, studio, asked, spec, jobId, engine, importable, finalCut, exportStep };
  // A film's first record is deleted once it is old.
  const { picked, storyId, pile, songs } = storyOf(lane, latest) ?? {};
  const { askedOver, used, picks, brollClips, mode, film, words, captionLook } = latest;
  const given = Object.entries({
    ...kept,
    ...plan,
    ...ownFeatures(latest),
    askedOver,
    used,
    picks,
    brollClips,
    mode,
    film,
    words,
    captionLook,
    picked,
    storyId,
    pile,
    songs,
  }).filter(([, value]) => value !== undefined);
  return Object.assign(run, structuredClone(Object.fromEntries(given)), {
    parent: latest.id,
    revision: versionOf(latest) + 1,
  });
}

/** What the editor itself adds to each version. A feature that the user turned down is not offered again. */
function ownFeatures({ resolveFinish, premiereOwn, native, delivery }: EditRun) {
  const ended = [...(delivery?.own ?? []), ...(delivery?.native ?? [])];
  const isWanted = (recipe: string) =>
    !ended.some((feature) => feature.recipe === recipe && feature.status === "declined");
  return {
    resolveFinish,
    premiereOwn: premiereOwn?.filter(isWanted),
    native: native?.filter(isWanted),
  };
}

/** The colour that Resolve puts on an edit comes off, and on again, as the change says. */
function finishAfter(lane: Lane, run: EditRun, request: string): EditRun["resolveFinish"] {
  const { resolveFinish } = run;
  if (!resolveFinish) return undefined;
  const asked: Partial<Record<string, boolean | null>> = colourChange(request);
  const had = ancestryOf(lane, run).flatMap((earlier) => earlier.resolveFinish?.features ?? []);
  const features = ORDER.filter(
    (name) => (asked[name] ?? resolveFinish.features.includes(name)) && had.includes(name),
  );
  return { ...resolveFinish, features };
}

const REASONS: ReadonlyMap<string | undefined, string> = new Map([
  ["budget", "reading it takes more credits than you approved"],
  [UNFINISHED, "the last one isn’t finished, so carry on with it first"],
]);

function cantChange(
  lane: Lane,
  run: EditRun,
  { answer, isShown }: { answer: Extract<PricedRevision, { ok: false }> | null; isShown: boolean },
): Revised {
  const { why, code, blocked = [], error } = answer ?? {};
  const [first] = blocked;
  // Without a connection, for example.
  const trouble = failWords(failReason({ code, engine: run.engine }), run.lang);
  const reason = REASONS.get(code) ?? first?.why ?? (trouble || null);
  const line = linesFor(run.lang).reviseBlocked(reason);
  record(lane, run, { type: "refused", event: "revise", why: code ?? why ?? error ?? "" });
  end(lane, run, "fail", "not-revised", line);
  if (!isShown) {
    const card = cantChangeCard({ name: run.name, why: reason ?? "" });
    showCard(lane, run, "cant-change", card);
  }
  return { ok: false, why: why ?? "not-revised", line };
}

const SOUND = "the sound";
const CAPTIONS = "the captions";
/** What a stage makes, as a card lists it. */
const MADE: readonly (readonly [RegExp, string])[] = [
  [/^(?:draft|clarity)(?:-|$)/, "the cut"],
  [/^zooms(?:-|$)/, "the punch-ins"],
  [/^(?:captions|translate|subtitles)(?:-|$)/, CAPTIONS],
  [/^(?:level|loudness|duck)(?:-|$)/, SOUND],
  [/^music(?:-|$)/, "the music"],
  [/^(?:looks|styles)(?:-|$)/, "the look"],
  [/^chapters(?:-|$)/, "the chapters"],
  [/^clips(?:-|$)/, "the short clips"],
  [/^write(?:-|$)/, "the description"],
];

function madeBy(stages: readonly Stage[] = []): string[] {
  const made = stages.flatMap(({ id }) => MADE.find(([stage]) => stage.test(id))?.[1] ?? []);
  return [...new Set(made)];
}

function showChange(
  lane: Lane,
  run: EditRun,
  change: { plan: PricedChange; shown: EditRun; latest: EditRun; request: string },
): void {
  const { plan, shown, latest, request } = change;
  const { importWithoutAsking } = lane.deps.flags();
  const { editor = "finalcut", library, jobId, importable = false } = run;
  const name = runName(run);
  const stages = plan.changes.map((id): Stage => ({ id, status: "pending", attempts: 0, cost: 0 }));
  const changes = madeBy(stages);
  const blocked = plan.blocked.map((row) => ({ kind: "change", ...row }));
  const credits = plan.budget;
  const project = `${name} (Ottervale r${versionOf(run)})`;
  const movie = movieSteps(lane, importable, request);
  const { level } = hintsFromWords(request, { studio: run.studio === true });
  Object.assign(run, { stages, credits, project }, movie.movieAsked && movie);
  const resolveFinish = finishAfter(lane, run, request);
  if (resolveFinish) run.resolveFinish = resolveFinish;
  if (level && changes.includes(SOUND)) run.level = level;
  const captionLook = changes.includes(CAPTIONS) ? captionLookChange(request) : null;
  if (captionLook) run.captionLook = captionLook;
  run.importStep =
    latest.importStep === "editor"
      ? "editor"
      : importStepOf(importable, editor === "finalcut", !importWithoutAsking);
  const card = revisionCard({
    from: shown.delivery?.project ?? shown.project ?? name,
    project,
    request,
    startsFrom: shown === latest ? null : versionOf(latest),
    changes,
    keeps: madeBy(latest.stages).filter((made) => !changes.includes(made)),
    blocked,
    credits,
    engine: run.engine ?? null,
  });
  const hash = planHash({
    runId: run.id,
    jobId: jobId ?? null,
    stages,
    credits,
    editor,
    project: importable ? project : null,
    library: importable ? (library ?? null) : null,
    event: EVENT_NAME,
    importStep: run.importStep,
    exportStep: run.exportStep ?? null,
    parent: latest.id,
    blocked: blocked.map(({ kind }) => kind),
    cardText: card.text,
  });
  run.plan = { blocked, hash };
  step(lane, run, { type: "revised" });
  step(lane, run, { type: "card-shown" });
  record(lane, run, { type: "plan", plan_hash: hash, credits, stages: stages.length });
  showCard(lane, run, "revision", card, hash);
  if (run.entry !== "voice") return;
  const lines = linesFor(run.lang);
  const line = lines.price(name, minutesText(run.eta_s), priceText(credits, run.engine));
  ask(lane, run, "start", line, lines.reviseNotice(project), { hash, isChange: true });
}

export type RevisedByHand =
  | { ok: true; runId: string; revision: number }
  | { ok: false; error: string; line?: string };

/** A change by hand in one of the editors. Ops name places of the version that the window showed. */
export async function reviseOps(
  lane: Lane,
  runId: string,
  given: { ops: unknown; via?: unknown; base?: unknown; gestures?: readonly string[] },
): Promise<RevisedByHand> {
  const { ops, via = "click", base, gestures } = given;
  const run = lane.runs.get(runId);
  if (!run) return { ok: false, error: "no-run" };
  if (isSuperseded(lane, run)) return { ok: false, error: "superseded" };
  if (!isLatest(lane, run)) return { ok: false, error: "not-latest" };
  if (via !== "click") return { ok: false, error: "not-approved" };
  if (!isOps(ops)) return { ok: false, error: "bad-ops" };
  const isStale = Number.isInteger(base) && run.revision !== undefined && base !== run.revision;
  if (isStale) return { ok: false, error: "stale" };
  const revised = await revise(lane, runId, opsSaid(ops, gestures), { via: "desk", ops });
  if (revised.ok) return revised;
  const { why, line } = revised;
  return { ok: false, error: why || "not-revised", ...(line && { line }) };
}

/** The runner and the engine check each op against the edit. */
const isOps = (ops: unknown): ops is EditOp[] =>
  Array.isArray(ops) &&
  ops.length > 0 &&
  ops.every((op) => isRecord(op) && typeof op["op"] === "string");
