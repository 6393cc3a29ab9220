/**
 * NAME     hindi: what kind of ask a turn in Hindi or Hinglish is
 * PURPOSE  Hindi puts its verb last, so the English rules, which read a turn's front, cannot place it.
 * SCOPE    hindi, hindiRoute, hiInkLane, hiPoliteAsk, hiNegated
 * NOTES    A plain Hindi order gets no lane here: the do-or-ask check decides whether it is a task.
 */
import { romanWords } from "#main/agents/gates/open-target/hindi-names.ts";
import { type Kind, verbForm } from "#main/shared/said-words/lexicon.ts";
import { negatedAt } from "#main/shared/said-words/negation.ts";
import { saidKey } from "#main/shared/said-words/roman.ts";
import { saidSentences, type SaidToken, saidTokens } from "#main/shared/said-words/tokens.ts";
import type { AppId } from "../apps.ts";
import { normalize, type Transcript } from "../normalize.ts";
import { GUIDE_FRAME_RE, HOWTO_ASK_RE, TEACH_ASK_RE } from "#main/shared/said-words/openers.ts";
import { holds, someWords, wordSet } from "#main/shared/patterns.ts";
import { doRequest } from "../requests/do-request.ts";
import { type TalkIntentVerdict, VIDEO_INTENT } from "../verdict.ts";
import {
  APP_NAME,
  COMPUTER_WORD_RE,
  CONTROL,
  LESSON_RE,
  SUBJECT_WORD_RE,
  TASK_VERB_RE,
} from "../vocabulary.ts";
import { hiEdit } from "./edit.ts";
import {
  ACT_STEM,
  carriesHindi,
  hiActStem,
  hinglish,
  hiWords,
  ordered,
  spelling,
} from "./words.ts";

export interface HindiVerdict {
  readonly form: "deva" | "latn";
  /** Null: Hindi words, but nothing for this layer to decide. */
  readonly kind: "howto" | "video" | "request" | null;
  /** A how-to about a task in an app. */
  readonly guide: boolean;
}

const HI_POLITE_RE = holds`(?<!hum ${someWords(0, 8)})sak(?:te|ti|ta) (?:ho|hai|hain)|sakog[ei]|dog[ei]|denge|${ACT_STEM}og[ei]`;
const HI_REQUEST_RE = holds`${ordered(ACT_STEM)}|chahiye`;
const HI_SHOW_ONLY_RE = holds`(?:(?:mujhe|hamein) )?(?:dikha|bata)(?:o|iy?e| do| dena)`;
const HI_PARTICULAR_RE = holds`ye|yeh|is|ise|isko|iska|wo|us|usko|mer[aei]|hamara|\d+`;
const HI_HOWTO_RE = holds`kaise|kahan|kidhar|kaun|kaunsa|kab|kyun|kitna|kis|tarika|karun?|ya nahi|sakt[ai] hoon
  |(?:sikha|samjha|bata|dikha)(?:o|iy?e|do| do| sak(?:te|ti))`;
/** "Ravi ko bata do" sends Ravi a message; "mujhe bata do" asks Moxel. */
const HI_TELL_RE =
  /^(?:\S+ ){0,4}?(?!(?:mujh|hum|ham|is|us|in|un|sab) )\S+ ko bata(?:o|iy?e|do| do| dijiy?e)\b/;
const HI_GUIDE_FRAME_RE = holds`kaise|tarika|sikha(?:o|iy?e|do| do| sak(?:te|ti))`;
const HI_TASK_RE = holds`(?:khol|bhej|hata|jod|badal|dal|laga|mita|kat)(?:t[aei]|n[aie]|ei?n|y?e|un?)
  |(?:folder|file|chart|table|account|slide|pdf|video|playlist|screenshot) ${someWords(0, 2)}(?:bana|le)[a-z]*`;
