/**
 * NAME     voice-conversation: holds the one live conversation, and ends it
 * PURPOSE  Only the page can stop its microphone, so every end that starts here is pushed to it, once.
 * SCOPE    createVoiceConversation, for the voice channels and the voice chord; voiceEnabled
 * NOTES    A session is live from before it connects, so that an account change finds it. Every
 *          late event first checks that its session is still the live one.
 */
import type { VoiceEndReason, VoiceStarted } from "#bridge/types/speech.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { isRefusal } from "#main/answer/refusal-payload.ts";
import { asksToStopListening } from "#main/shared/said-words/small-words.ts";
import type { ResidentFeed } from "#main/overlay/resident-feed.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt, errorCode, errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { TalkSupport } from "#main/speech/talk-support.ts";
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import type { ConversationSession } from "./session.ts";
import { CONVERSATION_WORDS as WORDS, voiceChordResultLine } from "./words.ts";

const log = createLog("conversation");

const WARNING_ICON = "exclamationmark.triangle";
const FROM = { src: "conversation" } as const;
/** A start that takes longer is shown. A microphone can take seconds to open, and its permission is asked for first. */
const SHOW_STARTING_MS = 400;

export interface VoiceConversation {
  /** Replaces a conversation that is still live, whose page has forgotten it. */
  start(): Promise<VoiceStarted>;
  live(): ConversationSession | null;
  /** `reason` goes to the page; null if the page itself asked. Returns whether one was live. */
  endVoiceSession(reason: VoiceEndReason | null): boolean;
  voiceChordPressed(): void;
  /** Ends the conversation for a click on the surface that shows it, and says so. Returns whether one was live. */
  surfaceClicked(): boolean;
  /** The page was loaded again, and its microphone no longer feeds the conversation: the page starts a new one. */
  pageRestored(): void;
  /** Reports how the start went that the chord asked the page for, and a microphone that was lost afterwards. */
  tellChordResult(result: unknown): void;
}

export interface ConversationDeps {
  clock: Pick<Clock, "after">;
  send: Send;
  isEnabled: () => boolean;
  hasMainWindow: () => boolean;
  platform: () => WordPlatform;
  /** Null without a credential to listen with. */
  createSession: () => ConversationSession | null;
  talkSupport: Pick<TalkSupport, "noteRefusal">;
  residentFeed: Pick<ResidentFeed, "heard" | "turn">;
  /** Stops the running tasks if the words ask for it. Returns whether it stopped any. */
  stopRuns: (words: string) => boolean;
  /** `once`: the notice is shown now or never. Others wait behind an open question, and may be shown again. */
  notice: (text: string, icon: string, how?: { once: boolean }) => void;
  /** Shows on the home surface that the microphone is open. */
  showMicrophone: (isOpen: boolean) => void;
  reportRefusal: (error: unknown) => void;
  /** Shows a refusal's card, or `fallback` for any other error. */
  tellSpokenFailure: (error: unknown, fallback: string) => void;
}

export function voiceEnabled(facts: {
  settings: { voice?: { enabled?: unknown } };
  packaged: boolean;
  env: Readonly<Record<string, string | undefined>>;
}): boolean {
  const { settings, packaged, env } = facts;
  return settings.voice?.enabled === true || (!packaged && env["QRX_VOICE_ENABLED"] === "1");
}

