/**
 * NAME     entry: takes a request for a film, or for clips to be sorted, to the clips that the user picks
 * SCOPE    enterStory. The answer is an edit when the pick turns out to be one recording.
 */
import { linesFor, STORY_LINES } from "#main/editing/cards/index.ts";
import { cleanName } from "#main/editing/cards/text.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { storyOrEdit } from "#main/editing/gates/story/story-or-edit.ts";
import { laneResultFolder, libraryForImport } from "#main/editing/intake/library.ts";
import { VIDEO_EXT } from "#main/editing/locate/index.ts";
import type { PileClip } from "#main/editing/story/ingest/index.ts";
import type { StorySource } from "#main/editing/story/services.ts";
import { jobEditor } from "#main/jobs/video-options/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { namesIn } from "#main/shared/files.ts";
import { sha256 } from "#main/shared/values.ts";
import type { Lane } from "../context.ts";
import type { Entry } from "../deps.ts";
import { setAsideExport } from "../export/export.ts";
import { waitsForYes } from "../plan/approval.ts";
import { editName } from "../plan/take-recording.ts";
import type { EditRun } from "../run/run-record.ts";
import { end, newRun, step } from "../run/run-steps.ts";
import { refreshActivity } from "../cards/activity.ts";
import { tell } from "../cards/questions.ts";
import { isParkedRead, pileOf } from "./pile.ts";
import { readAndSort } from "./read.ts";

export interface StoryRequest {
  entry: Entry;
  text: string;
  /** The bundle id of the app in front. */
  app?: string | null;
  language?: string | null;
}

export type StoryEntered =
  | { ok: true; runId: string; line: string }
  | { ok: false; why: string; line: string }
  /** One recording. The run goes on as its edit. */
  | { edit: EditRun; file: string };

/** A folder with one recording of this length is more likely meant to be edited. */
const LONG_S = 600;
/** Beside a few clips no longer than this. */
const SHORT_S = 60;
const MAX_BESIDE = 3;
const MAX_STORY_NAME = 60;
/** As many folders get the same name with a number. Further films share the last one. */
const MAX_FOLDERS = 99;

export async function enterStory(
  lane: Lane,
  mode: "film" | "organise",
  { entry, text, app, language }: StoryRequest,
): Promise<StoryEntered> {
  const { story, say } = lane.deps;
  if (!story) {
    const line = STORY_LINES.notHere;
    if (entry === "voice") attempt(() => say(line, {}));
    return { ok: false, why: "no-story", line };
  }
  const waiting = waitsForYes(lane, entry, language);
  if (waiting) return waiting;
  for (const earlier of lane.runs.values()) setAsideExport(lane, earlier);
  const run = newRun(lane, entry, language);
  step(lane, run, { type: "request" });
  const ended = (line: string) => ({ ok: false as const, why: run.reason ?? "stopped", line });

  const pick = await story.pick().catch(() => null);
  if (!isLive(run.state)) return ended("");
  if (!pick?.ok) return ended(end(lane, run, "stop", "cancelled", linesFor(run.lang).cancelled));
  const { source, left = 0 } = pick;
  const name = editName(cleanName(source.label, MAX_STORY_NAME)) || "your clips";
  Object.assign(run, { picked: source, storyId: storyIdOf(lane, run, source), name, words: text });
  const file = await recordingIn(lane, run, { mode, text });
  if (!isLive(run.state)) return ended("");
  if (file) {
    for (const key of ["picked", "storyId", "name", "words"] as const) delete run[key];
    return { edit: run, file };
  }

  // Nothing is written to a folder that is named like a memory card's own, such as "DCIM".
  const dir = resultFolder(lane, name) ?? resultFolder(lane, `${name} clips`);
  if (!dir) {
    const { storyFailed, organiseFailed } = STORY_LINES;
    const line = mode === "film" ? storyFailed : organiseFailed;
    return ended(end(lane, run, "fail", "no-folder", line));
  }
  const inventory = source.library
    ? null
    : await lane.deps.inventory({ eventsOnly: true }).catch(() => null);
  if (!isLive(run.state)) return ended("");
  const { editor } = jobEditor(app, text, lane.deps.options.editors);
  Object.assign(run, {
    mode: mode === "film" ? "story" : "organise",
    outDir: dir,
    library: source.library ?? libraryForImport(inventory),
    editor: editor === "premiere" ? editor : "finalcut",
  } satisfies Partial<EditRun>);
  const isSpoken = entry === "voice";
  if (left > 0) tell(lane, run, STORY_LINES.firstPicked(source.paths.length));
  void readAndSort(lane, run, { spoken: isSpoken });
  if (isSpoken) return { ok: true, runId: run.id, line: "" };
  const line = STORY_LINES.readingTyped;
  attempt(() => say(line, { noticeOnly: true }));
  return { ok: true, runId: run.id, line };
}

