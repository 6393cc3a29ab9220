/**
 * NAME     read-reply: finds the steps or the question in the model's reply
 * PURPOSE  The reply is text from outside, with or without words around its JSON.
 * SCOPE    readSteps, extractQuestion and proposedKey; pure
 */
import { isRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { KEY_NAMES, MOD_NAMES } from "../key-table.ts";

const QUESTION_MAX = 200;
const LIST_FIELDS = ["steps", "actions", "plan"] as const;
const KEY_VERBS: ReadonlySet<unknown> = new Set(
  (
    "press key keys hotkey shortcut chord keypress keystroke " +
    "press_key hold_key hold key_down key_up"
  ).split(" "),
);
const NESTED_MAX = 4;

/** Returns null if the reply holds no list of steps. */
export function readSteps(reply: string): unknown[] | null {
  const record = parsedBetween(reply, "{", "}");
  const isRecordFirst = reply.indexOf("{") < (reply.indexOf("[") + 1 || Infinity);
  if (isRecordFirst && isRecord(record)) {
    const list = LIST_FIELDS.map((field) => record[field]).find(Array.isArray);
    return list ?? (typeof record["verb"] === "string" ? [record] : null);
  }
  const list = parsedBetween(reply, "[", "]");
  return Array.isArray(list) ? list : null;
}

/** What the model asks the user, as one line. */
export function extractQuestion(reply: string): string | null {
  const record = parsedBetween(reply, "{", "}");
  const question = isRecord(record) ? record["question"] : null;
  if (typeof question !== "string") return null;
  const line = question
    .replace(/\p{Cc}/gu, " ")
    .replace(/\s+/g, " ")
    .trim();
  return cutText(line, QUESTION_MAX).trim() || null;
}

function parsedBetween(text: string, open: string, close: string): unknown {
  const [start, end] = [text.indexOf(open), text.lastIndexOf(close)];
  if (start < 0 || end < start) return null;
  try {
    return JSON.parse(text.slice(start, end + 1));
  } catch {
    return null;
  }
}

/** Whether a reply proposes a key press anywhere, in any spelling. */
export function proposedKey(raw: unknown, depth = 0): boolean {
  if (depth > NESTED_MAX) return false;
  if (Array.isArray(raw)) return raw.some((item) => proposedKey(item, depth + 1));
  if (!isRecord(raw)) return false;
  const { verb, keys, key } = raw;
  return (
    (typeof verb === "string" && KEY_VERBS.has(verb.trim().toLowerCase())) ||
    namesKey(keys) ||
    namesKey(key) ||
    LIST_FIELDS.some((field) => Array.isArray(raw[field]) && proposedKey(raw[field], depth + 1))
  );
}

function namesKey(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(namesKey);
  if (typeof value !== "string") return false;
  const words = value
    .toLowerCase()
    .split(/[\s+-]+/)
    .filter(Boolean);
  return words.length > 0 && words.every((word) => KEY_NAMES.has(word) || MOD_NAMES.has(word));
}
