/**
 * NAME     needs: answers what the engine asks of this computer while it sorts clips or makes a film
 * PURPOSE  Each answer comes from the job's own clips, which the engine names by their ids.
 * SCOPE    answerStoryNeed, for the job runner
 */
import { promisify } from "node:util";
import { gunzip } from "node:zlib";
import { lutClipFits } from "#main/editing/fcp/proof/check-projects.ts";
import type { PileClip, StoryPile } from "#main/editing/story/ingest/index.ts";
import { createStoryNeeds } from "#main/editing/story/needs/index.ts";
import { type StoryCube, writeStoryLuts } from "#main/editing/story/user-luts/index.ts";
import type { NeedContext } from "#main/jobs/runner/types.ts";
import { createLog } from "#main/shared/log.ts";
import type { StoryAnswers } from "#main/shared/story-wire.ts";
import { isNumber, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist } from "../run/run-steps.ts";
import { earlyOrganiseNeed } from "./early.ts";
import { pileOf, storyOf } from "./pile.ts";
import { keepSheet } from "./thumbs.ts";

const log = createLog("editing");
const unzip = promisify(gunzip);

/**
 * These limits bound the work that a single request can cause. Clips and cubes beyond them are
 * dropped without an error.
 */
const MAX_MEASURED = 24;
const MAX_CUBES = 8;
const MAX_CUBE_BYTES = 4 * 1024 * 1024;

/** Throws with a plain reason, which the engine is told. */
export async function answerStoryNeed(
  lane: Lane,
  kind: keyof StoryAnswers,
  need: UnknownRecord,
  context: NeedContext,
): Promise<unknown> {
  const { story } = lane.deps;
  const run = lane.runs.get(lane.byJob.get(context.jobId) ?? "");
  // Colour comes before the check below because it makes its own: it needs the run's folder, and
  // can go on without a pile.
  if (kind === "colour") return colour(lane, run, need);
  if (!story || !run) throw new Error("this job has no pile of clips");
  // Answered before pileOf is called, so this need doesn't wait for the pile.
  if (kind === "organise-card") return earlyOrganiseNeed(lane, run, need);
  // The pile's order, the story folder and the songs come from the owner that storyOf gives, while
  // the clips and the kept sheets go by the run itself.
  const owner = storyOf(lane, run);
  const pile = await pileOf(lane, run);
  const needs = createStoryNeeds({
    ...story,
    pileOf: () => pile && { ...pile, ...(owner?.pile && { order: Object.keys(owner.pile) }) },
    storyDirOf: () => (owner?.storyId ? story.storyDir(owner.storyId) : null),
    songOf: (_jobId, ref) => owner?.songs?.find((song) => song.ref === ref) ?? null,
    keepSheet: (_jobId, id, sheet) => keepSheet(lane, run, id, sheet),
  });
  return needs[kind](need, context);
}

// ---- The film's colours

async function colour(
  lane: Lane,
  run: EditRun | undefined,
  need: UnknownRecord,
): Promise<StoryAnswers["colour"]> {
  const { story } = lane.deps;
  if (!story || !run?.outDir) throw new Error("this job has no folder");
  switch (need["phase"]) {
    case "folder": {
      const harvest = await story.colourHarvest().catch(() => null);
      // A failed harvest leaves the LUTs unproven. The "write" phase reads this flag, so "folder"
      // has to come before it.
      run.lutUnproven = harvest === null;
      void persist(lane, run);
      // LUTs that can't be listed become an empty list, and the engine still gets its folder.
      const { luts } = await story.luts().catch(() => ({ luts: [] }));
      return { dir: run.outDir, luts, ...(harvest && { harvest }) };
    }
    case "measure":
      return measure(lane, await pileOf(lane, run), need);
    case "write":
      return write(lane, run, run.outDir, need);
    default:
      throw new Error("the engine asked for a colour step this app does not know");
  }
}

