/**
 * NAME     contract: the dictation engine's options, events and internal state
 * PURPOSE  The engine reads no settings: a feature is off when the caller omits its callback.
 * SCOPE    DictationOptions, DictationEvents and Field are public. EngineContext, Run and Utterance are for this folder.
 */
import type { EventEmitter } from "node:events";
import type { DictationInjected, DictationState } from "#bridge/types/dictation.ts";
import type { FieldContext } from "#main/screen/ax/focused-field.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Dictated } from "../dictated.ts";
import type { DictationCommand } from "../dictation-commands.ts";
import type { DictationStyle } from "../dictation-styles.ts";

/** Takes samples from -1 to 1 at 16 kHz. The buffer is reused once the promise settles. */
export type Transcribe<Heard = string> = (
  samples: Float32Array,
) => Promise<Heard | null | undefined>;

/** What was said in one utterance. `language`: as detected in it, or null. */
export interface Transcript {
  text: string;
  language: string | null;
}

/** The result of a write or command. One that fails with "keys-held" is retried once the keys are released. */
export interface Typed {
  ok: boolean;
  reason?: string;
}

export interface Place {
  /** True if the utterance's provisional text is still directly before the cursor, or if it has none. */
  isOurs: boolean;
  /** The text before the cursor; null if the field cannot be read. */
  before: string | null;
  /** `before` without the utterance's provisional text. */
  lead: string | null;
  after: string;
  selected: string;
}

export interface AddOptions {
  /** What `look` has returned for it. */
  place?: Place;
  /** Provisional text directly before the cursor, which the words replace. */
  shown?: string;
  /** See `Words`. */
  isContinued?: boolean;
  /** The language of the words, if known. */
  language?: string | null;
  /** A paragraph begins here if this run has typed something, and the field takes it. */
  isParagraph?: boolean;
}

export interface Field {
  /** Runs writes one at a time, in call order. */
  inTurn: <T>(write: () => Promise<T>) => Promise<T>;
  /** Like `inTurn`, for provisional text. Finishing the utterance waits for the write. */
  show: <T>(utterance: Utterance, write: () => Promise<T>) => Promise<T>;
  /** Settles when all queued writes have finished. */
  idle: () => Promise<unknown>;
  isBusy: () => boolean;
  read: () => Promise<FieldContext | null>;
  look: (utterance?: Pick<Utterance, "shown" | "anchor">) => Promise<Place>;
  /** Types words at the cursor, and fits them in there. */
  add: (words: string, options?: AddOptions) => Promise<Typed>;
  /** Types a rewrite over the selected text, as it is. */
  replaceSelected: (text: string, selected: string) => Promise<Typed>;
  /** Erases `count` UTF-16 units before the cursor, then types `text` as it is. The caller records the change. */
  replaceLast: (text: string, count: number) => Promise<Typed>;
  /** True if this text before the cursor ends in what was dictated last. */
  endsInDictated: (before: string) => boolean;
  /** What dictation has typed here and elsewhere. */
  readonly dictated: Dictated;
}

export interface DictationOptions {
  /** The accurate recogniser. */
  transcribe: Transcribe<string | Transcript>;
  /** Corrects a transcript. `context` holds the run's latest utterances. */
  cleanup: (
    text: string,
    context: readonly string[],
    style: DictationStyle | string | null,
    field: FieldContext | null,
    language: string | null,
  ) => Promise<string>;
  /** Types at the cursor, or over `selected`, the selected text. */
  inject: (text: string, selected?: string) => Promise<Typed>;
  /** Erases `count` UTF-16 units before the cursor, then types `text`, which may be empty. */
  replaceText?: ((text: string, count: number) => Promise<Typed>) | undefined;
  /** What earlier runs have typed. */
  dictated?: Dictated | undefined;
  getStyle?: (() => DictationStyle | string | null | undefined) | undefined;
  /**
   * Reads the focused field. When given, text is only erased if it is still before the cursor as typed, and
   * provisional text is only shown in fields that can be read back.
   */
  readContext?: (() => Promise<FieldContext | null | undefined>) | undefined;
  /** Returns false if a paragraph break could leave the focused field. The text then goes on in the same line. */
  takesParagraphs?: (() => Promise<boolean>) | undefined;
  /** Returns true if the focused field is known to hold a single line, such as a name. */
  isOneLineField?: (() => Promise<boolean>) | undefined;
  /** Identifies the app in front, or returns "" if it cannot be told. Called when an utterance ends. */
  readApp?: (() => Promise<string>) | undefined;
  /** Types only through `field`. `spokenIn`: what `readApp` returned for the utterance. */
  execCommand?:
    | ((
        command: DictationCommand,
        field: Field,
        spokenIn: Promise<string> | undefined,
      ) => Promise<Typed>)
    | undefined;
  /** Returns false if the command does not apply right now. The utterance is then typed as text. */
  takesCommand?: ((command: DictationCommand, field: FieldContext | null) => boolean) | undefined;
  /** Turns spoken punctuation into marks. */
  formatInline?: ((text: string, language: string | null) => string) | undefined;
  /** Splits what was said into text and commands, or returns null if it has no command. */
  resolveIntent?:
    | ((
        ...heard: Parameters<DictationOptions["cleanup"]>
      ) => Promise<{ text: string; commands: readonly DictationCommand[] } | null>)
    | undefined;
  onTrainingSample?: ((pcm: Uint8Array, cleaned: string) => void) | undefined;
  /** Returns false if the words are to be typed over the selected text, and say nothing of a change. */
  changesSelected?: ((words: string, field: FieldContext | null) => Promise<boolean>) | undefined;
  /** Rewrites the selected text, taking the utterance as the instruction. */
  rewriteSelection?:
    | ((selected: string, instruction: string) => Promise<string | null | undefined>)
    | undefined;
  prewarmCleanup?: (() => unknown) | undefined;

