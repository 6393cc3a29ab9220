/**
 * NAME     computer-cards: what the user reads on the cards of screen control, and hears at its end
 * PURPOSE  Moxel asks before a step that cannot be taken back, in one plain question.
 * SCOPE    The texts of the cards and the spoken lines; pure. The card surface shows and answers them.
 * NOTES    Never speaks the model's words. Payments and secrets have no question: no card can approve them.
 */
import { consequenceGroups, stepGroup } from "#main/agents/gates/common-sense/index.ts";
import type { AskVerdict, ConfirmWhy } from "#main/agents/gates/cu-action-tier/index.ts";
import { appIds, face, knownApp } from "#main/agents/gates/open-target/index.ts";
import { isBrowser } from "#main/agents/gates/platform-browsers.ts";
import { STOPPED_REASONS } from "#main/shared/gates/run-ends.ts";
import {
  type Effect,
  isChatApp,
  isMailApp,
  isTerminal,
  outwardAct,
  type PowerItem,
} from "#main/agents/gates/step-effect/index.ts";
import { phrases } from "#main/shared/patterns.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { CARD_ROWS_MAX, CARD_TEXT_MAX, ROW_TEXT_MAX } from "#page/lib/moxel/say-card/limits.ts";
import { namedAct } from "../consent/named-acts.ts";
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
const CHOICE_RE = /\b(?:or|oder|ou) (?!(?:not|no|nicht|non|pas|não)(?!\p{L}))/iu;

/** "Which folder should I use?" or "Work or Personal?". A choice that names a consequence still asks for a yes. */
export function asksForWords(question: string): boolean {
  const last = lastQuestionIn(question);
  if (OPEN_LEAD_RE.test(last) && !YES_NO_AFTER_CLAUSE_RE.test(last)) return true;
  return offersChoice(question) && consequenceGroups(question).size === 0;
}

/** "Should I send it to Ann or to Tom?" */
export function offersChoice(question: string): boolean {
  const last = lastQuestionIn(question);
  return last.endsWith("?") && CHOICE_RE.test(last);
}

function lastQuestionIn(text: string): string {
  const sentences = text.trim().split(/(?<=[.!?])\s+/);
  return sentences.findLast((sentence) => sentence.endsWith("?")) ?? sentences.at(-1) ?? "";
}

/** Quotations are left out. What follows a comma only explains. */
const ASKED_RE = /^(?:.*?\b(?:want me to|(?:can|shall|should) I) )?([a-z]+)\b([^,?\n]*)/iu;

/** "Yes, the draft" is no yes to "Should I delete the draft and the old invoice?" */
const SEVERAL_RE = /&|\b(?:and|or|but|except|without)\b/iu;

