/**
 * NAME     card-answer: whether a press on a card is the user's answer
 * PURPOSE  nothing but the user may answer: no click meant for something else, no key typed into another app, no page
 * SCOPE    decideCardAnswer, isConsentId; the card surface asks before anything counts
 */
/** A tick box of a job card allows a kind of step, as a yes does. */
export const JOB_PERMIT_PREFIX = "job-permit-";

/** A card that popped up under the pointer can't be hit by the click that was on its way. */
export const MIN_DWELL_MS = 400;
/** What the user was typing into another app can't answer either. */
export const KEY_SETTLE_MS = 1_000;
/** A yes needs to have been seen. */
export const CONSENT_DWELL_MS = 1_500;

/** Answers that set something going. */
export const CONSENT_IDS: ReadonlySet<string> = new Set([
  "agent-ask-approve",
  "agent-approve",
  "agent-now",
  "video-start",
  "video-story-approve",
  "video-budget-yes",
  "video-proof-yes",
  "video-import-yes",
  "video-broll-accept",
  "nt-offer-start",
  "nt-consent-post",
  "acct-delete-confirm",
  "update-install",
]);

export function isConsentId(id: string): boolean {
  return CONSENT_IDS.has(id) || id.startsWith(JOB_PERMIT_PREFIX);
}

/** The card or running job, as much of it as counts here. Times are of one clock. */
export interface AnswerItem {
  nonce: string;
  decision: boolean;
  offer: boolean;
  /** Its answers and its tick boxes. */
  ids: readonly string[];
  /** When the page last laid it out differently; null before it was laid out at all. */
  ackAt: number | null;
  answered: boolean;
  /** When the pointer came onto it from outside. */
  enteredAt: number | null;
}

interface Press {
  item: AnswerItem | null;
  now: number;
}
export interface Tap extends Press {
  source: "tap";
  id: string;
  holderVisible: boolean;
}
interface FromPage extends Press {
  nonce: unknown;
  /** An app frame sent it. */
  trusted: boolean;
  /** The frame that the card is on sent it. */
  fromHolder: boolean;
}
export interface PageAnswer extends FromPage {
  source: "renderer";
  id: unknown;
  via: unknown;
  accessibilityOn: boolean;
  voiceOverOn: boolean;
  /** We gave this window the keyboard for this question, and it has it still. */
  holderFocused: boolean;
  focusedAt: number | null;
  /** False for a running job's Stop, which may be pressed where it stands. */
  requireFocus: boolean;
  /** Dictation is typing just now. */
  typing: boolean;
}
export interface Dismissal extends FromPage {
  source: "dismiss";
}

export type AnswerRefusal =
  | "no-card"
  | "answered"
  | "not-visible"
  | "not-on-card"
  | "not-painted"
  | "too-early"
  | "consent-too-early"
  | "not-entered"
  | "untrusted"
  | "not-holder"
  | "stale"
  | "no-accessibility"
  | "not-keyboard"
  | "keyboard"
  | "not-voiceover"
  | "typing"
  | "not-focused"
  | "focus-too-new"
  | "decision";
export type AnswerVerdict =
  | { ok: true; why: "tap" | "keyboard" | "assistive" | "dismiss" }
  | { ok: false; why: AnswerRefusal };

export function decideCardAnswer(press: Tap | PageAnswer | Dismissal): AnswerVerdict {
  const { item } = press;
  if (!item?.nonce) return refuse("no-card");
  if (item.answered) return refuse("answered");
  if (press.source === "tap") return decideTap(press, item);
  if (!press.trusted) return refuse("untrusted");
  if (!press.fromHolder) return refuse("not-holder");
  if (press.nonce !== item.nonce) return refuse("stale");
  if (press.source === "renderer") return decidePageAnswer(press, item);
  if (item.decision && !item.offer) return refuse("decision");
  return { ok: true, why: "dismiss" };
}

function decideTap({ id, holderVisible, now }: Tap, item: AnswerItem): AnswerVerdict {
  if (!holderVisible) return refuse("not-visible");
  if (!item.ids.includes(id)) return refuse("not-on-card");
  if (item.ackAt === null) return refuse("not-painted");
  if (now - item.ackAt < MIN_DWELL_MS) return refuse("too-early");
  if (isConsentId(id)) {
    if (now - item.ackAt < CONSENT_DWELL_MS) return refuse("consent-too-early");
    if (item.enteredAt === null || item.enteredAt > now) return refuse("not-entered");
  }
  return { ok: true, why: "tap" };
}

function decidePageAnswer(press: PageAnswer, item: AnswerItem): AnswerVerdict {
  const { id, via, now, requireFocus, focusedAt } = press;
  if (typeof id !== "string" || !item.ids.includes(id)) return refuse("not-on-card");
  if (item.ackAt === null) return refuse("not-painted");
  if (now - item.ackAt < MIN_DWELL_MS) return refuse("too-early");
  if (!press.accessibilityOn) return refuse("no-accessibility"); // the mouse is answered by a tap
  if (via !== "keyboard" && via !== "assistive") return refuse("not-keyboard");
  if (requireFocus && via === "keyboard") return refuse("keyboard");
  if (requireFocus && !press.voiceOverOn) return refuse("not-voiceover");
  if (press.typing) return refuse("typing");
  if (requireFocus && !press.holderFocused) return refuse("not-focused");
  if (requireFocus && (focusedAt === null || now - focusedAt < KEY_SETTLE_MS))
    return refuse("focus-too-new");
  return { ok: true, why: via };
}

function refuse(why: AnswerRefusal): AnswerVerdict {
  return { ok: false, why };
}
