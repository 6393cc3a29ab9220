/**
 * NAME     computer-cards: what the user reads on the cards of screen control, and hears at its end
 * PURPOSE  Moxel asks before a step that cannot be taken back, in one plain question.
 * SCOPE    The texts of the cards and the spoken lines; pure. The card surface shows and answers them.
 * NOTES    Never speaks the model's words. Payments and secrets have no question: no card can approve them.
 */
import { consequenceGroups, stepGroup } from "#main/agents/gates/common-sense/index.ts";
import type { AskVerdict, ConfirmWhy } from "#main/agents/gates/cu-action-tier/index.ts";
import { face, knownApp } from "#main/agents/gates/open-target/index.ts";
import { STOPPED_REASONS } from "#main/shared/gates/run-ends.ts";
import {
  type Effect,
  isTerminal,
  outwardAct,
  type PowerItem,
} from "#main/agents/gates/step-effect/index.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { CARD_ROWS_MAX, CARD_TEXT_MAX, ROW_TEXT_MAX } from "#page/lib/moxel/say-card/limits.ts";
import { keysText } from "../format-keys.ts";

/** Length of a question of the model on its card. */
export const QUESTION_MAX = 200;
const APP_MAX = 40;
const LABEL_MAX = 80;
/** Every card has room for a text of this length. */
const TYPED_MAX = 240;
/** "and 1000 more characters" */
const REST_CHARS = 26;

// ---- names ----------------------------------------------------------------------------------------------------------

/** "com.apple.Notes", "winword.exe" or "Publisher.App_1a2b3c4d5e6f7!App" */
const BUNDLE_ID_RE = /^(?:[a-z][a-z0-9-]*(?:\.[\w-]+){2,}|[\w.-]+\.exe|[\w.-]+!\w+)$/u;

/** Returns the name by which the user knows an app, from its name or its id. */
export function appName(app?: string | null): string {
  const name = app?.trim() ?? "";
  return cleanFragment(BUNDLE_ID_RE.test(name) ? nameOfId(name) : name, APP_MAX) || "this app";
}

function nameOfId(id: string): string {
  const known = face()?.lookup.get(id.toLowerCase())?.name ?? knownApp(id)?.name;
  if (known) return known;
  const last = id
    .replace(/(?:_[a-z0-9]{13})?!\w+$|\.exe$/iu, "")
    .split(".")
    .at(-1);
  const words = (last ?? "").replace(/[-_]+/gu, " ").trim();
  return words.replace(/^\p{Ll}/u, (letter) => letter.toUpperCase());
}

/** Returns one line without control characters, or an empty text if nothing is left. */
export function cleanFragment(text: string, max: number): string {
  const line = text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]/gu, " ")
    .replace(/[\p{Bidi_Control}\p{Cs}\u200B\u2060\uFEFF]/gu, "")
    .replace(/\s+/gu, " ")
    .trim();
  return line.length <= max ? line : `${cutText(line, max - 1).trimEnd()}…`;
}

// ---- the model's question -------------------------------------------------------------------------------------------

