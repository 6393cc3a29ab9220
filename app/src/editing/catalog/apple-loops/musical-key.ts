/**
 * NAME     musical-key: reads a key such as "F#m" or "Bb minor"
 */
import type { LoopKey } from "./types.ts";

const NOTES = new Map([
  ["C", 0],
  ["D", 2],
  ["E", 4],
  ["F", 5],
  ["G", 7],
  ["A", 9],
  ["B", 11],
]);
const NAMES = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"] as const;
const KEY = /^\s*([A-G])\s*([#♯b♭]?)\s*(minor|major|min|maj|m)?\s*$/i;

export function keyOf(pitch: number, scale: LoopKey["scale"]): LoopKey {
  // The second step brings a negative pitch back into 0 to 11: C flat comes in as -1 and leaves as
  // 11, which is B.
  const pc = ((pitch % 12) + 12) % 12;
  return { pc, name: NAMES[pc] ?? "C", scale };
}

/**
 * "Bb minor" gives 11 - 1 = 10, named "A#", since names use sharps alone. Without a quality, the
 * scale is null.
 */
export function parseKey(text: string | undefined): LoopKey | null {
  const [, note, sign = "", quality] = KEY.exec(text ?? "") ?? [];
  const pitch = NOTES.get(note?.toUpperCase() ?? "");
  if (pitch === undefined) return null;
  const step = /[#♯]/.test(sign) ? 1 : sign ? -1 : 0;
  // A capital M alone is major.
  const isMajor = quality === "M" || /^maj/i.test(quality ?? "");
  return keyOf(pitch + step, quality ? (isMajor ? "major" : "minor") : null);
}
