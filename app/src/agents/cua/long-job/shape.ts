/**
 * NAME     shape: whether a task is a long job, for how long, and what it works through
 * PURPOSE  A task that takes longer than one run gets a card with its time and its credit limit first.
 * SCOPE    jobShape; pure. Words in English only. It starts nothing and grants nothing.
 */
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { withoutMessage } from "#main/shared/message-content.ts";
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { JOB_LIMITS } from "./limits.ts";

const MINUTE_MS = 60_000;

export const JOB_SHAPE = {
  /** A shorter time is within one run. */
  minBoxMs: JOB_LIMITS.minBoxMs,
  defaultBoxMs: 30 * MINUTE_MS,
  continuousBoxMs: 60 * MINUTE_MS,
  maxItems: JOB_LIMITS.maxItems,
  itemChars: JOB_LIMITS.itemChars,
  minListed: 3,
  minCount: 6,
  minSteps: 4,
} as const;

export interface JobShape {
  job: boolean;
  why?: "duration" | "continuous" | "list" | "count" | "go-through" | "steps" | "apps";
  boxMs: number;
  items?: string[];
  count?: number;
}

/** `front`: the app in which the task was said. */
export function jobShape(task: unknown, front = ""): JobShape {
  const text = toText(task).normalize("NFKC").trim();
  const { maxItems, itemChars, defaultBoxMs, continuousBoxMs, minSteps } = JOB_SHAPE;
  if (!text) return { job: false, boxMs: defaultBoxMs };

  const items = listedItems(text)
    ?.slice(0, maxItems)
    .map((item) => cutText(item, itemChars));
  const work = withoutMessage(text);
  const count = items?.length ?? statedCount(work) ?? undefined;
  const listed = { ...(items && { items }), ...(count && { count }) };
  const job = (
    why: JobShape["why"],
    boxMs: number = defaultBoxMs,
    more: object = {},
  ): JobShape => ({
    job: true,
    ...(why && { why }),
    boxMs: clamp(boxMs, JOB_LIMITS.minBoxMs, JOB_LIMITS.maxBoxMs),
    ...more,
  });

  const stated = STEADY_RE.test(work) ? statedDuration(work) : null;
  if (stated !== null) return job("duration", stated, listed);
  if (STEADY_RE.test(work) && CONTINUOUS_RE.test(work))
    return job("continuous", continuousBoxMs, listed);
  if (items) return job("list", defaultBoxMs, listed);
  if (count) return job("count", defaultBoxMs, { count });
  if (GO_THROUGH_RE.test(text)) return job("go-through");
  if (text.split(THEN_RE).length >= minSteps) return job("steps");
  return needsTwoApps(text, front) ? job("apps") : { job: false, boxMs: defaultBoxMs };
}

/**
 * Orders for work that goes on for as long as it is given. In others, such as "turn wifi off for an hour" and "look for a room
 * for two hours", the time belongs to a thing.
 */
