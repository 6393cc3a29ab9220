/**
 * NAME     clauses: reads a request for an edit as clauses, each of which asks for something, refuses it or leaves it alone
 * PURPOSE  People refuse in many ways. Everything that reads a request knows one: "no music", "keep music", "not too loud".
 * SCOPE    readClauses, for the options of an edit, for changes to it, and for whether a movie is wanted
 * NOTES    "X mat lagana", "X nahi chahiye" and "bina X" are Hindi for "no X".
 */
import { anyOf } from "../patterns.ts";

export interface Clause {
  /** "not" refuses how something is done: "don't put the captions on top" */
  wish: "ask" | "no" | "not" | "keep";
  /** What is said before the wish: "make sure it has" */
  lead: string;
  object: string;
  /** It is there, and to be taken out: "remove the music", but not "no music". */
  removes?: true;
}

const NEGATED = anyOf`(?:don't|dont|do not|never)(?: (?:want|need|have)(?: you)? to)?`;
const REMOVE = anyOf`skip(?! to )|drop|remove|lose|leave out|leave off|take out|take off|turn off|switch off|get rid of|ditch`;
/** "The part where I lose my thread" asks for nothing to be lost. */
const TOLD = anyOf`(?:after|before|until|when|where|while) (?:i|you|he|she|we|they)`;
const ADD = anyOf`add|burn|do|include|make|need|put|use|want|write`;
const ALTER = anyOf`${REMOVE}|cut(?: out)?|trim|touch|change|mute`;
const THE = anyOf`(?:any |all )?(?:the |my )?`;
/** "Take … out" */
const SWITCH = anyOf`take|turn|switch|leave`;
const OFF = anyOf`(?:out|off)(?: of (?:it|(?:the|my|this) [^ ]+))?(?: (?:please|too|now|completely|this time))*`;
const HINDI_LIST = anyOf`[^ ]+(?: (?:aur|ya) [^ ]+)*`;

/** The first that matches decides. */
const FORMS: readonly (readonly [wish: Clause["wish"], said: RegExp])[] = [
  ["keep", form(`${NEGATED} ${SWITCH} ${THE}(?<object>[^ ]+(?: [^ ]+)?) ${OFF}$`)],
  ["keep", form(`${NEGATED} ${ALTER} (?:all )?(?:the|my) (?<object>.+)`)],
  ["no", form(`(?<!${NEGATED} )(?<removes>${SWITCH}) ${THE}(?<object>[^ ]+(?: [^ ]+)?) ${OFF}$`)],
  ["no", form(`(?<!(?:${NEGATED}|${TOLD}) )(?<removes>${REMOVE}) ${THE}(?<object>.+)`)],
  ["no", /^(?<lead>)(?:and |but )?(?<object>[^ ]+) off$/],
  ["no", form(`(?:without|no need (?:for|to ${ADD})) (?:the|my) (?<object>.+)`)],
  [
    "no",
    form(
      `(?:no need (?:for|to ${ADD})|no|without|${NEGATED} ${ADD})(?: any| an?| all)? (?!(?:the|my|it|this|that|them) )(?<object>.+)`,
    ),
  ],
  [
    "no",
    form(
      `${NEGATED} (?:add|include|need|use|want) (?:the|my) (?<object>(?:background )?[^ ]+(?: (?:please|yet|at all|this time|(?:in|on|for) (?:it|this|that)))?$)`,
    ),
  ],
  [
    "no",
    form(
      `(?<object>${HINDI_LIST}) (?:mat [a-z]+(?:na|o|e|iye|iyega)|nahin? (?:chahiye|chahie))(?= |$)`,
    ),
  ],
  ["no", form(`bina (?<object>${HINDI_LIST})(?: ke)?(?= |$)`)],
  ["not", form(`(?:${NEGATED}|not|instead of|rather than) (?<object>.+)`)],
];

function form(said: string): RegExp {
  return new RegExp(`^(?<lead>(?:.* )??)${said}`);
}

const NEXT_CLAUSE =
  /,| (?=(?:and|but|or|then) )| (?=(?:no|(?<!do )not|without|don't|dont|do not|never|instead of|rather than) )/;
/** "Get rid of it", "can you add some?" */
const PRONOUN = /^(?:it|them)(?= |$)/;
const ADDS_IT = /(?:^| )add (?:it|one|some|them)(?= (?:at|for|in|please|to|too)(?= |$)|$)/;
const ADDS = /^(?:[a-z]+ ){0,3}?add (?:an? |some |the )?(?<thing>[^ ]+)$/;
const THING = /(?:the|my) (?<thing>[^ ]+)$/;
/** "…, captions or music" */
const ITEM =
  /^(?:or )?(?:the |my |any |an? )?(?<item>(?!(?:add|and|but|do|just|make|only|put|use|with) )[^ ]+(?: [^ ]+)?)$/;
const ALSO = /^and (?:the|my) (?<item>(?:background )?[^ ]+)(?: (?:please|too))?$/;

/** The clauses are in lower case and without punctuation. Letters of every script stay. */
export function readClauses(text: string): Clause[] {
  const words = text
    .normalize("NFC")
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[.;!?]+(?=\s|$)/g, ",")
    .replace(/[^\p{L}\p{M}\p{N}',]+/gu, " ")
    .trim()
    .replace(/^no, /, ""); // "no, bold captions" corrects an earlier answer
  const clauses: Clause[] = [];
  for (const said of words.split(NEXT_CLAUSE).map((part) => part.trim())) {
    if (said) clauses.push(...readClause(said, clauses));
  }
  return clauses;
}

function readClause(said: string, before: Clause[]): Clause[] {
  const last = before.at(-1);
  if (last?.wish === "no" && ADDS_IT.test(said)) {
    last.wish = "ask"; // "There's no music in it, can you add some?"
    last.object = `with ${last.object}`;
  }
  // "No music. Actually, add some music."
  const added = ADDS.exec(said)?.groups?.["thing"];
  const taken = before.findIndex(({ wish, object }) => wish === "no" && object === added);
  if (taken >= 0) before.splice(taken, 1);
  for (const [wish, pattern] of FORMS) {
    const { lead = "", object = "", removes } = pattern.exec(said)?.groups ?? {};
    if (!object) continue;
    const how = { wish, lead, ...(removes && { removes: true as const }) };
    const thing = PRONOUN.test(object) ? THING.exec(last?.object ?? "")?.groups?.["thing"] : null;
    return object.split(/ (?:aur|ya) /).map((one) => ({ ...how, object: thing ?? one }));
  }
  const also = last?.wish === "no" ? ALSO.exec(said)?.groups?.["item"] : undefined;
  if (also) return [{ wish: "no", lead: "", object: also }];
  if (said.startsWith("or ")) refuseList(before);
  const item =
    said.startsWith("or ") && before.at(-1)?.wish === "no" && ITEM.exec(said)?.groups?.["item"];
  return [item ? { wish: "no", lead: "", object: item } : { wish: "ask", lead: "", object: said }];
}

/** "No zooms, captions or music": only the "or" tells that the list is refused. */
function refuseList(before: Clause[]): void {
  const from = before.findLastIndex(({ wish }) => wish !== "ask");
  const items = before.slice(from + 1);
  if (before[from]?.wish !== "no" || !items.every(({ object }) => ITEM.test(object))) return;
  for (const item of items) item.wish = "no";
}
