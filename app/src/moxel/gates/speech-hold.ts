/**
 * NAME     speech-hold: knows which microphones are open, and whether Moxel is speaking
 * PURPOSE  Moxel is silent while the user's words are recorded, and a hands-free conversation does not answer Moxel.
 * SCOPE    createSpeechHold, one per run as `core.speechHold`. Whatever opens a microphone reports it here; whatever
 *          makes a sound asks here first, and stops when a microphone opens.
 * NOTES    Of several waiting lines, only the newest is spoken.
 */

/**
 * What a microphone is open for. "talk" and "dictate" take the user's words. "conversation" is hands-free, and is muted
 * while Moxel speaks. "recording" is a call that is being recorded, in which Moxel says nothing.
 */
export const MICROPHONES = ["talk", "dictate", "conversation", "recording"] as const;
/** "drop": narration, which is discarded. "keep": waits for the user. "turn": waits, unless a new question begins. */
export const POLICIES = ["drop", "keep", "turn"] as const;

export type Microphone = (typeof MICROPHONES)[number];
export type HeldPolicy = (typeof POLICIES)[number];

export interface SpeechHold {
  opened(microphone: Microphone): void;
  closed(microphone: Microphone): void;
  isOpen(microphone: Microphone): boolean;
  /** True while the talk keys are held or a dictation runs. */
  isUserSpeaking(): boolean;
  /** Call when a question begins, however it is asked. */
  readonly questionBegan: () => void;
  /** Called for each microphone that opens. A speaker must fall silent at once. */
  onOpened(listener: (microphone: Microphone) => unknown): void;
  /** Resolves to true once the line may play, or to false if it is dropped. */
  held(policy?: HeldPolicy): Promise<boolean>;
  /** Adds a check for Moxel having the floor: from a question's last word to the last sound of its answer. */
  addSpeaker(isSpeaking: () => boolean): void;
  isMoxelSpeaking(): boolean;
}

export function createSpeechHold(): SpeechHold {
  const open = new Set<Microphone>();
  const waiters: (() => void)[] = [];
  const listeners: ((microphone: Microphone) => unknown)[] = [];
  const speakers: (() => boolean)[] = [];
  let questions = 0;
  let heldLines = 0;
  const isUserSpeaking = (): boolean => open.has("talk") || open.has("dictate");

  return {
    isUserSpeaking,
    isOpen: (microphone) => open.has(microphone),
    opened(microphone) {
      if (microphone === "talk") questions += 1;
      open.add(microphone);
      for (const listener of listeners) listener(microphone);
    },
    closed(microphone) {
      open.delete(microphone);
      if (isUserSpeaking()) return;
      for (const wake of waiters.splice(0)) wake();
    },
    questionBegan: () => void (questions += 1),
    onOpened: (listener) => void listeners.push(listener),
    async held(policy = "turn") {
      if (!isUserSpeaking()) return true;
      if (policy === "drop" || (policy === "turn" && open.has("talk"))) return false;
      const line = ++heldLines;
      const questionsBefore = questions;
      while (isUserSpeaking()) await new Promise<void>((wake) => waiters.push(wake));
      return line === heldLines && (policy === "keep" || questions === questionsBefore);
    },
    addSpeaker: (isSpeaking) => void speakers.push(isSpeaking),
    isMoxelSpeaking: () => speakers.some((isSpeaking) => isSpeaking()),
  };
}
