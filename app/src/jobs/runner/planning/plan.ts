/**
 * NAME     plan: has the engine plan and price a job
 * PURPOSE  Whatever could make the results unwritable is found before any price is asked for.
 * SCOPE    onPlanVideo. Nothing is saved, and nothing starts.
 */
import { randomBytes } from "node:crypto";
import { basename, isAbsolute, resolve } from "node:path";
import { isNumber, isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { Estimate } from "#main/shared/video-wire.ts";
import { folderProblem } from "../../job-files.ts";
import { MAX_LOOPS } from "../asks/music-bed.ts";
import { keepPlan, type Runner } from "../context.ts";
import { problemsOf } from "../failure.ts";
import { jobView, type JobView } from "../job-view.ts";
import { readSummary } from "../read-summary.ts";
import type { ChosenFiles, JobRecord, NotDone, Probed } from "../types.ts";

const MAX_ERROR = 300;
/** The answer to a plan whose file panel the user has left for something else. */
export const MOVED_ON = "moved-on";
const MAX_STORY_NAME = 80;
/**
 * Goes into each id, so that two ids made in the same millisecond differ. It begins at zero again
 * with each process.
 */
let count = 0;

/**
 * The optional fields are absent, not empty, when there is nothing to tell.
 */
export interface PlannedJob extends ChosenFiles {
  ok: true;
  plan: JobView;
  estimate: Partial<Estimate>;
  notDone?: NotDone[];
  /** The user's own files that the edit will have. */
  song?: string;
  cameras?: string[];
  /** What a style decides, as the card's words name it. */
  byStyle?: string[];
}
/** Whole sentences, which may be shown. */
export type PlanRefused = { ok: false; error: string } | { ok: false; errors: string[] };
export type Planned = PlannedJob | PlanRefused;

/**
 * The backend and the folder are checked first, before any ask is resolved. Then the asks, the
 * style and the recordings' facts complete `params` in that order, and the engine sees the result
 * of all three.
 */
export async function onPlanVideo(runner: Runner, given: UnknownRecord): Promise<Planned> {
  const backend = runner.backendNow();
  if ("reason" in backend) return { ok: false, error: backend.reason };
  // The steps below write into `params`, so they work on a copy and the caller's object stays as
  // it was. Taking `asks` out here also keeps it from the engine.
  const { asks, ...params } = structuredClone(given);
  const problem = folderProblem(params["outDir"]);
  if (problem) return refusedWith(`the edit cannot be saved there: ${problem.slice(0, 200)}`);

  delete params["style"]; // only a saved style reaches the engine, by its id
  const wanted = isRecord(asks) ? asks : {};
  // Has to be read before `resolveAsks`, which may set `styleId` itself. Afterwards an id found
  // through the words looks the same as one that the request named, and a named style must not
  // remove the request's settings.
  const isOwnStyle = wanted["style"] === "mine" && params["styleId"] === undefined;
  const resolved = runner.resolveAsks && (await runner.resolveAsks(params, wanted, backend));
  if (resolved && "movedOn" in resolved) return { ok: false, error: MOVED_ON };
  const notDone = resolved?.notDone ?? [];

  const { styleId } = params;
  if (styleId !== undefined) {
    // An id that isn't text gives null, and without a `savedStyle` reader the result is undefined;
    // both end in the refusal below, before the engine is asked.
    const style = typeof styleId === "string" ? await runner.savedStyle?.(styleId) : null;
    if (!isRecord(style)) return refusedWith("no saved style with that id");
    params["style"] = style;
    delete params["styleId"];
  }
  // Runs after the style is loaded, since only settings that the style really has are taken out of
  // `params`.
  const byStyle = isOwnStyle ? leaveToStyle(params, params["style"], wanted["styleSaid"]) : [];
  const { reference } = params;
  if (isRecord(reference) && reference["use"] === "style")
    byStyle.push(...leaveToStyle(params, reference["style"], wanted["styleSaid"]));
  // Has to finish before the engine is asked, because the facts are written into the same
  // `params`.
  await fillFacts(runner, params);

  // A rejected call becomes an answer with `errors`, so that a thrown problem and a returned one
  // take the same way out.
  const answer = await backend.engine
    .plan(params)
    .catch((error: unknown) => ({ errors: problemsOf(error) }));
  const { state, summary, estimate, errors } = isRecord(answer) ? answer : {};
  // Errors refuse the plan only when no state came with them.
  if (Array.isArray(errors) && !state) return refusedWith(...errors.map(toText));
  if (typeof state !== "string" || state === "" || !isRecord(summary)) {
    return refusedWith("the engine gave no plan");
  }
  const price = estimateOf(estimate);
  const read = readSummary(summary);
  // The budget is the least that a later approval must reach. It is the estimate's figure, else
  // the summary's, else zero.
  const record: JobRecord = {
    id: newId(runner.clock.now()),
    ...whatOf(params),
    state,
    summary: read,
    estimate: price,
    budget: price.budget ?? read.budget ?? 0,
    sources: sourcesOf(params),
    ...(isRecord(params["broll"]) && { broll: brollScopeOf(params["broll"]) }),
    outDir: toText(params["outDir"]),
    status: "planned",
    written: [],
    pending: null,
    engine: backend.kind,
  };
  keepPlan(runner, record);
  // Read from `params` after the asks were resolved, so that files found through the words are
  // named too.
  const [song] = filesOf([params["music"]]);
  const cameras = filesOf(params["angles"]);
  return {
    ok: true,
    plan: jobView(record),
    estimate: price,
    ...(notDone.length > 0 && { notDone }),
    ...(song && { song }),
    ...(cameras.length > 0 && { cameras }),
    ...(byStyle.length > 0 && { byStyle }),
    ...resolved?.chosen,
  };
}

/**
 * Drops what isn't a number, so that a malformed budget is absent and the summary's budget can
 * take its place.
 */
function estimateOf(given: unknown): Partial<Estimate> {
  const { budget, messages, p50_s } = isRecord(given) ? given : {};
  return {
    ...(isNumber(budget) && { budget }),
    ...(isNumber(messages) && { messages }),
    ...(isNumber(p50_s) && { p50_s }),
  };
}

function refusedWith(...errors: string[]): PlanRefused {
  return { ok: false, errors: errors.map((error) => error.slice(0, MAX_ERROR)) };
}

function newId(now: number): string {
  // Three random bytes give at most 16777215, which is "9zldr" in base 36, so the cut leaves at
  // most four characters; a small number gives fewer.
  const tail = randomBytes(3).readUIntBE(0, 3).toString(36).slice(0, 4);
  return `job-${now.toString(36)}-${(++count).toString(36)}${tail}`;
}

/**
 * A kind other than "organise" or "story" counts as an edit. An empty story or file name gets the
 * general wording instead of a title with a gap.
 */
function whatOf({ kind, story, file }: UnknownRecord): Pick<JobRecord, "kind" | "title"> {
  const clips = typeof story === "string" && story ? story.slice(0, MAX_STORY_NAME) : "your clips";
  if (kind === "organise") return { kind: "video-organise", title: `Organise ${clips}` };
  if (kind === "story") return { kind: "video-story", title: `Film from ${clips}` };
  const recording = typeof file === "string" && file ? basename(file) : "a recording";
  return { kind: "video-edit", title: `Edit ${recording}` };
}

/**
 * What the words didn't name is left to the style. A value in the plan would win over it.
 * Returns what was left.
 */
function leaveToStyle(params: UnknownRecord, style: unknown, said: unknown): string[] {
  // Without a record of what the words said, nothing can count as left open, so `params` stays
  // whole.
  if (!isRecord(style) || !isRecord(said)) return [];
  const left: string[] = [];
  const { aspect, zooms, captions } = style;
  // With a style of 9:16, a plan of 1:1 and nothing said of the aspect, the 1:1 is deleted and
  // "shape" is returned.
  if (!said["aspect"] && typeof aspect === "string") {
    delete params["aspect"];
    left.push("shape");
  }
  if (!said["zooms"] && isRecord(zooms)) {
    delete params["zooms"];
    left.push("zooms");
  }
  const planned = params["captions"];
  const hasLook = isRecord(captions) && typeof captions["style"] === "string";
  // The plan must have captions that aren't switched off by `burn: false`; otherwise there is no
  // look to leave to the style.
  if (!said["captions"] && hasLook && isRecord(planned) && planned["burn"] !== false) {
    // Only the look goes. `{ burn: true, style: "clean" }` becomes `{ burn: true }`, so the choice
    // to burn captions in is kept.
    const { style: _look, ...rest } = planned;
    params["captions"] = rest;
    left.push("captionLook");
  }
  return left;
}

/** Fills what a camera's or a voice's recording lacks. What was given stays. */
async function fillFacts({ probe, probeSound }: Runner, params: UnknownRecord): Promise<void> {
  const { angles, audio } = params;
  if (Array.isArray(angles)) {
    const keys = ["duration_s", "width", "height"] as const;
    // One recording is probed at a time. The angles are changed in place, which reaches `params`
    // because the filtered list holds the same objects.
    for (const angle of angles.filter(isRecord)) await fill(angle, keys, probe);
  }
  if (isRecord(audio))
    await fill(audio, ["duration_s", "audio_channels", "audio_rate"], probeSound);
}

/**
 * Maps a probe's name for a fact to the plan's name. A key that isn't listed has the same name in
 * both.
 */
const PLAN_NAMES: ReadonlyMap<string, string> = new Map([
  ["audio_channels", "channels"],
  ["audio_rate", "rate"],
]);

async function fill(
  given: UnknownRecord,
  keys: readonly Exclude<keyof Probed, "assumed">[],
  probe: Runner["probe"],
): Promise<void> {
  const { file } = given;
  // Zero, a negative number and text that isn't a number count as missing, just like an absent
  // field.
  const missing = keys.filter((key) => !(Number(given[PLAN_NAMES.get(key) ?? key]) > 0));
  if (missing.length === 0 || !probe || typeof file !== "string" || !isAbsolute(file)) return;
  // A failed probe gives no facts. The fields stay missing and planning goes on.
  const facts = await probe(file).catch((): Probed => ({}));
  for (const key of missing) {
    const value = facts[key];
    // The probe lists assumed facts with a space, so "audio_rate" is looked up as "audio rate". An
    // assumed value isn't written into the plan as if it had been measured.
    const isAssumed = facts.assumed?.includes(key.replace("_", " "));
    if (value && value > 0 && !isAssumed) given[PLAN_NAMES.get(key) ?? key] = value;
  }
}

/** Every recording that the job may hear. */
export function sourcesOf({ file, angles, music, audio }: UnknownRecord): string[] {
  // Loops past `MAX_LOOPS` aren't listed.
  const { loops } = isRecord(music) ? music : {};
  return filesOf([
    { file },
    ...(Array.isArray(angles) ? angles : []),
    music,
    ...(Array.isArray(loops) ? loops.slice(0, MAX_LOOPS) : []),
    audio,
  ]);
}

function filesOf(named: unknown): string[] {
  // A value that isn't a list gives an empty one, and entries without an absolute path are
  // dropped. Order and duplicates are kept.
  return (Array.isArray(named) ? named : [])
    .map((it) => (isRecord(it) ? it["file"] : null))
    .filter((path) => typeof path === "string" && isAbsolute(path))
    .map(toText);
}

function brollScopeOf({ roots, clips }: UnknownRecord): NonNullable<JobRecord["broll"]> {
  // `resolve` removes "." and ".." steps, so "/a/../b" is kept as "/b". Relative paths are dropped
  // first, as they would otherwise be resolved against the process's own folder.
  const absolute = (paths: unknown[]) =>
    paths
      .filter((path): path is string => typeof path === "string" && isAbsolute(path))
      .map((path) => resolve(path));
  const files = (Array.isArray(clips) ? clips : []).filter(isRecord).map(({ file }) => file);
  return { roots: absolute(Array.isArray(roots) ? roots : []), files: absolute(files) };
}
