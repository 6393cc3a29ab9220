/**
 * NAME     template-forms: what the video engine asks of a catalog, and how a template is told to it
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import { plain, wordsOf } from "./plain-text.ts";
import type { CatalogControl, CatalogTemplate, ControlState } from "./types.ts";

/** Only in these states may a value be written to a control's key. */
export const VALUE_STATES: ReadonlySet<ControlState> = new Set(["used", "round-trip"]);
/**
 * Also lets candidates through: they are told to the engine, though VALUE_STATES doesn't allow a
 * value to be written to them.
 */
const CONTROL_OUT: ReadonlySet<ControlState> = new Set(["candidate", "used", "round-trip"]);
/**
 * Needs at least one number after the prefix: "9999/1/2" fits, "9999" alone doesn't.
 */
export const KEY_RE = /^9999(?:\/\d{1,12})+$/;
export const COMMAND_ID_RE = /^[A-Za-z][\w.:-]{0,119}$/;

export interface CatalogRequest {
  words: ReadonlySet<string>;
  kinds: ReadonlySet<string>;
  uids: ReadonlySet<string>;
  commands: ReadonlySet<string>;
}

const KIND = /^(?:title|effect|generator|transition)$/;
/**
 * Accepts only paths that start with "~/" or ".../", so an absolute path never gets into a
 * request.
 */
const UID = /^(?:~|\.\.\.)\/\P{Cc}{1,1000}$/u;
const MAX_CONTROLS = 400;

/**
 * Takes input of any shape without throwing. What doesn't fit is dropped, and a missing field
 * becomes an empty set, which matches nothing.
 */
export function requestOf(given: unknown): CatalogRequest {
  const { words, kinds, uids, commands } = isRecord(given) ? given : {};
  return {
    words: wordsOf(typeof words === "string" ? words : ""),
    kinds: matching(kinds, KIND, 4),
    uids: matching(uids, UID, 64),
    commands: matching(commands, COMMAND_ID_RE, 64),
  };
}

function matching(given: unknown, pattern: RegExp, max: number): ReadonlySet<string> {
  const list: readonly unknown[] = Array.isArray(given) ? given : [];
  const texts = list.filter((one): one is string => typeof one === "string" && pattern.test(one));
  // Repeats are removed before the cut, so that they don't use up places: with a limit of 4, five
  // copies of "title" and one "effect" keep both.
  return new Set([...new Set(texts)].slice(0, max));
}

/** The higher, the sooner a template is told. */
export function priorityOf(template: CatalogTemplate, request: CatalogRequest): number {
  const { uid, kind, name, pack, category, controls } = template;
  // A missing pack or category joins as empty text. The set counts a word once, however many of
  // the three fields hold it.
  const words = wordsOf([name, pack, category].join(" "));
  return (
    (uid && request.uids.has(uid) ? 1000 : 0) +
    (controls.some(({ verified }) => VALUE_STATES.has(verified)) ? 500 : 0) +
    (request.kinds.has(kind) ? 50 : 0) +
    100 * [...words].filter((word) => request.words.has(word)).length
  );
}

/**
 * The short form, which templateFull also builds on. A category equal to the pack is left out as
 * it would tell nothing new.
 */
export function templateSummary(template: CatalogTemplate) {
  const { kind, uid, uid_seen, name, source, controls, fonts_missing } = template;
  const pack = plain(template.pack, 120);
  const category = plain(template.category, 120);
  const fonts = (fonts_missing ?? []).map((font) => plain(font, 120)).filter(Boolean);
  return {
    kind,
    uid,
    name: plain(name, 120) || "(unnamed)",
    source,
    ...(pack ? { pack } : {}),
    ...(category && category !== pack ? { category } : {}),
    verified: "static" as const,
    controls_total: controls.length,
    detail: "summary" as "summary" | "full",
    ...(uid_seen === "derived" ? { uid_seen } : {}),
    ...(fonts.length > 0 ? { fonts_missing: fonts.slice(0, 8) } : {}),
  };
}

export function templateFull(template: CatalogTemplate) {
  const { controls } = template;
  // Only 64 lower-case hex digits pass the test below. Any other value leaves the field out.
  const sha = template.file_sha ?? "";
  // Filters before the cut, so controls that can't be told take none of the 400 places.
  const listed = controls
    .filter(({ key, verified }) => key && KEY_RE.test(key) && CONTROL_OUT.has(verified))
    .slice(0, MAX_CONTROLS);
  // Later fields win, so `detail` has to follow the spread to replace "summary".
  // `controls_unkeyed` counts every control not listed, whether for its key, its state or the
  // limit.
  return {
    ...templateSummary(template),
    detail: "full" as const,
    ...(/^[\da-f]{64}$/.test(sha) ? { file_sha: sha } : {}),
    controls: listed.map(controlOut),
    controls_unkeyed: controls.length - listed.length,
  };
}

/**
 * Choices that clean to "" are removed before the first 12 are taken. A default that isn't a
 * number is left out.
 */
function controlOut(control: CatalogControl) {
  const choices = (control.choices ?? []).map((choice) => plain(choice, 40)).filter(Boolean);
  return {
    name: plain(control.name, 80) || "(unnamed)",
    key: control.key,
    verified: control.verified,
    ...(isNumber(control.default) ? { default: control.default } : {}),
    ...(choices.length > 0 ? { choices: choices.slice(0, 12) } : {}),
  };
}
