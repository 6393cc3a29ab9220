/**
 * NAME     talk-chord: what a line of the input tap says of the talk chord
 * PURPOSE  only a line that is whole starts or ends a hold
 * SCOPE    computeTalkChordAction
 */
export type TalkChordAction =
  | { kind: "talk-hold"; channel: "moxel:talk:hold" }
  | { kind: "talk-release"; channel: "moxel:talk:release"; durationMs: number }
  | { kind: "noop" };

export function computeTalkChordAction(line: unknown): TalkChordAction {
  if (line === "talk:hold") return { kind: "talk-hold", channel: "moxel:talk:hold" };
  // Digits alone: a number is also read from an empty text or one with spaces.
  const held = typeof line === "string" ? /^talk:release:(\d+)$/.exec(line)?.[1] : undefined;
  const durationMs = Number(held);
  if (held === undefined || !Number.isFinite(durationMs)) return { kind: "noop" };
  return { kind: "talk-release", channel: "moxel:talk:release", durationMs };
}
