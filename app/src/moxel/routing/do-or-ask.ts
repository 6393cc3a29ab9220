/**
 * NAME     do-or-ask: asks a small model whether unplaced words request an action
 * PURPOSE  People phrase requests in ways that the word rules do not know. Only a clear DO changes the turn.
 * SCOPE    doOrAskEligible, decideDoOrAsk and doOrAskIntent, in that order, for spoken and typed turns
 */
import type { ProviderHandle } from "#main/providers/index.ts";
import type { GatewayPrompt } from "#main/providers/types.ts";
import { deferred } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import {
  classifyTalkIntent,
  isCapabilityQuestion,
  isConsequentialTask,
  isHowTo,
  normalize,
  smallTalkKind,
  type TalkIntentVerdict,
  taskWordsFor,
} from "./talk-intent/index.ts";
import { endsWithQuestionMark } from "./talk-intent/normalize.ts";
import { actTogether } from "./talk-intent/requests/acts.ts";
import {
  bareAsk,
  DO_WANT_RE,
  pastLeads,
  QUESTION_RE,
  REQUEST_ASK_RE,
} from "#main/shared/said-words/openers.ts";
import { holds, opens, wordCount, wordSet } from "#main/shared/patterns.ts";

export const DO_OR_ASK_TIMEOUT_MS = 1500;
export const DO_OR_ASK_QUIET_MS = 60;
const DO_OR_ASK_MAX_TOKENS = 16;
const WORDS_MAX_LENGTH = 500;
const SHAPED_MAX_WORDS = 40;
const FEELING_MAX_WORDS = 4;

const ACK_WORDS = wordSet(`ok okay k right alright sure yes yeah yep yup no nope nah thanks thank
  you cheers great good fine cool nice perfect awesome got it that i see understood makes sense oh ah
  hmm wow really so much very well haan ji theek hai accha achha`);
const FEELING_RE = holds`tired|sleepy|exhausted|bored|hungry|sad|happy|angry|stressed|confused|lost|stuck
  |excited|nervous|worried|sick|cold|frustrated|annoyed|busy`;
const STOP_WORDS_RE = holds`stop|wait|hold on|hang on|never ?mind|forget it|enough|shut up|be quiet|ruko|bas`;
const ASK_FORM_RE = opens`(?:tell|show|teach|remind) (?:me|us) (?:how|what|why|where|when|who|which|if|whether|about)
  |explain|describe|define|know|understand|learn|ask|believe|imagine|guess|hear me|see (?:this|that|me|my)`;

export interface DoOrAskOutcome {
  readonly verdict: "do" | "ask";
  readonly why: "answer" | "unparsed" | "timeout" | "error" | "aborted";
  readonly ms: number;
}

export function doOrAskEligible(
  intent: TalkIntentVerdict | null | undefined,
  turn: { transcript: string; walkResume?: boolean | undefined; app?: string | null | undefined },
): boolean {
  const { transcript: words, walkResume, app } = turn;
  if (!intent || intent.intent === "task" || walkResume || !words.trim()) return false;
  const { reason } = intent;
  const isCandidate =
    reason === "fallback" || // also a plain Hindi order
    reason === "foreign" ||
    (reason === "question" && askedByMarkOnly(words, app)) ||
    (reason === "short-remark" && shapedLikeRequest(reason, words));
  const act = actTogether(normalize(words).text);
  return isCandidate && !isHowTo(act ?? words, { app });
}

