/**
 * NAME     exchanges: the questions and answers of the conversation
 * PURPOSE  Shows and records each question with its complete answer, without tags or drawing
 *          script.
 * SCOPE    startExchange, isReplaced, streamToken, finishExchange, strippedAnswer, saidAnswer, latestAnswer,
 *          forgetConversation; conversation
 */
import { extractBeats, spokenReply, stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import { noteChange } from "./notes/saved/autosave.ts";

export interface Exchange {
  question: string;
  /** Null while the answer is streaming. */
  answer: string | null;
}
/** Fallback values for the record when an exchange is empty. */
export interface ExchangeShadow {
  feature: string;
  question: string;
  /** The raw answer. */
  answer: string;
}

export const MAX_EXCHANGES = 1;
export const MAX_SHADOW_EXCHANGES = 8;

/** The label shown in place of a question that was not typed. */
export const FEATURE_LABEL: ReadonlyMap<string, string> = new Map([
  ["cue", "Worth adding"],
  ["brief", "An answer to give"],
  ["moxel", "Asked beside your work"],
]);
/** Features whose answers may draw on the screen. */
export const WALKTHROUGH_FEATURES: ReadonlySet<string> = new Set(["ask", "moxel"]);

interface Conversation {
  recentExchanges: readonly Exchange[];
  exchangeShadow: readonly ExchangeShadow[];
  currentExchange: Exchange | null;
  currentShadow: ExchangeShadow | null;
  /** The answer received so far. */
  streamBuffer: string;
  streamingFeature: string;
}
const NOTHING_SAID: Readonly<Conversation> = {
  recentExchanges: [],
  exchangeShadow: [],
  currentExchange: null,
  currentShadow: null,
  streamBuffer: "",
  streamingFeature: "",
};

export const conversation: Conversation = { ...NOTHING_SAID };
let latest: Exchange | null = null;

/** `keepsAnswer`: an answer that is still being written goes on, but is not recorded. */
export function forgetConversation({ keepsAnswer = false } = {}): void {
  const { currentExchange, streamBuffer, streamingFeature } = conversation;
  const answering = { currentExchange, streamBuffer, streamingFeature };
  Object.assign(conversation, NOTHING_SAID, keepsAnswer && currentExchange && answering);
}

export const latestAnswer = (): string => latest?.answer ?? "";

export function startExchange(feature: string, typed: string | null | undefined): Exchange {
  const exchange: Exchange = {
    question: typed || FEATURE_LABEL.get(feature) || feature,
    answer: null,
  };
  const shadow = { feature, question: typed ?? "", answer: "" };
  const { recentExchanges, exchangeShadow } = conversation;
  Object.assign(conversation, {
    recentExchanges: [...recentExchanges, exchange].slice(-MAX_EXCHANGES),
    exchangeShadow: [...exchangeShadow, shadow].slice(-MAX_SHADOW_EXCHANGES),
    currentExchange: exchange,
    currentShadow: shadow,
    streamBuffer: "",
    streamingFeature: feature,
  });
  noteChange();
  return (latest = exchange);
}

/**
 * True once a newer question has been asked. A typed and a spoken question can be answered at the same time, and the
 * older answer must not end up under the newer question.
 */
export function isReplaced(exchange: Exchange | null): boolean {
  return exchange !== null && exchange !== latest;
}

export function streamToken(text: string): void {
  conversation.streamBuffer += text;
  noteChange();
}

/** The visible text of an answer. While streaming, it also hides anything that may become a tag. */
export function strippedAnswer(text: string, finished = true): string {
  const mayDraw = WALKTHROUGH_FEATURES.has(conversation.streamingFeature);
  return (mayDraw ? stripForStream(text, { finished }) : text).trim();
}

/** The words of an answer in the order in which they are said. */
export function saidAnswer(text: string): string {
  return spokenReply({ beats: extractBeats(text).beats, prose: strippedAnswer(text) });
}

/**
 * `note`: the answer was stopped or failed, and keeps its partial text. A second call does nothing.
 */
export function finishExchange(note?: "stopped" | "failed"): void {
  const { currentExchange, streamBuffer } = conversation;
  if (!currentExchange) return;
  currentExchange.answer = strippedAnswer(streamBuffer) || (note ? "" : "(no response)");
  conversation.streamBuffer = "";
  conversation.currentExchange = null;
  noteChange();
}