  /** The fast recogniser. With this, the next option and `replaceText`, provisional text appears during speech. */
  transcribeInterim?: Transcribe | undefined;
  interimReady?: (() => boolean) | undefined;
  /** True while the user holds the keys to dictate again, or to ask something. Text then waits for as long. */
  isChordHeld?: (() => boolean) | undefined;
  /** Once aborted, nothing more is sent to the model or typed, whatever has been said. */
  signal?: AbortSignal | undefined;
}

export interface DictationEvents {
  state: [DictationState];
  /** RMS of each frame. */
  level: [number];
  /** Provisional words. */
  interim: [string];
  /** The start of a long utterance was finalised while the user is still speaking. */
  commit: [DictationInjected];
  /** The engine stopped itself after a long silence. */
  timeout: [];
  /** An utterance has been typed. `pcm`: the speech. `before`: what stood before the cursor, if it could be read. */
  injected: [DictationInjected & { pcm?: Uint8Array; before?: string | null }];
  /** An instruction has changed the selected text. */
  changed: [];
  /** Text that could not be typed, with the reason from the write. `pcm`: the speech, if it can be typed later. */
  unwritten: [DictationInjected & { reason: string; pcm?: Uint8Array }];
}

/** State and services shared by the engine's modules. */
export interface EngineContext {
  readonly options: DictationOptions;
  readonly clock: Clock;
  readonly field: Field;
  readonly events: Pick<EventEmitter<DictationEvents>, "emit">;
  readonly isStreaming: () => boolean;
  /** True if provisional text may be written: the utterance is open and no earlier one is still finishing. */
  readonly mayShow: (utterance: Utterance) => boolean;
  /** Returns what is said after this utterance, up to a pause of INSTRUCTION_PAUSE_MS or the end of the run. */
  readonly restOfSpeech: (utterance: Utterance) => Promise<readonly Utterance[]>;
}

/** The speech of one utterance, and what was recognised in it. */
export interface Transcribed {
  pcm: Uint8Array;
  /** Null when the recogniser failed. */
  heard: Transcript | null;
  /** The selection when the utterance ended. */
  selected: string;
}

/** The state of one run, from `start` to `stop`. */
export interface Run {
  /** The latest cleaned utterances, oldest first. */
  readonly context: string[];
  /** When the latest utterance ended; 0 before the first. */
  lastEndTs: number;
  /** The next text begins a paragraph. */
  pendingParagraph: boolean;
  isOver: boolean;
}

/** The speech between two silences. */
export interface Utterance {
  readonly run: Run;
  /** The audio so far, excluding what has been committed. */
  readonly chunks: Uint8Array[];
  chunkBytes: number;
  /** True while it is being spoken. Interim results that arrive later are dropped. */
  isOpen: boolean;
  /** The provisional text before the cursor, including the space before it (`prefix`). */
  shown: string;
  prefix: string;
  words: readonly string[];
  /** The text that preceded `shown` when it was typed. Distinguishes it from the same words elsewhere. */
  anchor: string;
  /** True once its start has been committed. */
  committedAny: boolean;
  /** How long nobody spoke before it; 0 for the first of a run. */
  pauseMs: number;
  /** It begins in the middle of a sentence that was too long for one recording. */
  isRest: boolean;
  interimDecoding: boolean;
  /** Settles when the provisional write in progress has finished. */
  writing: Promise<unknown>;
  /** See `readApp`. */
  spokenIn: Promise<string> | undefined;
  transcribed: Promise<Transcribed>;
  /** It is the rest of an instruction that an earlier utterance began. */
  isPartOfEarlier: boolean;
}

export function newRun(): Run {
  return {
    context: [],
    lastEndTs: 0,
    pendingParagraph: false,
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
    pauseMs: 0,
    isRest: false,
    interimDecoding: false,
    writing: Promise.resolve(),
    spokenIn: undefined,
    transcribed: Promise.resolve({ pcm: Buffer.alloc(0), heard: null, selected: "" }),
    isPartOfEarlier: false,
  };
}

export const MAX_CONTEXT_UTTERANCES = 5;
/** After a pause this long, the next utterance begins a paragraph. */
export const PARAGRAPH_PAUSE_MS = 2000;
/** An instruction for selected text goes on after a shorter pause: "Translate this … into French." */
export const INSTRUCTION_PAUSE_MS = 1500;

export function remember({ context }: Run, text: string): void {
  context.push(text);
  if (context.length > MAX_CONTEXT_UTTERANCES) context.shift();
}

export function toTranscript(heard: string | Transcript | null | undefined): Transcript {
  const { text, language } =
    typeof heard === "object" && heard ? heard : { text: heard ?? "", language: null };
  return { text: text.trim(), language };
}