/** A clip whose colours can't be measured is left out. */
async function measure(lane: Lane, pile: StoryPile | null, need: UnknownRecord) {
  const { story } = lane.deps;
  const { luts = [] } = (await story?.luts().catch(() => null)) ?? {};
  const sigs: Awaited<ReturnType<typeof signatureOf>>[] = [];
  for (const asked of recordsIn(need["clips"]).slice(0, MAX_MEASURED)) {
    const { clip: id, at_s, lut: lutId } = asked;
    const clip = pile?.clips.find((one) => one.id === id);
    // Null means that no LUT was asked for, and undefined that the one asked for isn't known. The
    // next line skips only the second, so a clip is never measured without the LUT it was asked
    // with.
    const lut = lutId === undefined ? null : luts.find((one) => one.id === lutId);
    if (!clip || lut === undefined || !isNumber(at_s) || at_s < 0) continue;
    // Waits for each clip before the next, so one request measures one clip at a time.
    sigs.push(await signatureOf(lane, clip, { at_s, lut }));
  }
  // Failed clips came back as null and are dropped here. A clip asked for twice keeps its last
  // signature.
  return { sigs: Object.fromEntries(sigs.flatMap((one) => (one ? [one] : []))) };
}

async function signatureOf(
  { deps: { story } }: Lane,
  { id, file, duration_s, facts: { video } }: PileClip,
  at: { at_s: number; lut: { path: string; sha256: string } | null },
) {
  const { width, height } = video;
  // A width or height that is zero or missing leaves the source out altogether, and the
  // measurement is still tried.
  const source = width && height ? { width, height, duration_s } : null;
  try {
    const signature = await story?.colourSignature({ file, ...at, ...(source && { source }) });
    return signature ? ([id, signature] as const) : null;
  } catch (error) {
    // The failure ends here, so one unreadable clip doesn't cost the others their signatures.
    log.warn("a clip's colours were not measured:", error);
    return null;
  }
}

/** The engine's own LUTs, into the film's folder. */
async function write(
  lane: Lane,
  run: EditRun,
  folder: string,
  need: UnknownRecord,
): Promise<{ paths: string[] }> {
  const files: StoryCube[] = [];
  for (const cube of recordsIn(need["cubes"]).slice(0, MAX_CUBES)) {
    const { name, gz } = cube;
    if (typeof name !== "string" || typeof gz !== "string") throw new Error("a LUT has no name");
    // The limit applies to the unpacked size, since a small gzip can grow far larger. Past
    // 4,194,304 bytes the unzip throws, and the engine is told.
    const bytes = await unzip(Buffer.from(gz, "base64"), { maxOutputLength: MAX_CUBE_BYTES });
    files.push({ name, text: bytes.toString("utf8") });
  }
  // Written only once all cubes are unpacked, so a bad one throws before any file of this request
  // is written.
  const paths = await writeStoryLuts(folder, files);
  if (run.lutUnproven && files.length > 0) {
    // storyFinish reads this flag and, outside Premiere, tells the user that the colours are left
    // to do by hand. It stays unset when no cube came.
    run.lutHeld = true;
    const clip = lutClipIn(await pileOf(lane, run));
    if (clip) run.lutClip = clip;
  }
  return { paths };
}

/** The first clip on which Final Cut's effect can be tried. */
function lutClipIn(pile: StoryPile | null): EditRun["lutClip"] | null {
  for (const { file, duration_s, facts } of pile?.clips ?? []) {
    const { width, height, fps } = facts.video;
    // A clip without a full frame size and rate can't be described to lutClipFits, so the search
    // moves on. Null at the end means that no clip fits, and run.lutClip is then left as it was.
    if (!width || !height || !fps) continue;
    const clip = { file, width, height, fps: { num: fps.num, den: fps.den }, duration_s };
    if (lutClipFits(clip)) return clip;
  }
  return null;
}
