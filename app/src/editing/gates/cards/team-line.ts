/**
 * NAME     team-line: says who is working on a running edit, and on what
 * PURPOSE  The user reads "Your sound engineer is setting the voice level", not a stage's id.
 * SCOPE    teamLine while an edit runs, clipsLine while a pile of clips is read
 */
import { isRecord } from "#main/shared/values.ts";
import {
  forEditor,
  roleOfStage,
  stageIn,
  stageWords,
  type TeamRole,
} from "#page/lib/common/team-stages.ts";

const PEOPLE: Record<Exclude<TeamRole, "stylist">, string> = {
  director: "your creative director",
  analyst: "your assistant editor",
  editor: "your editor",
  operator: "your finishing editor",
  reviewer: "your producer",
};
const STYLISTS: readonly (readonly [RegExp, string])[] = [
  [stageIn("level loudness music duck mix"), "your sound engineer"],
  [stageIn("looks styles grade colour color"), "your colourist"],
  [stageIn("captions subtitles translate"), "your captioner"],
];
const STAGE_ID = /^[a-z\d][a-z\d-]{0,63}$/i;
const EDITOR_NAME = /^[\p{L}\p{N} .'’-]{1,30}$/u;

export function teamLine(given: unknown): string {
  const { stageId, role, eta_s, editorLabel } = isRecord(given) ? given : {};
  if (typeof stageId !== "string" || !STAGE_ID.test(stageId)) {
    return withTimeLeft("Your team is on it", eta_s);
  }
  const person = personOf(roleOfStage(stageId, role), stageId);
  const editor =
    typeof editorLabel === "string" && EDITOR_NAME.test(editorLabel) ? editorLabel : null;
  const words = forEditor(stageWords(stageId) ?? "", editor);
  const doing = words ? words.charAt(0).toLowerCase() + words.slice(1) : "on it";
  return withTimeLeft(`${person.charAt(0).toUpperCase()}${person.slice(1)} is ${doing}`, eta_s);
}

export function clipsLine(eta_s?: unknown): string {
  return withTimeLeft("Your assistant editor is going through them", eta_s);
}

/** The stylist is three people, by what the stage works on. */
export function personOf(role: TeamRole, stageId: string): string {
  if (role !== "stylist") return PEOPLE[role];
  const id = stageId.toLowerCase();
  return STYLISTS.find(([stages]) => stages.test(id))?.[1] ?? PEOPLE.editor;
}

/** Returns null when there is nothing to say. */
export function leftWords(seconds: unknown): string | null {
  if (typeof seconds !== "number" || !Number.isFinite(seconds) || seconds <= 0) return null;
  return seconds < 60
    ? "under a minute left"
    : `about ${Math.max(1, Math.round(seconds / 60))} min left`;
}

function withTimeLeft(line: string, seconds: unknown): string {
  const left = leftWords(seconds);
  return left ? `${line} · ${left}` : line;
}
