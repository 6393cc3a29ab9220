/**
 * NAME     lines: what Moxel says about an edit that was asked for by voice
 * NOTES    Each line offers only what can be done now. All money comes in agent messages, and is said in credits.
 */
import { creditsFor } from "#page/lib/common/credits.ts";
import { listenCredits } from "#main/services/gateway/vocabulary.ts";
import { isNumber, toText } from "#main/shared/values.ts";
import { numberWord } from "../video-options/index.ts";
import { QUESTION_LINES } from "./question-lines.ts";

const MAX_NAME = 60;
const MAX_REASON = 120;

const START = "Say “start the edit” to start it.";
const inFolder = (folder: string): string => (folder ? ` in the ${folder} folder` : "");
const goes = (place: string): string => (place ? ` It'll go in ${place}.` : "");
const after = (line: string, why: string, short: string): string =>
  why ? `${line}: ${why}` : short;

export const LINES = {
  signedOut: "Sign in to Ottervale to edit a video.",
  busy: "I'm still setting up the last edit.",
  pickNamed: (clip: string) => `I'll edit “${clip}”. Choose its recording.`,
  pick: "Choose the recording to edit.",
  cancelled: "Okay, I won't edit anything.",
  unreadable: (why: string) =>
    after("I couldn't read that recording", why, "I couldn't read that recording."),
  noFolder: "I couldn't find a folder I can save the edit in.",
  outOfCredits: (name: string) => `The edit of ${name} stopped: this month's credits are used up.`,
  outOfAllowance: (name: string) =>
    `The edit of ${name} stopped: this month's limit for agent work is reached.`,
  planFailed: (why: string) => `I couldn't plan that edit: ${why}`,
  cant(asks: readonly string[]) {
    if (asks.length === 0) return "";
    const last = asks.at(-1) ?? "";
    const others = asks.slice(0, -1).join(", ");
    return `I can't do ${others ? `${others} or ${last}` : last} yet. `;
  },
  price: (what: string, time: string, price: string, place: string) =>
    `${what}: ${time} and ${price}.${goes(place)} Shall I start?`,
  priceNotice: (what: string, time: string, price: string, place: string) =>
    `${what}: ${time} and ${price}.${goes(place)} ${START}`,
  started: "Starting the edit. I'll tell you when it's ready. Say “stop the edit” to stop it.",
  notStarted: (why: string) => `I couldn't start it: ${why}`,
  declined: "Okay, I won't start it.",
  noPrice: "There's no priced edit waiting to start.",
  budgetAsk: (name: string, more: number, total: number) =>
    `${needs(name, more, total)} Shall I go on?`,
  budgetNotice: (name: string, more: number, total: number) =>
    `${needs(name, more, total)} Say “go on with the edit” to go on, or “stop the edit” to stop it.`,
  budgetUnknown: (name: string) =>
    `The edit of ${name} has used the credits you approved and can't say how many more it needs. ` +
    "Say “stop the edit” to stop it now.",
  goingOn: (name: string, total: number) =>
    `Going on with the edit of ${name}: up to ${creditWords(creditsFor(total))} in all.`,
  noBudget: "The edit isn't waiting for more credits.",
  closed: "That question has closed.",
  stoppedHere: "Okay, I'll stop it there.",
  done: (folder: string, editor: string) =>
    `Your edit is ready${inFolder(folder)}. Shall I open it in ${editor}?`,
  doneNotice: (folder: string, editor: string) =>
    `Your edit is ready${inFolder(folder)}. Say “open the edit” to open it in ${editor}.`,
  ready: (folder: string, editor: string, step: string | null) =>
    `Your edit is ready${inFolder(folder)}.${step ? ` To bring it into ${editor}: ${step}` : ""}`,
  opening: (editor: string) => `Opening it in ${editor}.`,
  openingImport: (editor: string, step: string) =>
    `Opening ${editor}. To bring the edit in: ${step}`,
  notOpened: (why: string) => `I couldn't open it: ${why}`,
  noResult: "There's no finished edit to open.",
  leftThere: (folder: string) => (folder ? `Okay. It's in the ${folder} folder.` : "Okay."),
  failed: (name: string, why: string) => `The edit of ${name} didn't finish: ${why}`,
  stopped: (name: string) => `The edit of ${name} stopped.`,
  stoppedBudget: (name: string) =>
    `The edit of ${name} stopped: it needed more credits, and no answer came.`,
  stopping: (count: number) => `Okay, I've stopped the ${count === 1 ? "edit" : "edits"}.`,
  noEdit: "There's no edit running.",
  underWay: (done: number, total: number, left: string) =>
    `Your edit is under way: ${done} of ${total} steps done${left ? `, ${left} to go` : ""}.`,
  lastReady: (folder: string) => `Your last edit is ready${inFolder(folder)}.`,
  ...QUESTION_LINES,
  okay: "Okay.",
} as const;

function needs(name: string, more: number, total: number): string {
  const needed = creditWords(creditsFor(more), "more ");
  return `The edit of ${name} needs about ${needed} to finish, ${grouped(creditsFor(total))} in all.`;
}

const grouped = (value: number): string => value.toLocaleString("en-US");
const creditWords = (credits: number, before = ""): string =>
  `${grouped(credits)} ${before}${credits === 1 ? "credit" : "credits"}`;

/** "about 80 credits, 122 at most". Hearing the recording is part of the price. */
export function pricePhrase(messages: number, about: unknown, seconds: unknown): string {
  const heard = listenCredits(isNumber(seconds) ? seconds : 0);
  const total = (count: number) => creditsFor(count) + heard;
  if (messages === 0) return heard > 0 ? `about ${creditWords(heard)}` : "no credits";
  if (isNumber(about) && about > 0 && Math.ceil(about) < messages) {
    return `about ${creditWords(total(about))}, ${grouped(total(messages))} at most`;
  }
  return `about ${creditWords(total(messages))}`;
}

export function timePhrase(seconds: unknown): string {
  if (!isNumber(seconds) || seconds < 60) return "under a minute";
  const minutes = Math.max(1, Math.round(seconds / 60));
  return `about ${numberWord(minutes)} ${minutes === 1 ? "minute" : "minutes"}`;
}

/** A name that is said aloud, or stands in a panel's title. */
export function spokenName(name: unknown, max = MAX_NAME): string {
  const plain = toText(name)
    // eslint-disable-next-line no-control-regex
    .replace(/[\u0000-\u001f\u007f-\u009f\u2028\u2029]+/g, " ")
    .replace(/[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g, "")
    .replace(/["“”]/g, "'");
  return plain.replace(/\s+/g, " ").trim().slice(0, max).trim();
}

/** A reason from elsewhere, as one sentence. */
export function spokenSentence(text: unknown, fallback = "", max = MAX_REASON): string {
  // eslint-disable-next-line no-control-regex
  const plain = toText(text).replace(/[\u0000-\u001f\u007f]+/g, " ");
  const line = plain.replace(/\s+/g, " ").trim().slice(0, max);
  if (!line) return fallback;
  const sentence = line.charAt(0).toUpperCase() + line.slice(1);
  return /[.!?]$/.test(sentence) ? sentence : `${sentence}.`;
}
