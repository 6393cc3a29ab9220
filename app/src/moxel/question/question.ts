/**
 * NAME     question: the record of one question to Moxel, however it is asked
 * PURPOSE  Held keys, typed words and hands-free speech are answered from the same facts.
 * SCOPE    Types only. `core.questions` makes the records and knows the current one.
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import type { KnownSecret } from "#main/agents/gates/secret-text/index.ts";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { AxScene, AxSelection } from "#main/screen/ax/reader/types.ts";
import type { Display, Point } from "#main/shell/contract.ts";

export type AskedBy = "keys" | "typing" | "hands-free";

export interface Question {
  /** All model calls and spoken lines of the question are metered on it. */
  readonly id: string;
  readonly by: AskedBy;
  /** Aborts when the user stops the answer, and when a newer question replaces this one. */
  readonly signal: AbortSignal;
  /** Empty until they are known. */
  words: string;
  /** The language that the words were heard in, such as "de". Null if it is not known. */
  language: string | null;
  /** The language that the answer is to be in. Null if the model chooses it. */
  replyLanguage: ReplyLanguage | null;
  /** Moxel's own lines, and an answer that names no language, are said in it. */
  lineLanguage: string;
  /** What the user was working on when the keys went down, the box opened or the user began to speak. */
  work: Work | null;
  /** The picture of the screen, taken when the keys went down or the question was sent. Null for one that gets none. */
  picture: Promise<ScreenPicture | null> | null;
  /** What the answer's marks are placed by, as soon as the picture has been taken and measured. */
  readonly drawnOn: DrawnOn;
  /** The kind of mark that typed words ask for, such as "ring". */
  mark: string | null;
  /** What the gateway is told about the user. Null until the question is sent. */
  user: UserFacts | null;
  /** The selected text and what was read of a folder, as far as they go along with the question. */
  given: UnknownRecord | null;
  /** The secret values that were on the screen, each with its kind. Never log them. */
  readonly secrets: Map<string, SecretKind>;
}

export type SecretKind = KnownSecret["kind"];

export interface ReplyLanguage {
  language: string;
  /** Whether the user has set it, or has just spoken it. */
  source: "pin" | "spoken";
}

/** A picture of one display, as it is sent to the model. */
export interface ScreenPicture {
  /** A data URL. */
  image: string;
  imageWidth: number;
  imageHeight: number;
  /** Native pixels per image pixel. */
  resizeScale: number;
  display: Display;
}

export interface DrawnOn {
  picture: ScreenPicture | null;
  /** Whether the page is light. Null until it has been measured. */
  light: boolean | null;
  page: PageMap | null;
  /** The `[FREE_SPACE]` block for the model, or empty. */
  space: string;
  /** The controls of the app, for a spoken question. */
  ledger: SceneLedger | null;
}

/** Nothing here is of Ottervale's own windows. The promises never reject. */
export interface Work {
  /** The app's identifier. Null if it is not known. */
  readonly app: string | null;
  readonly pid: number | null;
  /** The pointer's display for a spoken question, that of the app's window for a typed one. */
  display: Display;
  readonly cursor: Point;
  /** Null if the app could not be read. */
  readonly scene: Promise<AxScene | null>;
  readonly selection: Promise<AxSelection | null>;
}

/** As they stand in the `input` of the gateway's prompts. */
export interface UserFacts {
  readonly account: UnknownRecord;
  readonly skills: UnknownRecord;
}

/** A question with its answer, as far as that has been written. */
export interface Exchange extends Pick<Question, "id" | "by" | "words" | "secrets"> {
  /** When the answer began, in ms since 1970. */
  readonly at: number;
  /** The line with which Moxel announced a lesson or a guide, before its drawing was written. Empty if there was none. */
  overview: string;
  /** The answer as the model wrote it, with its tags and its drawing script. */
  written: string;
  /** How the question was handled: "teach", "point", "guide", "task" … Null if nothing is known. */
  lane: string | null;
  /** What Moxel has done in an app, with every text that was typed, and how it ended. Null if nothing. */
  done: string | null;
}
