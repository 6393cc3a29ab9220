/**
 * NAME     speaker-rename: gives a far-side speaker a new name in a discussion
 * PURPOSE  The turns, the summary and the suggestions change together.
 * SCOPE    Exports SpeakerRename. Only renameTurns changes its argument.
 * NOTES    Nobody is renamed from or to "You": the user could no longer be told from the others.
 */
import type { SpeakerSuggestion } from "#bridge/types/notes.ts";
import { cutText } from "../common/cut-text.ts";
import { wholeName } from "../common/whole-name.ts";

const MAX_NAME = 100;
const OWN_LABEL = "You";

interface SpokenTurn {
  channel: string;
  speaker: string;
}

interface NamedRecord {
  transcript: readonly SpokenTurn[];
  aiNotes: string;
  speakerSuggestions?: SpeakerSuggestion[];
}

export const SpeakerRename = Object.freeze({
  MAX_NAME,
  OWN_LABEL,
  cleanName,
  isOwnLabel,
  isOneVoice,
  canRename,
  renameTurns,
  renameInText,
  renameRecord,
  withoutSuggestion,
  dismissRecord,
  speakersOf,
});

function cleanName(name: string): string {
  return cutText(name.replace(/\s+/g, " ").trim(), MAX_NAME);
}

function isOwnLabel(label: string): boolean {
  return cleanName(label).toLowerCase() === OWN_LABEL.toLowerCase();
}

/** "Them" and "Other speaker" stand for many voices. */
function isOneVoice(label: string): boolean {
  return !/^(?:Them|Other speaker)$/.test(label);
}

function canRename(from: string, to: string): boolean {
  const name = cleanName(to);
  return from !== "" && name !== "" && name !== from && !isOwnLabel(from) && !isOwnLabel(name);
}

/** Returns how many turns changed. */
function renameTurns(turns: readonly SpokenTurn[], from: string, to: string): number {
  if (!canRename(from, to)) return 0;
  const theirs = turns.filter(({ channel, speaker }) => channel !== "you" && speaker === from);
  for (const turn of theirs) turn.speaker = cleanName(to);
  return theirs.length;
}

/**
 * `speakers` are the discussion's labels. Where the old name is part of another speaker's, or of the new name, it stays: for
 * "Anna", "Anna Schmidt" is someone else.
 */
function renameInText(
  text: string,
  from: string,
  to: string,
  speakers: readonly string[] = [],
): string {
  if (!canRename(from, to)) return text;
  const name = cleanName(to);
  const longer = [name, ...speakers].filter((it) => it !== from && wholeName(from, "g").test(it));
  const names = [...longer.toSorted((a, b) => b.length - a.length), from];
  // Through a function, so that a "$&" in the new name stays as typed.
  return text.replace(wholeName(names, "g"), (found) => (found === from ? name : found));
}

/** Returns null when no turn of the record changes. */
function renameRecord<Saved extends NamedRecord>(
  record: Saved,
  from: string,
  to: string,
): Saved | null {
  const transcript = record.transcript.map((turn) => ({ ...turn }));
  if (renameTurns(transcript, from, to) === 0) return null;
  return {
    ...(dismissRecord(record, from) ?? record),
    transcript,
    aiNotes: renameInText(record.aiNotes, from, to, speakersOf(record.transcript)),
  };
}

function withoutSuggestion(
  list: readonly SpeakerSuggestion[] | undefined,
  label: string,
): SpeakerSuggestion[] {
  return (list ?? []).filter((suggestion) => suggestion.label !== label);
}

/** Returns null when the record suggests nothing for the label. */
function dismissRecord<Saved extends Pick<NamedRecord, "speakerSuggestions">>(
  record: Saved,
  label: string,
): Saved | null {
  if (!record.speakerSuggestions?.some((suggestion) => suggestion.label === label)) return null;
  return { ...record, speakerSuggestions: withoutSuggestion(record.speakerSuggestions, label) };
}

/** The far-side labels, in the order in which they first speak. */
function speakersOf(turns: readonly SpokenTurn[]): string[] {
  const labels = new Set(
    turns.filter(({ channel }) => channel !== "you").map(({ speaker }) => speaker),
  );
  return [...labels].filter((label) => label && !isOwnLabel(label));
}