const IN_APP_RE = holds`(?:${APP_NAME}|pdf|file) (?:mein|me|par|pe)`;
const HI_WORKS = "kaise kaa?m kar(?:ta|ti|te)";
const HI_LESSON_RE = holds`${HI_WORKS}|ganit|vigyan|samikaran|tribhuj|sutra|bhinn?|itihas|prakash|hal|sawaa?l|saval|kyun`;
const HI_TEACH_RE = holds`${ordered("sikha|samjha")}|samajh (?:mein |me )?nahi|${HI_WORKS}`;
/** "Baarish kaise hoti hai", "GST kya hota hai" */
const HI_OCCURS_RE =
  /^(?:kya hot[aei]|(?:kaise|kyun) (?:lag|(?:ho|ban|badh|ghat|chal|ud|gir|chamak|dhadak|ghum|jal|pighal|ug|a)t[aei])) hain?$/;
const HI_MARK_RE = holds`(?:circle|underline|highlight|point) ${ordered("kar")}|gola ${ordered("bana|laga")}`;
const HI_WHERE_RE = holds`${CONTROL} ${someWords(0, 2)}(?:kahan|kidhar)|kaunsa ${CONTROL}`;

const HI_WH_WORDS = wordSet("kaise kahan kidhar kaun kaunsa kab kyun kitna kis");
const HI_POLITE_FUTURE_RE = /(?:og[ei]|enge)$/;
const HI_GENERIC_WORDS = wordSet(
  "kuch koi sab sabhi cheez cheezein chij chijen kaam kam online websites",
);
const HI_OWN_WORDS = wordSet("mera mere meri hamara");
const WANTED_NOW = wordSet("zara please jaldi abhi");
const POLITE_GIVE = wordSet("doge dogi denge");
const NOT_OBJECT = new Set<Kind | null>(["ask", "person", "fill", "time", "post", "this"]);
const PLAIN_NOUN = new Set<Kind | null>(["thing", "rec", "talk"]);
const HI_ACT_KINDS = new Set<Kind | null>([
  "do",
  "take",
  "make",
  "write",
  "listen",
  "start",
  "stop",
  "say",
]);
const SAYING = new Set<Kind | null>(["do", "say", "give"]);

/** Null for a turn that carries no Hindi. */
export function hindi(transcript?: Transcript, app?: AppId): HindiVerdict | null {
  const tokens = saidTokens(transcript);
  if (!carriesHindi(tokens)) return null;
  const form = tokens.some(({ deva }) => deva) ? "deva" : "latn";
  const plain = form === "deva" || hinglish(tokens);
  const words = tokens.map(spelling);
  const said = words.join(" ");

  const isRequest = hiPoliteAsk(tokens) === "request";
  if (!isRequest && asksHow(said, plain)) {
    const framed = HI_GUIDE_FRAME_RE.test(said) || (plain && GUIDE_FRAME_RE.test(said));
    const isInApp = IN_APP_RE.test(romanWords(transcript ?? "").toLowerCase());
    const isTask = isInApp || HI_TASK_RE.test(said) || TASK_VERB_RE.test(said);
    const isLesson = HI_LESSON_RE.test(said) || LESSON_RE.test(said);
    return { form, kind: "howto", guide: framed && isTask && !isLesson };
  }
  if (hiEdit(said, words, app)) return { form, kind: "video", guide: false };
  return { form, kind: isRequest || HI_REQUEST_RE.test(said) ? "request" : null, guide: false };
}

/** The lane that the Hindi reading settles by itself, if any. */
export function hindiRoute(
  reading: HindiVerdict | null,
  excludeVideo: boolean,
): TalkIntentVerdict | null {
  if (reading?.kind === "video" && !excludeVideo) {
    return { intent: VIDEO_INTENT, confidence: 0.85, reason: "video-edit-hi" };
  }
  return reading?.guide ? { intent: "guide", confidence: 0.85, reason: "guide-hi" } : null;
}

/** A lesson or a mark asked for in Hindi grammar. */
export function hiInkLane(transcript: Transcript, reading: HindiVerdict): "teach" | "point" | null {
  const said = hiWords(transcript).join(" ");
  if (HI_MARK_RE.test(said) || HI_WHERE_RE.test(said)) return "point";
  const asksOfSubject = reading.kind === "howto" && SUBJECT_WORD_RE.test(said);
  return asksOfSubject || HI_TEACH_RE.test(said) || asksOfWorld(transcript) ? "teach" : null;
}