/** Reads a question that others have written: the model, or the user as a task. Only its words tell what a yes allows. */
export function askedInWords(question: string): Required<Pick<CardMeaning, "act" | "to">> {
  const [, act = "", to = ""] = ASKED_RE.exec(question.replace(/“[^”]*”|"[^"]*"/gu, "")) ?? [];
  return { act: act.toLowerCase(), to: SEVERAL_RE.test(to) ? "" : to.trim() };
}

// ---- a step's question ----------------------------------------------------------------------------------------------

/** What a yes to a card allows. Spoken answers are read against this, and never against the text on the card. */
export interface CardMeaning {
  /** One verb, as the user may say it: "send". */
  act: string;
  /** Whom or what the act is for: "Ada", "Safari". */
  to?: string;
}

export interface CardText extends Partial<CardMeaning> {
  /** All that the card shows. Parts of it may be anybody's words, such as a mail's. */
  text: string;
}

interface StepQuestion extends CardMeaning {
  /** The card's first line. */
  title: string;
}

const EFFECT_ACTS: ReadonlyMap<string, string> = new Map<Effect, string>([
  ["del-forever", "delete"],
  ["del", "delete"],
  ["out", "send"],
  ["agree", "accept"],
  ["install", "install"],
  ["grant", "allow"],
  ["overwrite", "replace"],
]);

const POWER_TITLE: Readonly<Record<PowerItem, string>> = {
  "shut-down": "Shut down this PC?",
  restart: "Restart this PC?",
  sleep: "Put this PC to sleep?",
  hibernate: "Hibernate this PC?",
  "sign-out": "Sign you out of Windows?",
};

/** By the word on the control. */
const CONTROL_ACTS = phrases("send|submit|post|publish|share|sign|order");
/** Their cards say "Yes". Other acts are Moxel's own movements, such as a click, and their cards say "Allow". */
const READY_ACTS = new Set([
  ...CONTROL_ACTS,
  ...EFFECT_ACTS.values(),
  "empty",
  "call",
  "cancel",
  "leave",
  "decline",
  "join",
]);
const REPLACES_RE = /^(?:replace|overwrite)/u;

const wantMeTo = (act: string, to = "it"): StepQuestion => ({
  act,
  to,
  title: `Want me to ${act} ${to}?`,
});

const canI = (act: string, what: string, place: string, to = ""): StepQuestion => ({
  act,
  to,
  title: `Can I ${[act, what, "in", place].filter(Boolean).join(" ")}?`,
});

/** Returns null for an effect that no card may ask about. */
function effectQuestion(
  effect: string,
  { count = 1, app }: AskVerdict["detail"],
): StepQuestion | null {
  const act = EFFECT_ACTS.get(effect);
  if (act !== "delete") return act ? wantMeTo(act) : null;
  const end = effect === "del-forever" ? " for good" : "";
  const question = wantMeTo(act, (count > 1 ? `these ${count}` : "it") + end);
  const things = thingsIn(app);
  return things ? { ...question, to: `${count} of the ${things}${end}` } : question;
}

/** What can be deleted there, if that is not files alone. A page in a browser may be a mailbox or a folder. */
function thingsIn(app: string | undefined): string | null {
  const ids = appIds(app);
  if (ids.some(isBrowser)) return "mails or files";
  return ids.some((id) => isMailApp(id) || isChatApp(id)) ? "mails" : null;
}

/** A step that the gates want confirmed. Only screen control reads the draft (`computer-loop/run-action.ts`). */
export interface StepAsk extends Pick<AskVerdict, "tier" | "why" | "detail"> {
  /** Whom a message goes to, as its own fields say (`scene-evidence/draft.ts`). */
  recipients?: string | undefined;
  /** What the task has written that the step sends or runs. Null for what it has pasted. */
  unsent?: readonly (string | null)[] | undefined;
}

/** Returns null for a step that no card may ask about. Such a step does not run. */
export function actionCardText(ask: StepAsk): CardText | null {
  const { effect, item, label = "", text = "", app } = ask.detail;
  if (effect === "money" || effect === "secret") return null;
  const place = appName(app);
  const question = item ? { act: item, title: POWER_TITLE[item] } : questionOf(ask, place);
  if (!question) return null;
  const { title, ...meaning } = question;
  const named = cleanFragment(label, LABEL_MAX);
  const where = named && !title.includes(named) ? `“${named}” in ${place}` : `In ${place}`;
  const head = [title, !title.includes(place) && where].filter(Boolean);
  const note = noteOf(ask) ?? "";
  const room = CARD_TEXT_MAX - [...head, note, ""].join("\n").length - REST_CHARS;
  const unsent = ask.unsent ?? [];
  const texts = [...unsent.filter((one) => one !== null), text];
  const shown = (quote: string): CardText => ({
    ...meaning,
    text: [...head, quote, note].filter(Boolean).join("\n"),
  });
  if (!runsCommand(ask)) return shown(quoted(linesOf(texts), room));
  // Nobody can allow a command that is not on the card, as when it is too long, or pasted.
  const commands = linesOf([texts.join("")]).join("\n");
  const isSeen = commands !== "" && commands.length <= room && !unsent.includes(null);
  return isSeen ? shown(`“${commands}”`) : null;
}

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

function questionOf(ask: StepAsk, place: string): StepQuestion | null {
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
    if (act === "call") return { act, title: "Want me to call?" };
  }
  if (group === "out" && to && why !== "type-newline" && why !== "submit-key")
    // "Send it to Bob" is no yes if it goes to Ada, too.
    return {
      act: "send",
      to: /[,;]/u.test(to) ? "" : to,
      title: `It’s ready. Want me to send it to ${to}?`,
    };
  switch (why) {
    case "effect":
    case "consequential-label":
    case "consequential-notes":
    case "delete-key": {
      const isOne = (detail.count ?? 1) <= 1;
      if (isOne && CONTROL_ACTS.has(word)) return wantMeTo(word);
      // The gates give this word for whatever deletes for good, such as “Endgültig löschen”.
      if (isOne && word === "empty trash" && /trash/iu.test(detail.label ?? ""))
        return wantMeTo("empty", "the Trash");
      return group && effectQuestion(group, detail);
    }
    case "type-uncovered":
    case "type-newline":
    case "focus-unknown":
      if (detail.keys) return keyQuestion(detail.keys, place);
      return detail.text ? canI("type", "this", place) : canI("paste", "", place);
    case "paste":
      return detail.verb === "drag" ? canI("drop", "this", place) : canI("paste", "", place);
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

function keyQuestion(keys: string, place: string): StepQuestion {
  const shown = keysText(keys) || cleanFragment(keys, LABEL_MAX);
  return canI("press", shown, place, shown);
}

function clickQuestion({ label = "", verb }: AskVerdict["detail"], place: string): StepQuestion {
  if (verb === "scroll") return canI("scroll", "here", place);
  const named = cleanFragment(label, LABEL_MAX);
  const act = namedAct(named);
  if (act === "leave" || act === "join") return { act, to: named, title: `Want me to ${act}?` };
  if (act) return { act, to: named, title: `Want me to ${act} it?` };
  return named ? canI("click", `“${named}”`, place, named) : canI("click", "here", place);
}

export function actionButtons({ act = "" }: CardText): { approve: string; deny: string } {
  return { approve: READY_ACTS.has(act) ? "Yes" : "Allow", deny: "Not now" };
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

/** The user has answered, and the model could not be reached. `why` is the gateway's own sentence. */
export const unheardCardText = (why: string): string =>
  `Your answer didn’t get through. Want me to try again?\n${why}`;

/** Asks before an app or a web address that the task does not name is opened. */
export function openCardText({ app, host = "" }: { app: string; host?: string }): CardText {
  const place = appName(app);
  const site = cleanFragment(host, LABEL_MAX);
  const text = site ? `Can I open ${site} in ${place}?` : `Can I open ${place}?`;
  return { act: "open", to: site || place, text };
}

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
