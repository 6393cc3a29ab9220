/**
 * NAME     ops-said: a change by hand in words, for the change's card
 */
import { GESTURES, type Gesture, gesturesOf } from "#main/editing/gates/run/editor-ops.ts";
import type { EditOp } from "#main/shared/video-wire.ts";

/** Sent by the Edit Studio's timeline alone. */
const TIMELINE_OPS: ReadonlySet<EditOp["op"]> = new Set([
  "lock",
  "caption_fix",
  "zoom_remove",
  "zoom_add",
]);

const plural = (count: number): string => (count === 1 ? "" : "s");
const GESTURE_WORDS: Record<Gesture, (count: number) => string> = {
  trim: (count) => `${count} trimmed`,
  restore: (count) => `${count} cut${plural(count)} brought back`,
  caption: (count) => `${count} caption${plural(count)} fixed`,
  punch: (count) => `${count} punch-in${plural(count)} moved`,
};

export function opsSaid(ops: readonly EditOp[], gestures: readonly string[] = []): string {
  if (!ops.some(({ op }) => TIMELINE_OPS.has(op))) return transcriptSaid(ops);
  const known = gestures.filter((name): name is Gesture => GESTURES.some((each) => each === name));
  const isGiven =
    known.length > 0 && known.length === gestures.length && known.length <= ops.length;
  const made = isGiven ? known : gesturesOf(ops);
  const counted = GESTURES.flatMap((gesture) => {
    const count = made.filter((name) => name === gesture).length;
    return count > 0 ? [GESTURE_WORDS[gesture](count)] : [];
  });
  return `Changes on the timeline: ${counted.join(", ") || "none"}.`;
}

function transcriptSaid(ops: readonly EditOp[]): string {
  const count = (...names: EditOp["op"][]) => ops.filter(({ op }) => names.includes(op)).length;
  const counted = [
    [count("cut_sentences", "cut_words"), "cut"],
    [count("restore"), "restored"],
    [count("tighten_pause"), "pause tightened"],
  ] as const;
  const said = counted.flatMap(([made, words]) => (made > 0 ? [`${made} ${words}`] : []));
  return `Changes from the transcript: ${said.join(", ") || "none"}.`;
}
