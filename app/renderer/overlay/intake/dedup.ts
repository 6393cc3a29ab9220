/**
 * NAME     dedup: drops beats that the live scene already contains
 * PURPOSE  A reply that repeats itself is drawn and spoken once.
 * SCOPE    filterDuplicateBeats, emptyDedup, beatContentKey
 * NOTES    The state is created with its scene and lost only with it, so it never needs rebuilding.
 */
import { createLog } from "#page/lib/common/log.ts";
import type { ScriptBeat } from "./map-beats.ts";

const log = createLog("overlay");

export interface DedupState {
  seen: Set<string>;
  /** The previous line, if no other beat followed it. */
  lastNarrate: string | null;
}

export function emptyDedup(): DedupState {
  return { seen: new Set(), lastNarrate: null };
}

/**
 * Equal for beats that draw the same ink or speak the same line. Null when there is nothing to
 * compare.
 */
export function beatContentKey(beat: ScriptBeat): string | null {
  switch (beat.kind) {
    case "shape": {
      const { shape, coords, label, d = "" } = beat;
      return `shape|${shape}|${coords.flat().map(Math.round).join(",")}|${label}|${d}`;
    }
    case "text":
      return `text|${Math.round(beat.x)},${Math.round(beat.y)}|${beat.text}`;
    case "narrate":
    case "msg":
      return beat.text.trim() ? `${beat.kind}|${beat.text.trim()}` : null;
    case "point":
      return "x" in beat ? `point|${Math.round(beat.x)},${Math.round(beat.y)}|${beat.label}` : null;
    case "step":
      return null;
  }
}

/** The beats to keep, in order. A new step starts on a fresh canvas. */
export function filterDuplicateBeats(
  beats: readonly ScriptBeat[],
  state: DedupState,
): ScriptBeat[] {
  return beats.filter((beat) => {
    if (beat.kind === "step") {
      state.seen.clear();
      state.lastNarrate = null;
      return true;
    }
    const key = beatContentKey(beat);
    const isAgain = key !== null && (state.lastNarrate === key || state.seen.has(key));
    if (beat.kind === "narrate") {
      if (!isAgain) state.lastNarrate = key;
    } else {
      state.lastNarrate = null;
      if (key !== null) state.seen.add(key);
    }
    if (isAgain) log.debug(`duplicate-beat-dropped ${beat.kind}`);
    return !isAgain;
  });
}
