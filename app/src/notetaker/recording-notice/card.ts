/**
 * NAME     card: the card that asks the user to tell the others that notes are being taken
 * PURPOSE  Everyone on a call may have to agree. One tap copies a notice for the meeting's chat.
 * SCOPE    consentCard, consentAnswer, noticeText, STILL_TEXT and the card's ids; pure
 */
import type { CardContent } from "#main/notch/notch-helper/card-rules.ts";
import { CONSENT_PREFIX } from "#page/lib/moxel/say-card/limits.ts";
import { NOTICE_PAGE } from "#page/lib/words/contacts.ts";

export const CONSENT_OWNER = "nt-consent";
export const CONSENT_IDS = {
  stop: `${CONSENT_PREFIX}stop`,
  known: `${CONSENT_PREFIX}known`,
  post: `${CONSENT_PREFIX}post`,
} as const;
/** The recording runs on when the card's time is up. */
export const CONSENT_TIMEOUT_MS = 60_000;

export interface ConsentCard extends CardContent {
  text: string;
  actions: readonly { id: string; label: string }[];
  timeoutMs: number;
}

export type ConsentAct = { act: "stop" | "close" | "none" } | { act: "copy"; text: string };

const STOP = { id: CONSENT_IDS.stop, label: "Stop" };
const KNOWN = { id: CONSENT_IDS.known, label: "They know" };
const NOT_NOW = { id: CONSENT_IDS.known, label: "Not now" };
const POST = { id: CONSENT_IDS.post, label: "Post notice" };

/** Returns null if there is nothing to ask. */
export function consentCard({
  fresh,
  reminder,
  chatNotice,
}: {
  /** The recording opened a new discussion. */
  fresh: boolean;
  reminder: boolean;
  chatNotice: boolean;
}): ConsentCard | null {
  if (!fresh || (!reminder && !chatNotice)) return null;
  const card = { icon: "ask", kind: "ask", timeoutMs: CONSENT_TIMEOUT_MS } as const;
  if (!reminder) {
    const text = "Post a notice in the meeting chat?\nSo everyone knows you’re taking notes";
    return { ...card, text, actions: [NOT_NOW, POST] };
  }
  const detail = chatNotice ? "Post a notice in the meeting chat" : "Everyone here needs to agree";
  const text = `Let everyone know you’re taking notes\n${detail}`;
  return { ...card, text, actions: chatNotice ? [STOP, KNOWN, POST] : [STOP, KNOWN] };
}

export function consentAnswer(id: string, { capturing }: { capturing: boolean }): ConsentAct {
  if (id === CONSENT_IDS.post) return { act: "copy", text: noticeText() };
  if (id === CONSENT_IDS.stop && capturing) return { act: "stop" };
  return { act: id === CONSENT_IDS.known ? "close" : "none" };
}

/** For the meeting's chat. */
export function noticeText(): string {
  const page = NOTICE_PAGE.replace("https://", "");
  return `I’m taking notes on this call with Ottervale. No audio is kept. Tell me if you’d rather I didn’t. ${page}`;
}

export const STILL_TEXT = "Still taking notes.";
