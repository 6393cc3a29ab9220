/**
 * NAME     pile: the clips of a film, or of clips to be sorted
 * PURPOSE  After a restart the free pass over their headers is made again, so that paid work can go on.
 * SCOPE    pileOf for the read and for everything that the engine asks about the clips
 */
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import type { PileClip, StoryPile } from "#main/editing/story/ingest/index.ts";
import { refreshActivity } from "../cards/activity.ts";
import type { Lane } from "../context.ts";
import { ancestryOf } from "../revision/versions.ts";
import type { EditRun } from "../run/run-record.ts";

/** A change to a film is made from the film's own clips. */
export function storyOf(lane: Lane, run: EditRun): EditRun | undefined {
  return [run, ...ancestryOf(lane, run)].find(({ picked, storyId }) => picked && storyId);
}

/** Null when the clips can't be read now. The next call tries again. */
export function pileOf(lane: Lane, run: EditRun): Promise<StoryPile | null> {
  const known = lane.piles.get(run.id);
  if (known) return known;
  const reading = readHeaders(lane, run).catch((): null => null);
  lane.piles.set(run.id, reading);
  void reading.then((pile) => {
    const isRead = pile?.status === "ok" && pile.clips.length > 0;
    if (!isRead && lane.piles.get(run.id) === reading) lane.piles.delete(run.id);
  });
  return reading;
}

async function readHeaders(lane: Lane, run: EditRun): Promise<StoryPile | null> {
  const { story } = lane.deps;
  const owner = storyOf(lane, run);
  if (!story || !owner?.picked || !owner.storyId) return null;
  const isEnded = () => !isLive(run.state);
  const wasEnded = isEnded(); // a film that failed is carried on
  const signal = {
    get aborted() {
      return !wasEnded && isEnded();
    },
  };
  const { storyId } = owner;
  const onProgress = ({ done, total }: { done: number; total: number }) => {
    if (run.state !== "intake") return;
    run.readProgress = { done, total };
    refreshActivity(lane);
  };
  const pile = await story.ingest(owner.picked, { storyId, signal, onProgress });
  if (run.state === "intake") delete run.readProgress; // shown until the next step, so that it doesn't flicker
  return owner.pile ? asNamed(pile, owner.pile) : pile;
}

/** The folder may hold other files by now. Each clip keeps the id that the engine knows it by. */
function asNamed(pile: StoryPile, files: Record<string, string>): StoryPile {
  const byFile = new Map(pile.clips.map((clip) => [clip.file, clip]));
  const clips = Object.entries(files).flatMap(([id, file]) => {
    const clip = byFile.get(file);
    return clip ? [{ ...clip, id }] : [];
  });
  return { ...pile, clips };
}

export function namesOf({ clips }: StoryPile): Record<string, string> {
  return Object.fromEntries(clips.map(({ id, file }) => [id, file]));
}

/** Clips that name no camera count as one. */
export function cameraCount(clips: readonly PileClip[]): number {
  const cameras = clips.map(({ facts: { camera } }) =>
    JSON.stringify([camera?.make, camera?.model, camera?.serial]),
  );
  return new Set(cameras).size;
}

/** Its clips are still being read, and no job has begun. */
export function isParkedRead({ mode, state, jobId }: EditRun): boolean {
  return mode !== undefined && state === "interrupted" && jobId === undefined;
}
