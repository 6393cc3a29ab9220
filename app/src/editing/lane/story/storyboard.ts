/**
 * NAME     storyboard: changes a film's storyboard before it is made, and shows it in the main window
 * PURPOSE  A change is never an approval: the new storyboard has its own hash, and waits for its own yes.
 */
import { STORY_LINES } from "#main/editing/cards/index.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { MAX_REQUEST, type StoryboardOp } from "#main/shared/video-wire.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { repaint } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { nextStory, storyGate } from "./gates.ts";

const MAX_CONTROLS = 40;
const MAX_WHY = 200;
const NOT_CHANGED = "that is not something I can change here";
const ONE_STORY = "these clips gave one storyline";

export interface BoardChange {
  /** The user's words. */
  request?: string;
  /** The storyboard's own controls. They count instead of the words. */
  ops?: readonly StoryboardOp[];
  via: Yes;
}
export type BoardChanged = { ok: true; hash: string | null } | (Refused & { why?: string | null });

const refused = (error: string): Refused => ({ ok: false, error });

export async function storyChange(
  lane: Lane,
  runId: string,
  { request, ops = [], via }: BoardChange,
): Promise<BoardChanged> {
  const run = lane.runs.get(runId);
  if (run?.state !== "awaiting-storyboard" || !run.jobId) return refused("not-asked");
  const { jobId } = run;
  const words = cutText(request ?? "", MAX_REQUEST);
  const change = ops.length > 0 ? { ops: ops.slice(0, MAX_CONTROLS) } : { request: words };
  if (ops.length === 0 && !words.trim()) return refused("no-change");
  if (lane.starting.has(runId)) return refused("starting");

  dropQuestions(lane, runId, "storyboard");
  lane.starting.add(runId);
  const answer = await answerOf(() => lane.deps.jobs.storyOps({ jobId, ...change, via }));
  lane.starting.delete(runId);
  if (stateOf(run) !== "awaiting-storyboard") return refused("stopped");
  if (!answer?.ok) {
    const why = answer?.error.trim() ? answer.error : null;
    tell(lane, run, STORY_LINES.boardBlocked(why ?? NOT_CHANGED));
    await storyGate(lane, run, "storyboard");
    return { ...refused("blocked"), why: why?.slice(0, MAX_WHY) ?? null };
  }
  keepAttestations(lane, run, ops);
  await storyGate(lane, run, "storyboard");
  tell(lane, run, STORY_LINES.boardChanged);
  return { ok: true, hash: run.gate?.hash ?? null };
}

/** The control that chooses a song of the user's says that they own or license it. */
function keepAttestations(lane: Lane, run: EditRun, ops: readonly StoryboardOp[]): void {
  const songs = new Map((run.songs ?? []).map((song) => [song.ref, song]));
  for (const op of ops) {
    const song = op.op === "set_music" && op.attest ? songs.get(op.ref) : undefined;
    if (song)
      attempt(() => lane.deps.story?.attestations.record(song.ref, song.features.print, songs));
  }
}

/** The state after a wait: it may have changed meanwhile. */
function stateOf(run: EditRun): EditRun["state"] {
  return run.state;
}

export async function storyAnother(lane: Lane, runId: string): Promise<BoardChanged> {
  const run = lane.runs.get(runId);
  const { board } = run ?? {};
  if (!run || !board || run.state !== "awaiting-storyboard") return refused("not-asked");
  const next = nextStory(board);
  if (next === null) {
    tell(lane, run, STORY_LINES.boardBlocked(ONE_STORY));
    repaint(lane); // the tap has taken the card down
    return refused("one-story");
  }
  return storyChange(lane, runId, { ops: [{ op: "use_candidate", id: next }], via: "click" });
}

/** Brings the storyboard up in the main window. */
export function storyOpen(lane: Lane, runId: string): { ok: true } | Refused {
  const run = lane.runs.get(runId);
  if (!run?.board) return refused("not-asked");
  lane.deps.send({ type: "storyboard-open", runId, hash: run.board.hash });
  attempt(() => lane.deps.openStoryboard(runId));
  return { ok: true };
}

export function storyBoard(lane: Lane, runId: string): ({ ok: true } & UnknownRecord) | Refused {
  const run = lane.runs.get(runId);
  if (!run?.board) return refused("no-storyboard");
  return {
    ok: true,
    runId,
    state: run.state,
    name: run.name ?? null,
    credits: run.gate?.credits ?? run.credits ?? null,
    engine: run.engine ?? null,
    board: structuredClone(run.board),
  };
}