/** Not "mera phone kyun band hota hai", which asks for help. */
function asksOfWorld(transcript: Transcript): boolean {
  const tokens = saidTokens(transcript);
  const at = tokens.findIndex(({ c }) => c === "ask");
  const isSubject = ({ c, w }: SaidToken) => c === null || /^k[aei]$/.test(w);
  const words = tokens.map(spelling);
  return (
    at > 0 &&
    tokens.slice(0, at).every(isSubject) &&
    HI_OCCURS_RE.test(words.slice(at).join(" ")) &&
    !COMPUTER_WORD_RE.test(words.join(" "))
  );
}

function asksHow(said: string, plain: boolean): boolean {
  if (HI_TELL_RE.test(said)) return false;
  const polite = HI_POLITE_RE.test(said);
  if (polite && !HI_PARTICULAR_RE.test(said)) return true;
  // "Write it and show me" checks an act; it asks for no lesson.
  const withoutShow = said.replace(HI_SHOW_ONLY_RE, " ").trim();
  let question = HI_REQUEST_RE.test(withoutShow) ? withoutShow : said;
  if (polite) question = question.replace(/^kya | kya$/g, "");
  if (HI_HOWTO_RE.test(question) || /\bkya\b/.test(question)) return true;
  return plain && [GUIDE_FRAME_RE, TEACH_ASK_RE, HOWTO_ASK_RE].some((re) => re.test(said));
}

/** Whether "can you …" names one thing in particular, or asks what Moxel can do. */
export function hiPoliteAsk(tokens: readonly SaidToken[]): "request" | "capability" | null {
  if (!carriesHindi(tokens) || tokens.some((token) => HI_WH_WORDS.has(spelling(token))))
    return null;
  // "Can I …" and "can we …" ask nothing of Moxel.
  if (tokens.some(({ w }) => w === "hoon" || w === "hum")) return null;
  const at = tokens.findIndex((_, index) => askedPolitely(tokens, index));
  const verb = tokens[at];
  if (!verb) return null;
  const inner = tokens.slice(1, -1);
  if (inner.some(({ c }, before) => c === "ask" && tokens[before]?.c !== "fill")) return null;

  // In "edit kar", the word before the verb is the act and not its object.
  const side = tokens.slice(0, hiActStem(verb.said) === "kar" ? Math.max(0, at - 1) : at);
  const isGeneric = (token: SaidToken) => HI_GENERIC_WORDS.has(spelling(token));
  const namesOne = (token: SaidToken) =>
    (token.c === "this" && !isGeneric(token)) || HI_OWN_WORDS.has(token.w) || /^\d+$/.test(token.w);
  if (side.some(namesOne)) return "request";

  const object = side.filter(({ c }) => !NOT_OBJECT.has(c));
  const isName = (token: SaidToken, index: number) =>
    (!PLAIN_NOUN.has(token.c) && !isGeneric(token)) || (token.w === "app" && index > 0);
  if (object.some(isName)) return "request";

  // Hindi says "a video" and "videos" alike, so a bare noun needs a word that wants it now.
  const single =
    object.length > 0 && object.every((token) => !token.w.endsWith("s") && !isGeneric(token));
  const wanted = tokens.some(
    ({ w }, index) =>
      WANTED_NOW.has(w) || (w === "liye" && HI_OWN_WORDS.has(tokens[index - 1]?.w ?? "")),
  );
  return single && wanted ? "request" : "capability";
}

function askedPolitely(tokens: readonly SaidToken[], at: number): boolean {
  const [token, next, third] = tokens.slice(at, at + 3);
  if (!token || !hiActStem(token.said)) return false;
  if (next && (next.c === "can" || POLITE_GIVE.has(next.w))) return true;
  if (next?.c === "give" && third?.c === "can") return true;
  return HI_POLITE_FUTURE_RE.test(saidKey(token.said)) && verbForm(token.said);
}

