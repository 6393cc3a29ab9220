/**
 * NAME     contract: what a dictation engine is given, what it tells, and what it knows of an utterance
 * PURPOSE  the engine reads no setting: whatever its caller leaves out is off
 * SCOPE    DictationOptions, DictationEvents; Desk, Run and Utterance, for the files beside this one
 */
import type { EventEmitter } from "node:events";
import type { DictationInjected, DictationState } from "#bridge/types/dictation.ts";
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { DictationCommand } from "../dictation-commands.ts";
import type { DictationStyle } from "../dictation-styles.ts";
import type { Field } from "./field.ts";

/** Samples from -1 to 1 at 16 kHz. The memory is used again once the promise settles. */
export type Transcribe = (samples: Float32Array) => Promise<string | null | undefined>;

/** "keys-held" is tried again once the user has let go. */
export interface Typed {
  ok: boolean;
  reason?: string;
  /** Of a command: it took back the last of what the run had typed. */
  leavesNothing?: boolean;
}

export interface DictationOptions {
  /** The accurate recogniser. */
  transcribe: Transcribe;
  /** Puts words right that were heard; `context` are the run's latest utterances. */
  cleanup: (
    text: string,
    context: readonly string[],
    style: DictationStyle | string | null,
    field: FieldContext | null,
  ) => Promise<string>;
  /** Types at the cursor. */
  inject: (text: string) => Promise<Typed>;
  getStyle?: (() => DictationStyle | string | null | undefined) | undefined;
  /**
   * Reads the field that has the focus. With it, nothing is erased but what still stands before the cursor as it was
   * typed, and provisional words show only where they can be read back.
   */
  readContext?: (() => Promise<FieldContext | null | undefined>) | undefined;
  execCommand?: ((command: DictationCommand) => Promise<Typed>) | undefined;
  /** False for what is no command at this moment: it is typed. */
  takesCommand?: ((command: DictationCommand) => boolean) | undefined;
  /** Turns spoken punctuation into marks. */
  formatInline?: ((text: string) => { text: string; hadInline: boolean }) | undefined;
  /** Splits what was said into text and commands; takes the place of `cleanup` for whole utterances. */
  resolveIntent?:
    | ((
        ...heard: Parameters<DictationOptions["cleanup"]>
      ) => Promise<{ text: string; commands: readonly DictationCommand[] }>)
    | undefined;
  onTrainingSample?: ((pcm: Uint8Array, cleaned: string) => void) | undefined;
  /** While text is selected, what is said tells how to change it. */
  rewriteSelection?:
    | ((selected: string, instruction: string) => Promise<string | null | undefined>)
    | undefined;
  prewarmCleanup?: (() => unknown) | undefined;

  /** The fast recogniser. With it and the next two, words show while they are being said. */
  transcribeInterim?: Transcribe | undefined;
  /** Erases so many UTF-16 units before the cursor, then types; an empty text only erases. */
  replaceText?: ((text: string, count: number) => Promise<Typed>) | undefined;
  interimReady?: (() => boolean) | undefined;
}

export interface DictationEvents {
  state: [DictationState];
  /** RMS of each frame. */
  level: [number];
  /** Provisional words. */
  interim: [string];
  /** The head of a long utterance is final while its end is still being said. */
  commit: [DictationInjected];
  /** Nobody said anything for so long that the engine stopped itself. */
  timeout: [];
  /** An utterance has been typed. */
  injected: [DictationInjected];
  /** What could not be typed, and the typing's own reason. */
  unwritten: [DictationInjected & { reason: string }];
}

/** What the engine's parts share. */
export interface Desk {
  readonly options: DictationOptions;
  readonly clock: Clock;
  readonly field: Field;
  readonly events: Pick<EventEmitter<DictationEvents>, "emit">;
  readonly isStreaming: () => boolean;
  /** Provisional words may be written: it is still being said, and no earlier utterance waits for its own. */
  readonly mayShow: (utterance: Utterance) => boolean;
}

/** From a start to its stop. */
export interface Run {
  /** The latest utterances, clean, oldest first. */
  readonly context: string[];
  /** When the latest one ended; 0 before the first. */
  lastEndTs: number;
  /** Something of it has been typed. */
  hasText: boolean;
  /** The next text begins a paragraph. */
  pendingParagraph: boolean;
  /** The next text follows what stands there without a blank. */
  isFlush: boolean;
  isOver: boolean;
}

/** What is said from one silence to the next. */
export interface Utterance {
  readonly run: Run;
  /** Its sound so far, without what is final already. */
  readonly chunks: Uint8Array[];
  chunkBytes: number;
  /** It is still being said. What the fast path brings afterwards comes too late. */
  isOpen: boolean;
  /** Its provisional words as they stand before the cursor, with what sets them off. */
  shown: string;
  prefix: string;
  words: readonly string[];
  /** What stood before `shown` when it was typed: the same words in another place are not ours. */
  anchor: string;
  /** Its head is final. */
  committedAny: boolean;
  /** It ended long after the one before. */
  afterPause: boolean;
  interimDecoding: boolean;
  /** Settles once the provisional words being written have landed. */
  writing: Promise<unknown>;
}

export function newRun(): Run {
  return {
    context: [],
    lastEndTs: 0,
    hasText: false,
    pendingParagraph: false,
    isFlush: false,
    isOver: false,
  };
}

export function newUtterance(run: Run): Utterance {
  return {
    run,
    chunks: [],
    chunkBytes: 0,
    isOpen: true,
    shown: "",
    prefix: "",
    words: [],
    anchor: "",
    committedAny: false,
    afterPause: false,
    interimDecoding: false,
    writing: Promise.resolve(),
  };
}

export const MAX_CONTEXT_UTTERANCES = 5;

export function remember({ context }: Run, text: string): void {
  context.push(text);
  if (context.length > MAX_CONTEXT_UTTERANCES) context.shift();
}

/** What sets a text off from the one before it. `lead`: what stands there; a line break is enough. */
export function openingOf(
  { pendingParagraph, isFlush, hasText }: Run,
  lead: string | null,
): string {
  if (isFlush || !hasText || lead?.endsWith("\n")) return "";
  return pendingParagraph ? "\n\n" : " ";
}

/** A text has landed; the next is set off anew. */
export function noteLanded(run: Run): void {
  run.hasText = true;
  run.pendingParagraph = false;
  run.isFlush = false;
}
