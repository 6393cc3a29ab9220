/**
 * NAME     revision-target: decides which edit a change is about
 * PURPOSE  A change goes to the edit whose project is in front, or else to the one that it names, or to
 *          the one just delivered.
 * NOTES    A project that no record knows is never guessed at.
 */
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";

export const RECENT_MS = 24 * 60 * 60 * 1000;

export type RevisionTarget =
  | { kind: "revision"; runId: string; by: "front" | "recent" }
  | { kind: "new"; why: "start-over" | "unknown-project" | "no-edit" | "not-recent" };

const TAG = /\(Ottervale r(\d{1,4})\)/;
const LEAD_INS = "and|also|now|okay|ok|actually|so|can you|could you|please|just|let's";
const START_OVER = new RegExp(
  `^(?:(?:${LEAD_INS})\\s)*(?:start over|start again|from scratch|a new edit|new edit|a fresh edit|` +
    "a different video|another video|edit another)\\b",
);

interface Delivered {
  runId: string;
  project: string;
  deliveredAt: number;
}

export function revisionTarget(given: unknown): RevisionTarget {
  const { words, front, runs, now, recentMs } = isRecord(given) ? given : {};
  if (START_OVER.test(folded(words))) return { kind: "new", why: "start-over" };

  const delivered = Array.isArray(runs) ? runs.flatMap((run) => deliveredRun(run) ?? []) : [];
  if (typeof front === "string" && projectRevision(front) !== null) {
    const [shown] = delivered
      .filter(({ project }) => namesProject(front, project))
      .toSorted((a, b) => b.project.length - a.project.length);
    return shown
      ? { kind: "revision", runId: shown.runId, by: "front" }
      : { kind: "new", why: "unknown-project" };
  }
  if (delivered.length === 0) return { kind: "new", why: "no-edit" };
  if (!isNumber(now)) return { kind: "new", why: "not-recent" };
  const window = isNumber(recentMs) && recentMs > 0 ? recentMs : RECENT_MS;
  const recent = delivered
    .filter(({ deliveredAt }) => deliveredAt <= now && now - deliveredAt < window)
    .toSorted((a, b) => b.deliveredAt - a.deliveredAt);
  const target = recent.find(({ project }) => namesEdit(words, project)) ?? recent[0];
  return target
    ? { kind: "revision", runId: target.runId, by: "recent" }
    : { kind: "new", why: "not-recent" };
}

/** Returns the revision that a project's or window's title names, or null. */
export function projectRevision(title: unknown): number | null {
  const [, digits] = TAG.exec(typeof title === "string" ? title : "") ?? [];
  return Number(digits) || null;
}

/** "C0004 (Ottervale r1)" is not named by "XC0004 (Ottervale r1)". */
export function namesProject(title: string, project: string): boolean {
  for (let at = title.indexOf(project); at !== -1; at = title.indexOf(project, at + 1)) {
    if (!/[\p{L}\p{N}]$/u.test(title.slice(0, at))) return true;
  }
  return false;
}

const MOVIE_WORDS: ReadonlySet<string> = new Set(["video", "movie", "film", "edit", "recording"]);
/** Words before a movie word that name no edit, as in "my last video", "add it to video" or "make video shorter". */
const NO_NAMES: ReadonlySet<string> = new Set(
  (
    "the this that my our your new old last latest first second next previous other same whole entire " +
    "full short shorter long longer final finished a an as at from in into of on to for with and " +
    "make edit cut trim export"
  ).split(" "),
);

/** "Shorten my boats video" names "Boats & tea (Ottervale r1)". "Make it a music video" names no edit. */
export function namesEdit(words: unknown, project: string): boolean {
  const name = new Set(wordsOf(project.replace(TAG, "")));
  const said = wordsOf(typeof words === "string" ? words : "");
  return said.some((word, at) => {
    const isName = MOVIE_WORDS.has(said[at + 1] ?? "") && name.has(word) && !NO_NAMES.has(word);
    return isName && !/^an?$/.test(said[at - 1] ?? "");
  });
}

const wordsOf = (text: string): string[] =>
  text
    .normalize("NFC")
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

function deliveredRun(run: unknown): Delivered | null {
  if (!isRecord(run)) return null;
  const { runId, state, project, deliveredAt }: UnknownRecord = run;
  const isDelivered = state === "delivered" || state === "delivered-with-gaps";
  if (!isDelivered || typeof runId !== "string" || typeof project !== "string" || !project)
    return null;
  return { runId, project, deliveredAt: isNumber(deliveredAt) ? deliveredAt : Infinity };
}

function folded(words: unknown): string {
  return (typeof words === "string" ? words : "")
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^a-z0-9'\s-]/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}
