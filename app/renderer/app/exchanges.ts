/**
 * NAME     exchanges: the questions and answers of the conversation
 * PURPOSE  the page shows, and the record keeps, one question with its whole answer, free of tags and drawing
 * SCOPE    startExchange, streamToken, finishExchange, strippedAnswer, forgetConversation; conversation
 */
import { stripForStream } from "#page/lib/moxel/script/beats/index.ts";

export interface Exchange {
  question: string;
  /** Null while it is being written. */
  answer: string | null;
}
/** What the record falls back on where an exchange is empty. */
export interface ExchangeShadow {
  feature: string;
  question: string;
  /** The answer as it came. */
  answer: string;
}

export const MAX_EXCHANGES = 1;
export const MAX_SHADOW_EXCHANGES = 8;

/** What stands for a question that nobody typed. */
export const FEATURE_LABEL: ReadonlyMap<string, string> = new Map([
  ["cue", "Worth adding"],
  ["brief", "An answer to give"],
  ["moxel", "Asked beside your work"],
]);
/** Their answers may draw on the screen. */
export const WALKTHROUGH_FEATURES: ReadonlySet<string> = new Set(["ask", "moxel"]);

interface Conversation {
  recentExchanges: readonly Exchange[];
  exchangeShadow: readonly ExchangeShadow[];
  currentExchange: Exchange | null;
  currentShadow: ExchangeShadow | null;
  /** The answer as far as it has come. */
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

export function forgetConversation(): void {
  Object.assign(conversation, NOTHING_SAID);
}

export function startExchange(feature: string, typed: string | null | undefined): void {
  const exchange = { question: typed || FEATURE_LABEL.get(feature) || feature, answer: null };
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
}

export function streamToken(text: string): void {
  conversation.streamBuffer += text;
}

/** What a person sees of an answer: while it is being written, nothing that may yet turn out to be a tag. */
export function strippedAnswer(text: string, finished = true): string {
  const mayDraw = WALKTHROUGH_FEATURES.has(conversation.streamingFeature);
  return (mayDraw ? stripForStream(text, { finished }) : text).trim();
}

/** `note`: it was stopped or failed, and keeps what there is. A second call changes nothing. */
export function finishExchange(note?: "stopped" | "failed"): void {
  const { currentExchange, streamBuffer } = conversation;
  if (!currentExchange) return;
  currentExchange.answer = strippedAnswer(streamBuffer) || (note ? "" : "(no response)");
  conversation.streamBuffer = "";
  conversation.currentExchange = null;
}
