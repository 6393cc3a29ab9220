/**
 * NAME     speech-hold: keeps Moxel from starting to speak while the talk or dictation keys are down
 * PURPOSE  The open microphone would add the line to the user's words.
 * SCOPE    createSpeechHold, one per run. The chords report their keys; the speech pump asks before each line.
 * NOTES    Of several waiting lines, only the newest is spoken.
 */
export const KINDS = ["talk", "dictate"] as const;
/** "drop": narration, which is discarded. "keep": waits for the keys. "turn": waits, unless a new turn begins. */
export const POLICIES = ["drop", "keep", "turn"] as const;

type Kind = (typeof KINDS)[number];
type Policy = (typeof POLICIES)[number];

export interface SpeechHold {
  down(kind: Kind): void;
  up(kind: Kind): void;
  isDown(): boolean;
  /** For a speaker that must fall silent as soon as a key goes down. */
  onDown(listener: () => unknown): void;
  /** Resolves to true once the line may play, or to false if it is dropped. */
  held(policy?: Policy): Promise<boolean>;
}

export function createSpeechHold(): SpeechHold {
  const down = new Set<Kind>();
  const waiters: (() => void)[] = [];
  const downListeners: (() => unknown)[] = [];
  let talkHolds = 0;
  let heldLines = 0;

  return {
    down(kind) {
      if (!KINDS.includes(kind)) return;
      if (kind === "talk") talkHolds += 1;
      down.add(kind);
      for (const listener of downListeners) listener();
    },
    up(kind) {
      if (!down.delete(kind) || down.size > 0) return;
      for (const wake of waiters.splice(0)) wake();
    },
    isDown: () => down.size > 0,
    onDown: (listener) => void downListeners.push(listener),
    async held(asked) {
      if (down.size === 0) return true;
      const policy = POLICIES.find((known) => known === asked) ?? "turn";
      if (policy === "drop" || (policy === "turn" && down.has("talk"))) return false;
      const line = ++heldLines;
      const talkHoldsBefore = talkHolds;
      while (down.size > 0) await new Promise<void>((wake) => waiters.push(wake));
      return line === heldLines && (policy === "keep" || talkHolds === talkHoldsBefore);
    },
  };
}