const OPEN_LEAD_RE =
  /^(?:[^,:]*[,:] )?(?:(?:and|so|but|okay|ok) )?(?:(?:(?:can|could) you )?(?:please )?tell me )?(?:(?:to|in|into|for|from|on|at|with|under) )?(?:which|whose|whom?|where|when|what(?! (?:if|about)\b)|how(?! about\b)|why(?! (?:not|don['’]t)\b))(?:['’]s)?\b/i;
/** "When you're ready, should I send it?" */
const YES_NO_AFTER_CLAUSE_RE =
  /^(?:when|where|what|how)\b[^,]*, (?:should|shall|can|may|could|do you|would you|want)\b/i;
const CHOICE_RE = /\bor (?!not\b|no\b)/i;

/** "Which folder should I use?" or "Work or Personal?". A choice that names a consequence still asks for a yes. */
export function asksForWords(question: string): boolean {
  const sentences = question.trim().split(/(?<=[.!?])\s+/);
  const last = sentences.findLast((sentence) => sentence.endsWith("?")) ?? sentences.at(-1) ?? "";
  if (OPEN_LEAD_RE.test(last) && !YES_NO_AFTER_CLAUSE_RE.test(last)) return true;
  return last.endsWith("?") && CHOICE_RE.test(last) && consequenceGroups(question).size === 0;
}

// ---- a step's question ----------------------------------------------------------------------------------------------

const EFFECT_TITLE: ReadonlyMap<string, string> = new Map<Effect, string>([
  ["del-forever", "Want me to delete it for good?"],
  ["del", "Want me to delete it?"],
  ["out", "Want me to send it?"],
  ["agree", "Want me to accept it?"],
  ["install", "Want me to install it?"],
  ["grant", "Want me to allow it?"],
  ["overwrite", "Want me to replace it?"],
]);

const POWER_TITLE: ReadonlyMap<string, string> = new Map<PowerItem, string>([
  ["shut-down", "Shut down this PC?"],
  ["restart", "Restart this PC?"],
  ["sleep", "Put this PC to sleep?"],
  ["hibernate", "Hibernate this PC?"],
  ["sign-out", "Sign you out of Windows?"],
]);

/** By the word on the control. */
const READY_TITLE: ReadonlyMap<string, string> = new Map([
  ["send", "Want me to send it?"],
  ["submit", "Want me to submit it?"],
  ["post", "Want me to post it?"],
  ["publish", "Want me to publish it?"],
  ["share", "Want me to share it?"],
  ["sign", "Want me to sign it?"],
  ["order", "Want me to order it?"],
  ["empty trash", "Want me to empty the Trash?"],
]);
const REPLACES_RE = /^(?:replace|overwrite)/u;
const CALL_TITLE = "Want me to call?";
const READY: ReadonlySet<string> = new Set([
  ...READY_TITLE.values(),
  ...EFFECT_TITLE.values(),
  CALL_TITLE,
]);
const READY_RE =
  /^(?:Want me to delete these \d+(?: for good)?\?|It’s ready\. Want me to send it to .+\?)$/u;

/** Returns null for an effect that no card may ask about. `word`: the power item. */
export function effectTitle(effect: string, count?: number, word?: string): string | null {
  if (effect === "power") return POWER_TITLE.get(word ?? "") ?? null;
  if (count !== undefined && Number.isInteger(count) && count > 1) {
    if (effect === "del") return `Want me to delete these ${count}?`;
    if (effect === "del-forever") return `Want me to delete these ${count} for good?`;
  }
  return EFFECT_TITLE.get(effect) ?? null;
}

/** A step that the gates want confirmed. */
export interface StepAsk extends Pick<AskVerdict, "tier" | "why" | "detail"> {
  /** Whom a message goes to, as its own fields say. */
  recipients?: string | undefined;
  /** What the task has written that the step sends or runs. Null for what it has pasted. */
  unsent?: readonly (string | null)[] | undefined;
}

/** Returns an empty text for a step that no card may ask about. Such a step does not run. */
export function actionCardText(ask: StepAsk): string {
  const { effect, item, count, label = "", text = "", app } = ask.detail;
  if (effect === "money" || effect === "secret") return "";
  const place = appName(app);
  const title = item ? effectTitle("power", count, item) : questionOf(ask, place);
  if (!title) return "";
  const named = cleanFragment(label, LABEL_MAX);
  const where = named && !title.includes(named) ? `“${named}” in ${place}` : `In ${place}`;
  const head = [title, !title.includes(place) && where].filter(Boolean);
  const note = noteOf(ask) ?? "";
  const room = CARD_TEXT_MAX - [...head, note, ""].join("\n").length - REST_CHARS;
  const unsent = ask.unsent ?? [];
  const texts = [...unsent.filter((one) => one !== null), text];
  if (!runsCommand(ask)) return shown([...head, quoted(linesOf(texts), room), note]);
  // Nobody can allow a command that is not on the card, as when it is too long, or pasted.
  const commands = linesOf([texts.join("")]).join("\n");
  const isSeen = commands !== "" && commands.length <= room && !unsent.includes(null);
  return isSeen ? shown([...head, `“${commands}”`, note]) : "";
}

const shown = (rows: readonly (string | false)[]): string => rows.filter(Boolean).join("\n");

const linesOf = (texts: readonly string[]): string[] =>
  texts
    .flatMap((text) => text.split(/[\r\n]+/u))
    .map((line) => cleanFragment(line, Infinity))
    .filter(Boolean);

/** True if a card shows all of this line. */
export const fitsCard = (line: string): boolean => line.length <= TYPED_MAX;

/** Counts what does not fit. */
function quoted(lines: readonly string[], max: number): string {
  const whole = lines.join(" ");
  if (whole.length <= max) return whole && `“${whole}”`;
  let fitting = 0;
  while (lines.slice(0, fitting + 1).join(" ").length <= max) fitting++;
  const [first = ""] = lines;
  const start = fitting > 0 ? lines.slice(0, fitting).join(" ") : cutText(first, max).trimEnd();
  const left = lines.length - fitting;
  const rest =
    left > 1 || fitting > 0 ? linesMore(left) : `${first.length - start.length} more characters`;
  return `“${start}…”\nand ${rest}`;
}

const linesMore = (count: number): string => `${count} more ${count === 1 ? "line" : "lines"}`;

const NOTES: ReadonlyMap<ConfirmWhy, string> = new Map([
  ["submit-key", "That may send or submit what is there."],
  ["type-newline", "A line break may send it."],
  ["undo-beyond-run", "That may undo changes of your own."],
]);

const runsCommand = ({ why, detail: { app, bundle } }: StepAsk): boolean =>
  why === "type-newline" && (isTerminal(bundle) || isTerminal(app));

const noteOf = (ask: StepAsk): string | undefined =>
  runsCommand(ask) ? "The line break runs it as a command." : NOTES.get(ask.why);

function questionOf(ask: StepAsk, place: string): string | null {
  const { why, detail, recipients = "" } = ask;
  const to = cleanFragment(recipients, LABEL_MAX);
  const group = stepGroup(ask);
  const word = detail.word?.toLowerCase() ?? "";
  if (why === "effect") {
    const act = group === "out" ? outwardAct(detail) : "send";
    // What the dialog warns of need not be what the button does, and “Don’t Save” replaces nothing.
    const isOther =
      detail.from === "dialog" ||
      (group === "overwrite" && !REPLACES_RE.test(word)) ||
      act === "share" ||
      act === "other";
    if (isOther)
      return detail.keys ? keyQuestion(detail.keys, place) : clickQuestion(detail, place);
    if (act === "call") return CALL_TITLE;
  }
  if (group === "out" && to && why !== "type-newline" && why !== "submit-key")
    return `It’s ready. Want me to send it to ${to}?`;
  switch (why) {
    case "effect":
    case "consequential-label":
    case "consequential-notes":
    case "delete-key": {
      // The gates give this word for whatever deletes for good, such as “Endgültig löschen”.
      const isTrash = word !== "empty trash" || /trash/iu.test(detail.label ?? "");
      const ready = isTrash ? READY_TITLE.get(word) : undefined;
      const isOne = (detail.count ?? 1) <= 1;
      return (isOne && ready) || (group && effectTitle(group, detail.count));
    }
    case "type-uncovered":
    case "type-newline":
    case "focus-unknown":
      if (detail.keys) return keyQuestion(detail.keys, place);
      return detail.text ? `Can I type this in ${place}?` : `Can I paste in ${place}?`;
    case "paste":
      return detail.verb === "drag" ? `Can I drop this in ${place}?` : `Can I paste in ${place}?`;
    case "submit-key":
    case "chord":
    case "key-uncovered":
    case "undo-beyond-run":
    case "dialog":
    case "unlabelled":
    case "modifier-click":
    case "power-item":
    case "no-point":
    case "no-probe":
    case "frame-unverified":
      return detail.keys ? keyQuestion(detail.keys, place) : clickQuestion(detail, place);
  }
}

function keyQuestion(keys: string, place: string): string {
  const shown = keysText(keys) || cleanFragment(keys, LABEL_MAX);
  return `Can I press ${shown} in ${place}?`;
}

function clickQuestion({ label = "", verb }: AskVerdict["detail"], place: string): string {
  if (verb === "scroll") return `Can I scroll here in ${place}?`;
  const named = cleanFragment(label, LABEL_MAX);
  return named ? `Can I click “${named}” in ${place}?` : `Can I click here in ${place}?`;
}

export function actionButtons(text: string): { approve: "Yes" | "Allow"; deny: "Not now" } {
  const [title = ""] = text.split("\n");
  const isReady = READY.has(title) || READY_RE.test(title);
  return { approve: isReady ? "Yes" : "Allow", deny: "Not now" };
}

// ---- the other cards ------------------------------------------------------------------------------------------------

/** Offers to switch screen control on. */
export const offerCardText = ({ app }: { app?: string | null }): string =>
  [
    app ? `Want me to do this in ${appName(app)}?` : "Want me to do this for you?",
    "I’d look at the screen, click and type while you watch. You can stop me at any time.",
  ].join("\n");

/** Shown while another app is in front. */
export const pauseCardText = (app: string): string =>
  `Carry on in ${appName(app)}?\nIt isn’t in front any more. I’ll go on when you’re ready.`;

/** Asks before an app or a web address that the task does not name is opened. */
export const openCardText = ({ app, host }: { app: string; host?: string }): string =>
  host
    ? `Can I open ${cleanFragment(host, LABEL_MAX)} in ${appName(app)}?`
    : `Can I open ${appName(app)}?`;

export interface CardRow {
  /** A key of the card surface's icons. */
  icon: string;
  text: string;
}

const ROW_MARK = "• ";
const ROW_ICONS: readonly (readonly [pattern: RegExp, icon: string])[] = [
  [/\bcredits?\b/iu, "gauge"],
  [/\b(?:minutes?|hours?|until)\b/iu, "clock"],
  [/\b(?:folders?|files?)\b/iu, "folder"],
  [/\bstop\b/iu, "shield"],
];

/** Returns null if the surface would refuse the rows. The text still shows them. */
export function cardRows(text: string): CardRow[] | null {
  const rows = text
    .split("\n")
    .filter((line) => line.startsWith(ROW_MARK))
    .map((line) => line.slice(ROW_MARK.length));
  const fits = rows.length <= CARD_ROWS_MAX && rows.every((row) => row.length <= ROW_TEXT_MAX);
  if (rows.length === 0 || !fits) return null;
  return rows.map((row) => ({
    icon: ROW_ICONS.find(([pattern]) => pattern.test(row))?.[1] ?? "dot",
    text: row,
  }));
}

// ---- spoken lines ---------------------------------------------------------------------------------------------------

export const STOPPED_LINE = "I stopped. Want me to change anything?";
/** For a run that was stopped after a step that the user had allowed, such as sending a message. */
export const STOPPED_AFTER_STEP_LINE =
  "I stopped, but a step you allowed is already done. Want me to change anything?";
/** Goes before the line for a run that failed after such a step, so that the user doesn't have it done twice. */
export const STEP_DONE_LINE = "A step you allowed is already done.";
export const NEEDS_YOU_LINE = "This step needs you.";
export const NOT_STARTED_LINE = "Screen control couldn’t start. Try again.";
/** In a run's refusal: the run came to a limit of its own, and `limitSpeech` tells it. */
export const RUN_LIMIT = "run-limit";

/** `outcome`: how the run ended, or the reason why. */
export function endSpeech(outcome: string, app?: string | null): string {
  const place = appName(app);
  if (outcome === "succeeded") return `Done in ${place}.`;
  if (STOPPED_REASONS.has(outcome)) return STOPPED_LINE;
  if (outcome === "needs-you" || outcome === "needs-user") return NEEDS_YOU_LINE;
  if (outcome === "time-limit") return `Time’s up for this job in ${place}.`;
  if (outcome === "cost-limit") return `This job reached its credit limit in ${place}.`;
  return `Moxel stopped in ${place}.`;
}

/** For a run that did everything but a step that the user refused, such as sending a message. */
export const leftOutSpeech = (app?: string | null): string =>
  `Done in ${appName(app)}, except for the step you didn’t allow.`;

/** For one whose question about the step ran out. */
export const unansweredSpeech = (app?: string | null): string =>
  `Done in ${appName(app)}, except for the step I asked you about. I got no answer.`;

/** For a job whose list has items that could not be done. */
export const itemsLeftSpeech = (done: number, total: number, app?: string | null): string =>
  `${done} of ${total} done in ${appName(app)}.`;

export const unseenSpeech = (app?: string | null): string =>
  `I can’t see ${appName(app)}. Bring its window to the front and ask me again.`;

export const notInstalledSpeech = (app?: string | null): string =>
  `I can’t find ${appName(app)} on this computer.`;

export const limitSpeech = (app?: string | null): string =>
  `That’s as far as I get in one go in ${appName(app)}. Want me to keep going?`;