const STEADY_RE =
  /(?<=^|[,.;:!?] |\b(?:and|then|please|now|help me|let['’]s|(?:you|want|need|like|minutes|hours?)(?: to)?) )(?:sort|tidy|clean|organi[sz]e|research|browse|monitor|review|answer|apply|collect|gather|click|label|tag|rename|archive|continue|carry on|spend|work on|keep (?:on )?\w+ing|(?:go|look|work|search|read) through|(?:look|search|hunt) for (?!an? ))\b/iu;
const CONTINUOUS_RE =
  /\b(?:until i(?:’|')?m? ?(?:say|tell|stop|come|am|get|back)|non-?stop|continuously|for as long as|(?:all|the whole) (?:day|morning|afternoon|evening))\b|\bkeep (?:on )?(?!going\b)(?:check|work|watch|sort|tidy|answer|apply|look|fill|add)\w*ing\b/iu;
const GO_THROUGH_RE =
  /\b(?:one by one|one at a time|one after (?:the other|another)|(?:go|work) through (?:all|each|every|the list|my list)|for each (?:of|one|row|file|name))\b/iu;
const THEN_RE = /\b(?:and then|then|after that|afterwards|finally)\b/iu;

// ---- time -----------------------------------------------------------------------------------------------------------

const NUMBER_WORDS =
  "one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen twenty".split(
    " ",
  );
const TENS = new Map([
  ["thirty", 30],
  ["forty", 40],
  ["forty-five", 45],
  ["fifty", 50],
  ["sixty", 60],
  ["ninety", 90],
]);
const NUMBER = `(\\d+(?:\\.\\d+)?|${[...TENS.keys()].toReversed().join("|")}|${NUMBER_WORDS.toReversed().join("|")})`;
const LEAD =
  "\\b(?:for|spend|take|over|during) (?:up to |about |around |the next |another |at most |the )*";
const HALF_HOUR_RE = new RegExp(`${LEAD}half an hour\\b`, "iu");
const HOUR_RE = new RegExp(`${LEAD}(?:(?:an|one) )?hour\\b(?! and)`, "iu");
const DURATION_RE = new RegExp(`${LEAD}${NUMBER}[ -](h(?:ours?|rs?)?|min(?:ute)?s?)\\b`, "iu");

/** Returns the time in ms for which the task asks to work, or null. */
export function statedDuration(text: string): number | null {
  const [, amount = "", unit = ""] = DURATION_RE.exec(text) ?? [];
  const minutes = HALF_HOUR_RE.test(text)
    ? 30
    : HOUR_RE.test(text)
      ? 60
      : numberOf(amount) * (/^h/iu.test(unit) ? 60 : 1);
  return minutes * MINUTE_MS >= JOB_SHAPE.minBoxMs ? minutes * MINUTE_MS : null;
}

function numberOf(word: string): number {
  const key = word.toLowerCase();
  return Number(key) || (TENS.get(key) ?? NUMBER_WORDS.indexOf(key) + 1);
}

// ---- what it works through ------------------------------------------------------------------------------------------

const BULLET_RE = /^(?:[-*•]|\d{1,3}[.)])\s+(\S.*)$/u;
const ITEM_WORDS_MAX = 8;
/** What follows is a text to write, not a list. */
const SAID_RE =
  /\b(?:type|say(?:s|ing)?|reply(?:ing)?|answer|tell|write (?:this|that|back|an?)|tweet|post|note|poll|heading|title|subject|caption)\b|^(?:please )?(?:text|message|e-?mail) (?!(?:these|those|each|all|every\w*|my|the) )/iu;

/** The same text or act for each of them: "write an email to each of these: …". */
const FOR_EACH_RE = /\b(?:to|for) each\b|\b(?:to|for|post) (?:these|those)\b/iu;

/** Returns a bulleted list, or the names after the last colon. */
export function listedItems(text: string): string[] | null {
  const bullets = text.split(/\r?\n/u).flatMap((line) => BULLET_RE.exec(line.trim())?.[1] ?? []);
  if (bullets.length >= JOB_SHAPE.minListed) return bullets.map((item) => item.trim());

  const line = text.replace(/\s+/gu, " ").trim();
  const colon = line.lastIndexOf(": "); // not that of a time
  const before = line.slice(0, colon);
  if (colon < 0 || (SAID_RE.test(before) && !FOR_EACH_RE.test(before))) return null;
  const parts = line
    .slice(colon + 1)
    .replace(/[.!]+$/u, "")
    .split(/\s*,\s*|\s+and\s+/iu)
    .map((part) => part.trim())
    .filter(Boolean);
  const areNames = parts.every((part) => part.split(" ").length <= ITEM_WORDS_MAX);
  return parts.length >= JOB_SHAPE.minListed && areNames ? parts : null;
}

/** An act that is done to each of them anew. "Scroll down 10 pages" and "attach these 8 photos" are one act. */
const COUNT_RE =
  /\b(?:rename|reply to|respond to|answer|enter|write|draft|translate|check|review|summari[sz]e|edit|correct|fix|update|convert|label|tag|fill (?:in|out)|(?:go|look|work) through|apply (?:to|for)|call|e-?mail|message|invite) (?:(?:all|the|these|those|my|our|top|first|last|next) )*(\d{1,6}) (?:\w+ ){0,2}?(?:rows|files|photos|pictures|images|e-?mails|messages|letters|invoices|receipts|contacts|people|guests|names|entries|records|items|products|pages|forms|cards|tasks|notes|links|tickets|orders|leads|companies|jobs)\b/iu;
/** "The 2025 photos" */
const YEAR_RE = /^(?:199\d|200[1-9]|20[1-3]\d)$/;
/** "Enter 2020 rows": these are not named by their year, unless a word says which: "the 2020 guests". */
const COUNTED_RE =
  /(?<!\b(?:the|this|these|those|all|every|my|our|your|their|from|of|in|for) )\b\d{4} (?:rows|names|people|contacts|guests|leads|companies)\b/iu;

function statedCount(text: string): number | null {
  const [, number = ""] = COUNT_RE.exec(text) ?? [];
  const isYear = YEAR_RE.test(number) && !COUNTED_RE.test(text);
  const count = isYear ? 0 : Number(number);
  return count >= JOB_SHAPE.minCount ? Math.min(count, JOB_SHAPE.maxItems) : null;
}

/** What a message is about, or whom it is from, is no place to work in: "remind me to email Sam". */
const ASIDE_RE =
  /(?<=\bremind me )(?:to|about)\b.*|\b(?:called|named|titled|saying) \w+|(?<=(?:^|\b(?:and|then|please) |, )(?:tell|ask|message|text|reply to|e-?mail) (?:[\w'-]+ ){1,3})about\b.*?(?=[,.;]| and\b| then\b|$)|(?<=\b(?:e-?mails?|messages?|receipts?|invoices?) )from \w+|\b(?!the\b)\w+ (?=(?:meeting|call|link|invite)\b)|(?<=^(?:please )?(?:download|install|update|uninstall|delete) )\w+/giu;

function needsTwoApps(text: string, front: string): boolean {
  return openPermit(text.replace(ASIDE_RE, " "), { front })?.twoApps === true;
}
