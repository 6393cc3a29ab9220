/**
 * NAME     neighbours: what routing needs of the features that may be absent
 * PURPOSE  Each of them is present or absent as a whole. Without it, routing tells the user so.
 * SCOPE    Types only. A feature contributes its interface to `routing.parts`.
 */
import type { ConsentPrompt } from "#main/agents/cua/consent/consent-prompts.ts";
import type { FolderCandidate } from "../gates/turn-sources/index.ts";
import type { RoutedTurn } from "./turn/routed-turn.ts";

/** Read each member at every use: a feature may start after routing. */
export interface Neighbours {
  video: VideoRequests;
  agentCards?: AgentCards;
  notetaker?: Notetaker;
  folders?: FolderSources;
}

// ---- video editing ----

/** What routing asks about video edits, apart from offering each turn to the feature's step. */
export interface VideoRequests {
  /** Whether words that were said or typed over `app` ask for an edit. */
  asks(words: string, app: string): boolean;
  /** An edit is being made, or waits for the user. */
  isLive(): boolean;
  /** The user had heard a question about an edit when the hold began. */
  isAsking(heldSince: number): boolean;
  /** A task that was asked for over `app` may have meant an edit, so it asks first. */
  mayBeMeant(task: string, app: string): boolean;
  /** Takes words that a model found to be a task, if one of their readings asks for an edit. Returns the turn's route. */
  takeTask(readings: readonly string[], turn: RoutedTurn): string | null;
  /** Takes typed words that stop the edit in hand, ask after it or change its plan. They start nothing. */
  typedCommand(words: string, app: string): Promise<TypedReply | null>;
  /** Takes typed words that ask for an edit, change one or open it. */
  typedRequest(words: string, over: TypedOver): Promise<TypedReply | null>;
  /** As `typedRequest`, for words that are known to ask for something to be done. */
  typedTask(words: string, over: TypedOver): TypedReply | null;
}

export interface TypedOver {
  app: string;
  /** The user has left `app` since. */
  isLeft?: boolean;
  turnId: string;
}

/** `card`: the line is also shown on a card. */
export interface TypedReply {
  line: string;
  card: boolean;
}

// ---- the computer-use agent ----

export type ConsentAnswer = "approve" | "deny";

export interface AgentCards {
  /** `armedAt`: when the prompt began to accept a spoken answer, in ms since 1970. */
  pending(): (ConsentPrompt & { armedAt: number }) | null;
  matchConsentPhrase(words: string): ConsentAnswer | null;
  matchCardAnswer(words: string, card: ConsentPrompt): ConsentAnswer | "amend" | null;
  spokenAnswerCounts(times: {
    armedAt: number;
    heldSince: number;
    endedAt: number;
    answer: ConsentAnswer;
  }): boolean;
  /** Answers the prompt as a tap on its button would. */
  answer(prompt: ConsentPrompt, answer: ConsentAnswer): void;
  /** Returns false if no question asks for words. */
  answerInWords(words: string): boolean;
}

// ---- the Notetaker ----

export interface Notetaker {
  isRecording(): boolean;
  /** Starts or stops at once, and says what it did, or shows it if it would not be heard or the order was typed. */
  notesByVoice(command: "start" | "stop", how?: { isTyped?: boolean }): unknown;
  /** Returns true if the words answered the offer to take notes, or the recording's consent card. */
  noticeAnswerBySpeech(
    words: string,
    hold: { heldSince: number; endedAt: number | null; isTyped: boolean },
  ): boolean;

  /** App ids are in lower case. */
  isCallApp(app: string): boolean;
  isBrowser(app: string): boolean;
  /** Empty for anything but a web address. */
  hostOf(address: string): string;
  isMeetingHost(host: string): boolean;
}

// ---- folder sources ----

export type OsPlaces = Partial<Record<"desktop" | "documents" | "downloads", string>>;

/** Only the folder sources read more of it than these counts. */
export interface LoadedFolder {
  locked?: number;
  notLocal?: number;
}

export type FolderRead =
  | { ok: true; source: LoadedFolder }
  | { ok: false; reason: string; notLocal?: number; folder?: boolean };

/** The feature knows the knowledge folder and its own cache folder. */
export interface FolderSources {
  /** The folders that answer the name best; several when they answer it equally well. */
  findFolders(name: string, options: { places: OsPlaces }): Promise<readonly FolderCandidate[]>;
  loadFolderSource(
    path: string,
    options: {
      signal: AbortSignal;
      places: OsPlaces;
      pointed: boolean;
      onProgress: (progress: { done: number; total: number }) => void;
    },
  ): Promise<FolderRead>;
  excerptsFor(source: LoadedFolder, question: string, options: { whole: boolean }): object;
}