/** Each film's own: Final Cut saves no movie beside another of its name. */
function resultFolder(lane: Lane, name: string): string | null {
  const root = lane.deps.storiesFolder();
  const live = [...lane.runs.values()].filter(({ state }) => isLive(state));
  const taken = new Set(live.map(({ outDir }) => outDir));
  for (let count = 1; ; count += 1) {
    const clip = count === 1 ? name : `${name} ${count}`;
    const { dir } = laneResultFolder("", { root, clip });
    const isFree = dir === null || (!taken.has(dir) && namesIn(dir).length === 0);
    if (isFree || count === MAX_FOLDERS) return dir;
  }
}

/** The one recording that the pick stands for, or null for a pile of clips. */
async function recordingIn(
  lane: Lane,
  run: EditRun,
  { mode, text }: { mode: "film" | "organise"; text: string },
): Promise<string | null> {
  const { kind, videos, paths } = run.picked ?? {};
  const pile = kind === "files" && videos === 1 ? null : await pileOf(lane, run);
  const long = longRecording(pile?.clips ?? []);
  const source = { kind, videos, long_recording: mode === "film" && long !== null };
  const verdict = storyOrEdit({ text, source, howTo: false });
  if (verdict.why === "one-recording") return paths?.find((path) => VIDEO_EXT.test(path)) ?? null;
  if (verdict.why !== "ambiguous-source" || !long) return null;
  refreshActivity(lane);
  const answer = await lane.deps
    .choose({
      text: STORY_LINES.whichPile,
      options: [
        { id: "film", label: "A film" },
        { id: "edit", label: "Edit the recording" },
      ],
    })
    .catch(() => null);
  if (!answer && isLive(run.state)) {
    end(lane, run, "stop", "cancelled", linesFor(run.lang).cancelled);
  }
  return answer?.id === "edit" ? long : null;
}

/** Its first file, when the pile holds one long recording and hardly anything else. */
function longRecording(clips: readonly PileClip[]): string | null {
  const lengths = new Map<string, { file: string; seconds: number }>();
  for (const { take, file, duration_s } of clips) {
    const known = lengths.get(take.id) ?? { file, seconds: 0 };
    lengths.set(take.id, { ...known, seconds: known.seconds + duration_s });
  }
  const [longest, ...others] = [...lengths.values()].toSorted((a, b) => b.seconds - a.seconds);
  const isAlone = others.length <= MAX_BESIDE && others.every(({ seconds }) => seconds <= SHORT_S);
  return longest && longest.seconds >= LONG_S && isAlone ? longest.file : null;
}

/** The same pick keeps what was read of it, unless another film still works from it. */
function storyIdOf(lane: Lane, run: EditRun, { label, paths }: StorySource): string {
  const plain = label
    .normalize("NFKD")
    .toLowerCase()
    .replace(/[^a-z\d]+/g, "-")
    .replace(/^-+|-+$/g, "")
    .slice(0, 40);
  const id = `${plain || "clips"}-${sha256(JSON.stringify(paths)).slice(0, 8)}`;
  const isTaken = [...lane.runs.values()].some(
    (other) => other !== run && other.storyId === id && isLive(other.state) && !isParkedRead(other),
  );
  return isTaken ? `${id}-${run.id.slice(-6)}` : id;
}
