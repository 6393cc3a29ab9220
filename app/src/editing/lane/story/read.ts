/**
 * NAME     read: reads a pile of clips on this computer, and starts the job that sorts them or makes the film
 * PURPOSE  It is free, and nothing leaves the computer. A clip that was read is never read again.
 * SCOPE    readAndSort for a new request, and to carry on a read that was stopped
 */
import { STORY_LINES } from "#main/editing/cards/index.ts";
import { cleanName } from "#main/editing/cards/text.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { readerClips, type StoryRead } from "#main/editing/story/clip-read/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";
import { refreshActivity } from "../cards/activity.ts";
import { offerCarryOn } from "../cards/carry-on.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { step } from "../run/run-steps.ts";
import { cameraCount, namesOf, pileOf } from "./pile.ts";
import { endStory, startStory, startSorting } from "./start.ts";

/** Resolves once the job has started, or the run has ended or is parked. Never rejects. */
export async function readAndSort(
  lane: Lane,
  run: EditRun,
  { spoken = false }: { spoken?: boolean } = {},
): Promise<void> {
  const { story } = lane.deps;
  const pile = await pileOf(lane, run);
  if (!isLive(run.state) || run.state === "interrupted") return;
  if (!story || pile?.status !== "ok" || pile.clips.length === 0) {
    const line = cleanName(pile?.line, 300) || STORY_LINES.noPile;
    // They were found before, and may come back with their disk.
    if (run.state === "reading" && pile?.status !== "over-cap") return park(lane, run, line);
    return endStory(lane, run, "block", "no-pile", line);
  }
  keepPile(run, pile);
  if (run.state === "intake") {
    if (!step(lane, run, { type: "read-start" }).ok) return;
    const leftOut = leftOutLine(pile);
    if (spoken)
      tell(lane, run, `${STORY_LINES.reading(pile.clips.length)}${leftOut && ` ${leftOut}`}`);
    else if (leftOut) tell(lane, run, leftOut, true);
  }

  const { storyId } = run;
  // The story's folder has one reader at a time. One that was stopped ends at its next clip, and another film
  // of the same clips may be reading them.
  for (;;) {
    const other = [...lane.readers.values()].find((reader) => reader.storyId === storyId);
    if (!other) break;
    await other.read.done;
    if (lane.readers.has(run.id)) return;
  }
  if (run.state !== "reading") return;
  const read = startRead(lane, run, pile);
  if (!read) return endStory(lane, run, "fail", "read-failed", STORY_LINES.organiseFailed);
  const reader = { read, storyId, isStopped: false };
  lane.readers.set(run.id, reader);
  const end = await read.done;
  if (lane.readers.get(run.id) === reader) lane.readers.delete(run.id);
  if (reader.isStopped || run.state !== "reading") return;
  // A film is never planned, nor priced, from clips of which none could be read.
  const isBlind = "failed" in end && end.failed.length === pile.clips.length;
  if (end.state === "stopped" || end.state === "interrupted") {
    run.reason = "sleep";
    // Without the user, only a missing disk stops a read.
    park(lane, run, end.state === "stopped" ? STORY_LINES.diskGone : null);
  } else if (end.state !== "done" || isBlind) {
    endStory(lane, run, "fail", "read-failed", STORY_LINES.organiseFailed);
  } else if (step(lane, run, { type: "read" }).ok) {
    await (run.mode === "story" && story.film ? startStory : startSorting)(lane, run, pile);
  }
}

/** Empty when every video of the pile is read. */
function leftOutLine({ rejects, dropped }: StoryPile): string {
  const unsupported = dropped.filter(({ reason }) => reason === "unsupported");
  const count = rejects.length + unsupported.length;
  return count > 0 ? STORY_LINES.leftOut(count) : "";
}

/** What was read is kept, and the user decides when it goes on. */
function park(lane: Lane, run: EditRun, why: string | null): void {
  if (!step(lane, run, { type: "interrupt" }).ok) return;
  if (why) tell(lane, run, why, true);
  offerCarryOn(lane, run);
}

function keepPile(run: EditRun, pile: StoryPile): void {
  const { clips, removable } = pile;
  const { picked } = run;
  if (picked?.kind === "card") {
    const volumes = new Set(removable.map(({ why }) => why));
    // The clips of an ordinary drive are never copied into the library.
    if (volumes.has("external-volume") && !volumes.has("camera-card")) picked.kind = "folder";
    else run.cardBytes = clips.reduce((sum, { facts }) => sum + (facts.bytes ?? 0), 0);
  }
  run.pile ??= namesOf(pile);
  run.clips = clips.length;
  run.cameras = cameraCount(clips);
}

/** Null when it can't start. */
function startRead(lane: Lane, run: EditRun, pile: StoryPile): StoryRead | null {
  const { story } = lane.deps;
  const { storyId } = run;
  if (!story || !storyId) return null;
  try {
    return story.read({
      storyDir: story.storyDir(storyId),
      clips: readerClips(pile),
      onProgress({ done, total, eta_s }) {
        if (run.state !== "reading") return;
        run.readProgress = { done, total, ...(eta_s !== null && { eta_s }) };
        refreshActivity(lane);
      },
    });
  } catch {
    return null;
  }
}
