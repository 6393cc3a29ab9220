/**
 * NAME     talk-chord: parses the input tap's lines about the talk chord
 * PURPOSE  Only a well-formed line starts or ends a hold.
 * SCOPE    Exports computeTalkChordAction.
 */
export type TalkChordAction =
  | { kind: "talk-hold"; channel: "moxel:talk:hold" }
  | { kind: "talk-release"; channel: "moxel:talk:release"; durationMs: number }
  | { kind: "noop" };

export function computeTalkChordAction(line: unknown): TalkChordAction {
  if (line === "talk:hold") return { kind: "talk-hold", channel: "moxel:talk:hold" };
  // Match digits only: Number() also accepts an empty text or spaces.
  const held = typeof line === "string" ? /^talk:release:(\d+)$/.exec(line)?.[1] : undefined;
  const durationMs = Number(held);
  if (held === undefined || !Number.isFinite(durationMs)) return { kind: "noop" };
  return { kind: "talk-release", channel: "moxel:talk:release", durationMs };
}
