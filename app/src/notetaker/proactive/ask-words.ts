/**
 * NAME     ask-words: reads whether a far-side turn asks something, and of whom
 * PURPOSE  A question about content gets a brief, a hand-over gets a cue, and only one put to the user is urgent.
 * SCOPE    Exports AddressReader, for the live cue engine.
 */
import { wholeName } from "#page/lib/common/whole-name.ts";

/** A cue is one line for the user to say; a brief is a short procedure. */
export type CueKind = "cue" | "brief";

/** Phrases that really hand over the floor. */
const DIRECT_PHRASE_RE =
  /\b(?:what do you (?:think|reckon|suggest|say)|how do you (?:feel|see)|your (?:thoughts|take|view|opinion|turn)|any thoughts|over to you|(?:do|would) you agree|how about you|what about you|(?:can|could|would) you (?:tell|walk|take|talk|give|share|update|speak|comment)|(?:do you|did you) (?:want|have anything) to (?:add|weigh in|take))\b/i;
/** Anything that asks for a response. */
const DIRECT_RE = new RegExp(`${DIRECT_PHRASE_RE.source}|[?？؟]\\s*$`, "i");
/** Questions about how to do or find something. */
const ASK_RE =
  /\b(?:how (?:do|can|could|would|should) (?:i|we|you)(?! feel| see)|where (?:do|can|would) (?:i|we) (?:find|get|see|put)|what(?:['’]s| is| are) the (?:best way|process|steps|procedure)|(?:anyone|anybody|do you) know (?:how|where)|(?:can|could) you (?:explain|show (?:me|us)) how|is there a way to)\b/i;

/** Some scripts have no capitals. */
const HAS_CASE = /[\p{Lu}\p{Ll}]/u;
const MIN_USER_NAME = 3;
const MIN_PARTICIPANT_NAME = 2;

export class AddressReader {
  #user: RegExp[] = [];
  #participants: RegExp[] = [];

  setUserName(name = ""): void {
    this.#user = patternsOf(name, MIN_USER_NAME);
  }

  /** The other people in the meeting. */
  setParticipants(names: readonly string[]): void {
    this.#participants = names.flatMap((name) => patternsOf(name, MIN_PARTICIPANT_NAME));
  }

  classifyAsk(text: string): CueKind | null {
    if (ASK_RE.test(text)) return "brief";
    return this.isDirectAddress(text) ? "cue" : null;
  }

  isDirectAddress(text: string): boolean {
    return DIRECT_RE.test(text) || this.namesUser(text);
  }

  namesUser(text: string): boolean {
    return this.#user.some((name) => name.test(text));
  }

  namesAnother(text: string): boolean {
    return !this.namesUser(text) && this.#participants.some((name) => name.test(text));
  }

  /** A question mark alone is not enough, and a question put to someone else by name is theirs. */
  addressedToUser(text: string): boolean {
    if (this.namesUser(text)) return true;
    return !this.namesAnother(text) && (DIRECT_PHRASE_RE.test(text) || ASK_RE.test(text));
  }
}

function patternsOf(raw: string, minLength: number): RegExp[] {
  const forms = spokenForms(raw).filter(Boolean);
  if ((forms[0]?.length ?? 0) < minLength) return [];
  // "We will see" is not put to Will.
  return forms.map((form) => (HAS_CASE.test(form) ? capitalised(form) : wholeName(form, "i")));
}

/** A person answers to the full name and to the first one. */
function spokenForms(name: string): string[] {
  const [before = "", after = ""] = name
    .replace(/\([^)]*\)/g, " ")
    .split(",")
    .map((part) => part.trim());
  const [first = "", ...more] = before.split(/\s+/);
  const [next = ""] = /^[\p{L}\p{M}’'-]+/u.exec(after) ?? [];
  // A company's directory writes "Lima, Ana (External)".
  if (after && more.length === 0) return [`${after} ${before}`, next];
  // "Ana Lima, Sales" can't be told from "Lima Souza, Ana".
  return [before, first, next];
}

/** At the start of a sentence every word has a capital, so there the name needs a comma or "can you" after it. */
function capitalised(name: string): RegExp {
  const written = name.replace(/(?<!\p{L})\p{Ll}/gu, (letter) => letter.toUpperCase());
  const { source } = wholeName([written, name.toUpperCase()], "g");
  const follows = /\s*(?:[,?!.]|$)|\s(?:can|could|would|do|did|are|were|have) you\b/.source;
  return new RegExp(`${source}(?=${follows})|(?<=[\\p{L},;]\\s)${source}`, "u");
}
