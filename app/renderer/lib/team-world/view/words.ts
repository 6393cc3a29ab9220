/**
 * NAME     words: what the office says about its Moxels and their tasks
 * PURPOSE  The cards and the balloons tell the same thing in the same words.
 * SCOPE    ACT_WORDS, SAY_FILL, doingWords, progressWords, partOfDay. Pure.
 */
import type { HqMoxel, HqSpot, HqTask, MoxelId } from "../sim/index.ts";

export const ACT_WORDS: ReadonlyMap<string, string> = new Map([
  ["typing", "working"],
  ["sketching", "writing notes"],
  ["reading", "reading"],
  ["thinking", "thinking"],
  ["coffee", "having coffee"],
  ["cooking", "cooking"],
  ["lunch", "having lunch"],
  ["call", "on a call"],
  ["deskstretch", "stretching"],
  ["walking", "walking"],
  ["exercise", "skipping"],
  ["watering", "watering the plants"],
  ["music", "listening to music"],
  ["tv", "watching TV"],
  ["dozing", "dozing"],
  ["gaming", "playing a game"],
  ["rain", "out in the rain"],
  ["stars", "stargazing"],
  ["waking", "waking up"],
  ["pingpong", "playing ping-pong"],
  ["arcade", "at the arcade"],
  ["whiteboard", "at the whiteboard"],
  ["present", "presenting"],
  ["coffeepour", "making coffee"],
  ["carry", "carrying a finished task"],
  ["post", "posting a finished task"],
  ["cheer", "celebrating"],
  ["wave", "saying hello"],
  ["plane", "flying a paper plane"],
  ["juggle", "juggling"],
  ["sweep", "tidying up"],
  ["dance", "dancing"],
  ["mist", "misting the plants"],
]);

/** The colour of each Moxel's balloon, which is never its own. */
export const SAY_FILL: Readonly<Record<MoxelId, MoxelId>> = Object.freeze({
  turquoise: "yellow",
  coral: "turquoise",
  yellow: "purple",
  purple: "yellow",
  white: "coral",
});

const HEADING: Readonly<Partial<Record<HqSpot["kind"], string>>> = {
  work: "heading to a desk",
  meet: "heading to the meeting room",
  play: "heading to the whiteboard",
};

const numbers = new Intl.NumberFormat("en-US");

/** What a Moxel does now. `spot` is where it works, or is going to. */
export function doingWords(
  { mode, act }: Pick<HqMoxel, "mode" | "act">,
  task: HqTask | null,
  spot: HqSpot | null,
): string {
  if (mode === "deliver" || mode === "post") return "dropping a finished task in the outbox";
  if (mode === "celebrate") return "celebrating";
  if (mode === "work" && task?.status === "working") return `on “${task.title}”`;
  if (mode === "work" && task?.status === "assigned")
    return HEADING[spot?.kind ?? "work"] ?? "heading to a desk";
  return ACT_WORDS.get(act) ?? "about";
}

/** `progress` goes from 0 to 1, or is null while the task's size is unknown. */
export function progressWords(task: HqTask, progress: number | null): string {
  const { status, note, counts, total, done, issues } = task;
  if (status === "done") return "Done";
  if (status === "failed") return note || "Stopped";
  if (status === "waiting") return "Waiting for a free Moxel";
  if (status === "assigned") return "On the way";
  const counted = total === null ? "" : `${numbers.format(done)} of ${numbers.format(total)}`;
  if (counts && total !== null) return note ? `${counted} · ${note}` : counted;
  if (counts && note) return note;
  if (total !== null && total > 20)
    return issues > 0 ? `${counted} · ${numbers.format(issues)} to fix` : counted;
  if (progress !== null) return `${Math.round(progress * 100)}%`;
  return note || "Working";
}

export function partOfDay(hour: number): string {
  if (hour < 5) return "Night";
  if (hour < 12) return "Morning";
  if (hour < 17) return "Afternoon";
  return hour < 21 ? "Evening" : "Night";
}