/** "Open Chrome, would you?" */
const TAG_RE = /,? (?:would|will|could|can|won['’]t) you$/i;

/** Speech engines add a question mark to a rising voice. True if that mark alone, or with such a tag, prevents a task. */
export function askedByMarkOnly(words: string, app?: string | null): boolean {
  const { text } = normalize(words);
  if (!endsWithQuestionMark(words) || !text || QUESTION_RE.test(text)) return false;
  let end = words.length;
  while (/[?\s]/.test(words.charAt(end - 1))) end -= 1;
  const order = words.slice(0, end).replace(TAG_RE, "");
  return classifyTalkIntent(order, { app }).intent === "task";
}

export function shapedLikeRequest(reason: string, words: string): boolean {
  if (reason === "foreign" && endsWithQuestionMark(words)) return false;
  const { text } = normalize(words);
  const count = wordCount(text);
  if (!count || count > SHAPED_MAX_WORDS) return false;
  if (text.split(" ").every((word) => ACK_WORDS.has(word.replace(/'s$/, "")))) return false;
  if (smallTalkKind(words) || isCapabilityQuestion(words)) return false;
  if (count <= FEELING_MAX_WORDS && FEELING_RE.test(text)) return false;
  if (reason === "short-remark") return !STOP_WORDS_RE.test(text);
  const hasLead = REQUEST_ASK_RE.test(text) || DO_WANT_RE.test(pastLeads(text));
  return hasLead ? !ASK_FORM_RE.test(bareAsk(text)) : !QUESTION_RE.test(text);
}

export interface DoOrAskOptions {
  provider: Pick<ProviderHandle, "stream"> | null | undefined;
  signal?: AbortSignal | undefined;
  turnId?: string | null | undefined;
  /** The last exchange, if the words may be about it. */
  history?: GatewayPrompt["history"];
  timeoutMs?: number;
  clock?: Pick<Clock, "after" | "monotonic">;
}

/** Never rejects, and never resolves later than its timeout. */
export async function decideDoOrAsk(
  said: string,
  options: DoOrAskOptions,
): Promise<DoOrAskOutcome> {
  const { provider, signal, turnId = null, history, clock = systemClock } = options;
  const { timeoutMs = DO_OR_ASK_TIMEOUT_MS } = options;
  const startedAt = clock.monotonic();
  const outcome = (why: DoOrAskOutcome["why"], verdict: "do" | "ask" = "ask"): DoOrAskOutcome => ({
    verdict,
    why,
    ms: Math.round(clock.monotonic() - startedAt),
  });
  const words = cutText(said.trim(), WORDS_MAX_LENGTH);
  if (!words || !provider) return outcome("error");
  if (signal?.aborted) return outcome("aborted");

  const call = new AbortController();
  const ended = deferred<DoOrAskOutcome["why"]>();
  const onAbort = (): void => ended.resolve("aborted");
  signal?.addEventListener("abort", onAbort);
  const cancelBound = clock.after(timeoutMs, () => ended.resolve("timeout"));
  let cancelQuiet = (): void => {};
  let reply = "";
  const ask = async (): Promise<unknown> =>
    provider.stream({
      prompt: { id: "talk.do-or-ask", input: { words }, ...(history && { history }) },
      maxTokens: DO_OR_ASK_MAX_TOKENS,
      feature: "intent",
      webSearch: false,
      turnId,
      signal: call.signal,
      onToken(piece) {
        if (call.signal.aborted) return;
        reply += piece;
        cancelQuiet();
        // "Do" may be the start of "Do you mean…", so a verdict counts only once the reply pauses.
        const isRead = parseDoOrAsk(reply) !== null;
        if (isRead) cancelQuiet = clock.after(DO_OR_ASK_QUIET_MS, () => ended.resolve("answer"));
      },
    });
  ask().then(
    () => ended.resolve("answer"),
    () => ended.resolve("error"),
  );

  const why = await ended.promise;
  cancelBound();
  cancelQuiet();
  signal?.removeEventListener("abort", onAbort);
  call.abort();
  if (signal?.aborted && why !== "timeout") return outcome("aborted");
  if (why !== "answer") return outcome(why);
  const verdict = parseDoOrAsk(reply, { lastLine: true });
  return verdict ? outcome("answer", verdict) : outcome("unparsed");
}

/** Reads a reply that is only the word DO or ASK, in any case and with any punctuation around it. */
export function parseDoOrAsk(text: string, { lastLine = false } = {}): "do" | "ask" | null {
  const reply = lastLine ? (text.trim().split("\n").at(-1) ?? "") : text;
  const word = /^[\s*_`"'.]*(do|ask)[\s*_`"'.!]*$/i.exec(reply)?.[1]?.toLowerCase();
  return word === "do" || word === "ask" ? word : null;
}

export function doOrAskIntent(
  intent: TalkIntentVerdict,
  verdict: DoOrAskOutcome["verdict"],
  words: string,
): TalkIntentVerdict {
  if (verdict !== "do" || !words.trim()) return intent;
  const task = taskWordsFor(words);
  return {
    ...intent,
    intent: "task",
    confidence: 0.8,
    reason: "do-or-ask",
    regexIntent: intent.intent,
    consequential: isConsequentialTask(task ?? words),
    ...(task && { task }),
  };
}

/** The log line of one check. It holds none of the user's words. */
export function doOrAskRecord({ verdict, why, ms }: DoOrAskOutcome): string {
  return `[do-or-ask] verdict=${verdict} why=${why} ms=${ms}`;
}