export function createVoiceConversation(deps: ConversationDeps): VoiceConversation {
  const { send, residentFeed } = deps;
  const notice: typeof deps.notice = (...line) => attempt(() => deps.notice(...line));
  let live: ConversationSession | null = null;
  /** The user has ended the conversation, and the user was told. */
  let isEndTold = false;
  let cancelStarting = () => {};

  return {
    start,
    endVoiceSession,
    voiceChordPressed,
    surfaceClicked: () => endForUser("clicked"),
    pageRestored,
    tellChordResult,
    live: () => live,
  };

  async function start(): Promise<VoiceStarted> {
    if (!deps.isEnabled()) return { ok: false, reason: "voice-disabled" };
    endVoiceSession(null);
    const session = deps.createSession();
    if (!session) return { ok: false, reason: "no-credential" };
    live = session;
    follow(session);

    // A socket that fails to connect both emits and rejects. The answer below reports it, once.
    const earlyErrors: unknown[] = [];
    let onError = (error: unknown): void => void earlyErrors.push(error);
    session.on("error", (error) => live === session && onError(error));
    try {
      const { sessionId } = await session.connect();
      if (earlyErrors.length > 0) throw earlyErrors[0];
      onError = fail;
      return live === session ? { ok: true, sessionId } : { ok: false, reason: "ended" };
    } catch (error) {
      if (live !== session) return { ok: false, reason: "ended" };
      endVoiceSession(null);
      return refuse(error);
    }
  }

  function refuse(error: unknown): VoiceStarted {
    if (isRefusal(error)) {
      attempt(() => deps.reportRefusal(error));
      return { ok: false, reason: "gateway-refused" };
    }
    log.warn("did not connect:", error);
    const isSignedOut = errorCode(error) === "auth_required";
    return { ok: false, reason: isSignedOut ? "no-credential" : "connect-failed" };
  }

  function follow(session: ConversationSession): void {
    session.on("microphone", () => deps.showMicrophone(true));
    session.on("close", () => {
      if (live !== session) return;
      endVoiceSession(session.fellSilent ? "silence" : "closed");
      // Nothing on the desktop shows that it is over. Without any audio the page may still be opening the microphone.
      if (!session.fellSilent || session.sttSeconds === 0) return;
      notice(session.hasSound ? WORDS.ended : WORDS.endedWithoutSound, "mic.slash");
    });
    session.on("turn:failed", ({ error }) => deps.tellSpokenFailure(error, WORDS.unheard));
    session.on("reply:start", ({ userText }) => {
      residentFeed.heard(FROM.src, userText);
      if (asksToStopListening(userText)) return void endForUser("asked");
      // The run reports its own end. The model, which knows of no run, could only claim to have stopped it.
      if (attempt(() => deps.stopRuns(userText))) session.cancelResponse();
    });
    session.on("reply:text", () => void residentFeed.turn("composing", FROM));
    session.on("reply:error", (error) => {
      residentFeed.turn("error", FROM);
      deps.tellSpokenFailure(error, WORDS.unanswered);
    });
    session.on("reply:done", () => void residentFeed.turn("done", FROM));
  }

  function fail(error: unknown): void {
    // An old gateway's refusal is about sessions, which the user can do nothing about.
    if (deps.talkSupport.noteRefusal(error)) notice(WORDS.failed, WARNING_ICON);
    else if (isRefusal(error) || (isRecord(error) && error["status"] === 402))
      attempt(() => deps.reportRefusal(error));
    else notice(withDetail(WORDS.failed, errorMessage(error)), WARNING_ICON);
    endVoiceSession("server-error");
  }

  function endVoiceSession(reason: VoiceEndReason | null): boolean {
    const session = live;
    if (!session) return false;
    live = null;
    cancelStarting();
    attempt(() => session.close());
    attempt(() => deps.showMicrophone(false));
    if (reason) attempt(() => send("voice:ended", { reason }));
    return true;
  }

  function endForUser(how: "chord" | "clicked" | "asked"): boolean {
    isEndTold = endVoiceSession(how);
    if (isEndTold) notice(WORDS.ended, "mic.slash");
    return isEndTold;
  }

  function voiceChordPressed(): void {
    // Before the switch is read, so that a conversation can be ended after Voice was turned off.
    if (endForUser("chord")) return;
    if (!deps.isEnabled()) return notice(WORDS.off, "mic.slash");
    if (!deps.hasMainWindow()) return notice(WORDS.noWindow, "mic");
    // The page starts it: a socket opened from here would be billed with no microphone feeding it.
    send("voice:chord-start", {});
    cancelStarting();
    const showStarting = () => notice(WORDS.starting, "mic", { once: true });
    cancelStarting = deps.clock.after(SHOW_STARTING_MS, showStarting);
  }

  function pageRestored(): void {
    if (live) send("voice:chord-start", {});
  }

  function tellChordResult(result: unknown): void {
    cancelStarting();
    if (isEndTold && isRecord(result) && result["reason"] === "ended") return;
    const line = voiceChordResultLine(result, deps.platform());
    const { ok, captureOk } = isRecord(result) ? result : {};
    // The page also reports a microphone that was unplugged later.
    if (captureOk === false) attempt(() => deps.showMicrophone(false));
    const isListening = ok === true && captureOk !== false;
    // A card that waits could say "I’m listening" after the conversation has ended.
    if (line) notice(line, isListening ? "mic" : WARNING_ICON, { once: isListening });
  }
}

function withDetail(sentence: string, detail: string): string {
  return detail ? `${sentence} (${detail})` : sentence;
}
