/**
 * NAME     voice-style: learns the user's editing style when they say "learn my style"
 * PURPOSE  The file panel waits for the user, and the turn does not.
 */
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { styleAsk } from "./gates/style-ask.ts";

const MAX_WHY = 160;
const SAVED = "I've learned your style";
const USE_IT = "Say “edit this video in my style” and I'll use it.";

export const LINES = {
  pick: "Choose up to five of your past projects or finished videos, and I'll learn your style from them.",
  busy: "I'm still learning your style.",
  saved: `${SAVED}. ${USE_IT}`,
  savedSkipped: (skipped: number) =>
    `${SAVED}, but I couldn't read ${skipped === 1 ? "one" : skipped} of those files. ${USE_IT}`,
  cancelled: "Okay, I won't learn anything.",
  signedOut: "Sign in to Ottervale to learn your style.",
  failed: (why: string) =>
    why ? `I couldn't learn your style: ${why}` : "I couldn't learn your style from those files.",
} as const;

export interface VoiceStyleDeps {
  learnStyle: (request: { via: "voice" }) => Promise<unknown>;
  /** With `later`, the line comes after the turn was answered. */
  say: (line: string, options: { later: boolean }) => unknown;
  /** What is said while video editing is off. */
  parkedLine: (words: string) => string | null;
}

export interface StyleOutcome {
  kind: "saved" | "cancelled" | "signed-out" | "busy" | "failed";
  line: string;
  /** How many files were unreadable. */
  skipped?: number;
}

export interface VoiceStyle {
  /** Returns true if the whole turn asked for it. */
  ask: (transcript: string) => boolean;
  pending: () => Promise<void> | null;
}

export function createVoiceStyle({ learnStyle, say, parkedLine }: VoiceStyleDeps): VoiceStyle {
  let pending: Promise<void> | null = null;
  const speak = (line: string, later = false) => void attempt(() => say(line, { later }));

  async function learn(): Promise<void> {
    speak(LINES.pick);
    const answer = await learnStyle({ via: "voice" }).catch((error: unknown) => ({
      ok: false,
      error: errorMessage(error),
    }));
    speak(styleOutcome(answer).line, true);
    pending = null;
  }

  return {
    ask(transcript) {
      if (!styleAsk(transcript)) return false;
      const parked = attempt(() => parkedLine(transcript));
      if (parked) speak(parked);
      else if (pending) speak(LINES.busy);
      else pending = learn();
      return true;
    },
    pending: () => pending,
  };
}

export function styleOutcome(answer: unknown): StyleOutcome {
  const { ok, style, code, error, errors } = isRecord(answer) ? answer : {};
  const unread: unknown[] = Array.isArray(errors) ? errors : [];
  if (ok === true && isRecord(style)) {
    const skipped = unread.length;
    return { kind: "saved", skipped, line: skipped ? LINES.savedSkipped(skipped) : LINES.saved };
  }
  const reason = toText(error);
  if (code === "busy") return { kind: "busy", line: LINES.busy };
  if (reason === "cancelled") return { kind: "cancelled", line: LINES.cancelled };
  if (/^sign in\b/i.test(reason)) return { kind: "signed-out", line: LINES.signedOut };
  const why = unread.length > 0 ? toText(unread[0]) : reason === "unavailable" ? "" : reason;
  return { kind: "failed", line: LINES.failed(sentence(why)) };
}

function sentence(text: string): string {
  // eslint-disable-next-line no-control-regex
  const plain = text.replace(/[\u0000-\u001f\u007f]+/g, " ").replace(/\s+/g, " ");
  const why = plain.trim().slice(0, MAX_WHY).trim();
  return !why || /[.!?]$/.test(why) ? why : `${why}.`;
}
