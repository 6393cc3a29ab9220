/**
 * NAME     chords: detects when the talk, dictation and mark chords are pressed and released
 * PURPOSE  Both systems' input helpers report the same three holds, each with its own keys.
 * SCOPE    Exports createChords, which is given every key press and release.
 */
import { isModifier } from "#dev/desktop/keys.ts";

export interface Chord {
  name: string;
  keys: readonly string[];
}
export type ChordReport =
  | { chord: string; phase: "hold" }
  | { chord: string; phase: "release"; ms: number }
  | { chord: string; phase: "cancel"; why: "third-key" };

/** With `cancels`, a third key cancels the hold, as on Windows. */
export function createChords(
  chords: () => readonly Chord[],
  report: (what: ChordReport) => void,
  cancels = false,
) {
  const down = new Set<string>();
  let held: { name: string; keys: readonly string[]; since: number } | null = null;
  return (key: string, isDown: boolean): void => {
    if (isDown) down.add(key);
    else down.delete(key);
    if (held && !held.keys.every((one) => down.has(one))) {
      const ms = Math.round(performance.now() - held.since);
      report({ chord: held.name, phase: "release", ms });
      held = null;
    } else if (held && isDown && cancels && !held.keys.includes(key)) {
      report({ chord: held.name, phase: "cancel", why: "third-key" });
      held = null;
    } else if (!held && isDown && isModifier(key)) {
      const chord = chords().find(
        ({ keys }) => keys.length === down.size && keys.every((one) => down.has(one)),
      );
      if (!chord) return;
      held = { ...chord, since: performance.now() };
      report({ chord: chord.name, phase: "hold" });
    }
  };
}
