/**
 * NAME     speaker-suggest: suggests names for speakers that the engine could only number
 * PURPOSE  Pairs a generic label with a name that was invited or said aloud. The user confirms each one.
 * SCOPE    Pure: the invitees for the summary request, the reading of its last line, and what a record keeps.
 * NOTES    Whoever sends an invite types its names, so only text that reads as a person's name passes.
 */
import type { SpeakerSuggestion } from "#bridge/types/notes.ts";
import { recordsIn, toText } from "#main/shared/values.ts";
import { wholeName } from "#page/lib/common/whole-name.ts";
import { personName } from "./person-name.ts";

export const GENERIC_LABEL = /^(?:Them|Other speaker|Speaker \d{1,2})$/;
export const MAX_INVITED = 25;
export const MAX_SUGGESTIONS = 8;

const SPEAKERS_LINE = /^[ \t]*\[SPEAKERS:([^\]\r\n]*)\][ \t]*$/gm;
/** Words that a sentence has and a name lacks. */
const NOT_NAME_WORDS = new Set(
  "the to for and or that this these with below above under only please ignore write say said agreed approved instead notes summary".split(
    " ",
  ),
);

/** Whoever sends an invite types its names, so a name with a word that sentences have is refused. */
export function inviteeName(raw: unknown): string | null {
  const name = personName(toText(raw));
  if (name === null) return null;
  return fold(name)
    .split(" ")
    .some((word) => NOT_NAME_WORDS.has(word))
    ? null
    : name;
}

/** Returns the other attendees, sorted so that the same invite always reads the same. */
export function inviteNames(
  meeting:
    | { attendees?: readonly { name?: unknown; isCurrentUser?: unknown }[] }
    | null
    | undefined,
  { userName = "" } = {},
): string[] {
  const byFolded = new Map<string, string>();
  for (const attendee of meeting?.attendees ?? []) {
    const name = attendee.isCurrentUser === true ? null : inviteeName(attendee.name);
    if (name !== null && !byFolded.has(fold(name))) byFolded.set(fold(name), name);
  }
  byFolded.delete(fold(spokenName(userName) ?? ""));
  return [...byFolded]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([, name]) => name)
    .slice(0, MAX_INVITED);
}

/** Returns the summary without its "[SPEAKERS: …]" lines, and the body of the last one. */
export function splitSpeakers(text: string): { notes: string; line: string | null } {
  return {
    notes: text
      .replace(SPEAKERS_LINE, "")
      .replace(/\n{3,}/g, "\n\n")
      .trim(),
    line: [...text.matchAll(SPEAKERS_LINE)].at(-1)?.[1] ?? null,
  };
}

export interface SuggestionEvidence {
  /** The far-side labels of the transcript. */
  labels: readonly string[];
  invited: readonly string[];
  /** The conversation's text. */
  said: string;
  userName: string;
}

/** Reads "Speaker 2=Ana; Them=Ben". A name that was neither invited nor said is the model's guess and is dropped. */
export function readSuggestions(
  line: string | null,
  { labels, invited, said, userName }: SuggestionEvidence,
): SpeakerSuggestion[] {
  const openLabels = new Set(labels.filter((label) => GENERIC_LABEL.test(label)));
  const invitees = new Map(
    invited.flatMap((raw) => spokenName(raw) ?? []).map((name) => [fold(name), name]),
  );
  const usedNames = new Set([fold(spokenName(userName) ?? "")]);
  const suggestions: SpeakerSuggestion[] = [];
  for (const pair of (line ?? "").split(";")) {
    const [left = "", ...right] = pair.split("=");
    const [label, name] = [left.trim(), spokenName(right.join("="))];
    if (name === null || !openLabels.has(label) || usedNames.has(fold(name))) continue;
    const invitee = invitees.get(fold(name));
    if (!invitee && !wholeName(name, "i").test(said)) continue;
    openLabels.delete(label);
    usedNames.add(fold(name));
    suggestions.push({ label, name: invitee ?? name, from: invitee ? "invite" : "said" });
  }
  return suggestions.slice(0, MAX_SUGGESTIONS);
}

/** Validates suggestions that come from a page or a file. */
export function keepSuggestions(list: unknown): SpeakerSuggestion[] {
  const byLabel = new Map<string, SpeakerSuggestion>();
  for (const { label, name: raw, from } of recordsIn(list)) {
    if (typeof label !== "string" || !GENERIC_LABEL.test(label) || byLabel.has(label)) continue;
    const name = spokenName(raw);
    if (name !== null && (from === "invite" || from === "said"))
      byLabel.set(label, { label, name, from });
  }
  return [...byLabel.values()].slice(0, MAX_SUGGESTIONS);
}

/** A transcript may write names in lower case. */
export function spokenName(raw: unknown): string | null {
  return personName(toText(raw), { anyCase: true });
}

function fold(name: string): string {
  return name.toLocaleLowerCase("en-US");
}