/** The turn negates every act that it names, and so asks for nothing. */
export function hiNegated(transcript: Transcript): boolean {
  let negated = false;
  for (const clause of saidSentences(transcript).flat()) {
    if (!refuses(clause) && !clause.some(({ hi, c }) => hi && c !== "fill")) {
      if (doRequest(normalize(clause.map(spelling).join(" ")).text, false)) return false;
      continue;
    }
    const tokens = withoutForgetting(ownWords(clause));
    for (const [at, { c, said }] of tokens.entries()) {
      if (!HI_ACT_KINDS.has(c) && !(c === null && verbForm(said))) continue;
      const isNegated =
        negatedLoan(tokens, at) ||
        negatedAt(tokens, at, { infinitive: true, over: ["rec", "talk", "person"] });
      if (!isNegated) return false;
      negated = true;
    }
    if (refuses(tokens)) negated = true;
    else if (asksToGive(tokens)) return false;
  }
  return negated;
}

/** "Photo mat do, file do" still asks for the file. "Rehne do" asks for nothing. */
function asksToGive(tokens: readonly SaidToken[]): boolean {
  const [what, verb] = tokens.slice(-2);
  return verb?.c === "give" && what?.c !== "leave" && !what?.said.endsWith("ne");
}

/** "Delete this email, nahi chahiye": what is not wanted is to go. */
const REMOVES_RE =
  /^(?:delete|remove|close|cancel|clear|mute|stop|unsubscribe|uninstall|archive|block)$/;

/** "Floor mat order karo" orders one. */
const MATS = wordSet("floor door bath mouse");

/** "Ye file mat delete karo": the English act stands between. */
function negatedLoan(tokens: readonly SaidToken[], at: number): boolean {
  const [before, mat, act, verb] = [-3, -2, -1, 0].map((back) => tokens[at + back]);
  const isLoan = act?.c === null && !act.hi && verb?.c === "do";
  return isLoan && mat?.c === "mat" && !MATS.has(before?.said ?? "");
}

/** "Reply mat do", "share mat hone do", "order nahi chahiye": the act has no verb of its own to negate. */
function refuses(tokens: readonly SaidToken[]): boolean {
  return tokens.some(({ c, w }, at) => {
    const [before, next] = [tokens[at - 1], tokens[at + 1]];
    if (w === "nahi") {
      const isUnwanted = before?.c === "want" || next?.c === "want";
      if (isUnwanted && at > 1 && REMOVES_RE.test(tokens[0]?.said ?? "")) return false;
      return isUnwanted || /^den[aie]$/.test(next?.said ?? "");
    }
    const isNot = c === "mat" || (c === "na" && !verbForm(before?.said ?? ""));
    return isNot && (next?.c === "give" || next?.c === "leave" || next?.said === "hone");
  });
}

/** "Email bhejna band karo" opens like an order to send, and asks for the opposite. */
export function hiStopsAct(transcript: Transcript): boolean {
  const tokens = saidTokens(transcript);
  return tokens.some(
    ({ said, c }, at) =>
      /n[aie]$/.test(said) &&
      (c === "do" || c === "give" || verbForm(said)) &&
      tokens[at + 1]?.w === "band",
  );
}

/** Without the message that follows "bolo ki" or "bhejo ki". */
function ownWords(clause: readonly SaidToken[]): readonly SaidToken[] {
  const cut = clause.findIndex(({ w }, at) => {
    const before = clause[at - 1];
    return w === "ki" && before !== undefined && (verbForm(before.said) || SAYING.has(before.c));
  });
  return cut < 0 ? clause : clause.slice(0, cut);
}

/** "Bhoolna mat" negates the forgetting, not the act. */
function withoutForgetting(tokens: readonly SaidToken[]): SaidToken[] {
  const forgets = (at: number) => /^bh(?:oo|u)l/.test(tokens[at]?.said ?? "");
  return tokens.filter(({ c, w }, at) => {
    const isNot = c === "mat" || c === "na" || w === "nahi";
    return !forgets(at) && !(isNot && (forgets(at - 1) || forgets(at + 1)));
  });
}
