/**
 * NAME     editing-arguments: rebuilds what the main window sends about an edit
 * PURPOSE  Malformed input never reaches the lane. The engine checks each change against the edit itself.
 */
import { isCount, isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { EditOp, StoryboardOp } from "#main/shared/video-wire.ts";
import {
  CUT_ID,
  INSERT_ID,
  MAX_OPS,
  MAX_PROPOSALS,
  MAX_WHY,
  PAUSE_MS,
} from "#page/lib/video-lane/edit-rules.ts";

const MAX_INDEX = 1_000_000;
const MAX_REVISION = 9999;
const CONTROLS = /[\u0000-\u001f\u007f]/; // eslint-disable-line no-control-regex

const isIndex = (value: unknown): value is number => isCount(value) && value < MAX_INDEX;

function plainWhy(value: unknown): string | null {
  if (typeof value !== "string" || CONTROLS.test(value)) return null;
  const why = value.trim();
  return why && Array.from(why).length <= MAX_WHY ? why : null;
}

const hasOnly = (op: UnknownRecord, fields: readonly string[]): boolean =>
  Object.keys(op).length === fields.length + 1 && fields.every((field) => Object.hasOwn(op, field));

function readOp(given: unknown): EditOp | null {
  if (!isRecord(given) || Object.getPrototypeOf(given) !== Object.prototype) return null;
  const { op, first, last, why, removal_id, keep_ms } = given;
  const isCut = typeof removal_id === "string" && CUT_ID.test(removal_id);
  switch (op) {
    case "cut_words":
    case "cut_sentences": {
      const reason = plainWhy(why);
      const isRange = isIndex(first) && isIndex(last) && last >= first;
      if (!hasOnly(given, ["first", "last", "why"]) || !isRange || !reason) return null;
      return { op, first, last, why: reason };
    }
    case "restore":
      return hasOnly(given, ["removal_id"]) && isCut ? { op, removal_id } : null;
    case "tighten_pause": {
      const isKept = isCount(keep_ms) && keep_ms >= PAUSE_MS.min && keep_ms <= PAUSE_MS.max;
      if (!hasOnly(given, ["removal_id", "keep_ms"]) || !isCut || !isKept) return null;
      return { op, removal_id, keep_ms };
    }
    default:
      return null;
  }
}

/** The transcript editor's changes. One that breaks a rule makes the whole list null. */
export function readPanelOps(given: unknown): EditOp[] | null {
  if (!Array.isArray(given) || given.length === 0 || given.length > MAX_OPS) return null;
  const ops = given.map(readOp);
  return ops.every((op) => op !== null) ? ops : null;
}

const STORY_OP = /^[a-z_]{1,24}$/;
const MAX_STORY_OPS = 40;
const MAX_STORY_TEXT = 80;
const MAX_STORY_FIELDS = 4;

const isPlain = (value: unknown): value is UnknownRecord =>
  isRecord(value) && Object.getPrototypeOf(value) === Object.prototype;
const isFlat = (value: unknown): boolean =>
  typeof value === "boolean" ||
  isNumber(value) ||
  (typeof value === "string" && value.length <= MAX_STORY_TEXT);

/** The engine knows which changes there are, and what each one needs. */
function isStoryOp(given: unknown): given is StoryboardOp {
  if (!isPlain(given) || typeof given["op"] !== "string" || !STORY_OP.test(given["op"]))
    return false;
  return Object.entries(given).every(([key, value]) => {
    if (!STORY_OP.test(key)) return false;
    if (!isPlain(value)) return isFlat(value);
    const fields = Object.entries(value);
    return (
      fields.length <= MAX_STORY_FIELDS &&
      fields.every(([name, field]) => STORY_OP.test(name) && isFlat(field))
    );
  });
}

/** The storyboard's changes. One of another form makes the whole list null. */
export function readStoryOps(given: unknown): StoryboardOp[] | null {
  if (!Array.isArray(given) || given.length === 0 || given.length > MAX_STORY_OPS) return null;
  return given.every(isStoryOp) ? structuredClone(given) : null;
}

/** The ids of the cutaways that were turned on. None is an answer, too. */
export function readInserts(given: unknown): string[] | null {
  const isId = (id: unknown): id is string => typeof id === "string" && INSERT_ID.test(id);
  const isList = Array.isArray(given) && given.length <= MAX_PROPOSALS && given.every(isId);
  return isList ? [...given] : null;
}

/** The revision that the editor showed. */
export function readBase(given: unknown): number | undefined {
  return isCount(given) && given >= 1 && given <= MAX_REVISION ? given : undefined;
}

/** The lane's answer, with only the named fields beside `ok`. */
export function answerOf(answer: unknown, fields: readonly string[] = []): UnknownRecord {
  const { ok, error, why, ...more } = isRecord(answer) ? answer : {};
  if (ok !== true) {
    const code = typeof error === "string" ? error : typeof why === "string" ? why : "unavailable";
    const { line } = more;
    return { ok: false, error: code, ...(typeof line === "string" && { line }) };
  }
  const named = fields.filter((field) => more[field] !== undefined);
  return { ok: true, ...Object.fromEntries(named.map((field) => [field, more[field]])) };
}

const OFFER_ID = /^[a-z\d][\w.:-]{0,95}$/i;
const SESSION_ID = /^[\w.:-]{1,128}$/;
const OUTCOME = /^[a-z]+(?:-[a-z]+)*$/;
const MAX_REASON = 64;

/** The card's word on how its offer ended. The Operator judges the steps itself. */
export function endedOf(given: unknown): UnknownRecord | null {
  const { offerId, sessionId, outcome, reason, via } = isRecord(given) ? given : {};
  if (typeof offerId !== "string" || !OFFER_ID.test(offerId)) return null;
  const isSession = typeof sessionId === "string" && SESSION_ID.test(sessionId);
  const isOutcome = typeof outcome === "string" && OUTCOME.test(outcome);
  return {
    offerId,
    sessionId: isSession ? sessionId : null,
    outcome: isOutcome ? outcome : "unknown",
    reason: typeof reason === "string" ? reason.slice(0, MAX_REASON) : null,
    via: via === "notch" ? "notch" : "card",
  };
}
