/**
 * NAME     names: finds the names by which people address each other
 * PURPOSE  A call's sound does not say who is speaking, but the speakers do.
 * SCOPE    addressedNames, leadingName, cleanName and asksSomething, for the meeting brain.
 * NOTES    Written for English transcripts, where a name starts with a capital letter.
 */
const NAME = "([A-Z][a-z]{2,14})";
const OPENERS = "but and so ok okay well now yeah yes no hey right alright thanks"
  .split(" ")
  .map((word) => `[${word.charAt(0).toUpperCase()}${word.charAt(0)}]${word.slice(1)}`)
  .join("|");
/** "So Alex, go ahead" */
const VOCATIVE_LEAD = new RegExp(`^\\s*(?:(?:${OPENERS})[,\\s]+){0,2}${NAME}\\s*[,—-]\\s`);
/** "What do you think, Alex?" */
const VOCATIVE_TAIL = new RegExp(`,\\s*${NAME}\\s*[?.!]?\\s*$`);
/** "over to Alex" */
const HANDOFF = new RegExp(`\\b(?:over to|back to|go ahead|thank you|thanks?)\\s+${NAME}\\b`, "g");
/** Words with a capital letter that are never a person. */
const NOT_A_NAME: ReadonlySet<string> = new Set(
  `banner workday gold okay yeah right sorry well and but the that this these those today tomorrow monday tuesday
  wednesday thursday friday first second good great perfect exactly correct agreed sure maybe actually anyway alright
  everyone everybody somebody anyone people payroll finance student employee report reports tenant`.split(
    /\s+/,
  ),
);
const QUESTION = /\?\s*$|\b(?:can you|could you|would you|do you|what about|any thoughts)\b/i;

const MIN_CHARS = 3;
const MAX_CHARS = 15;

export function cleanName(raw: string): string | null {
  const name = raw.trim();
  const fits = name.length >= MIN_CHARS && name.length <= MAX_CHARS;
  return fits && !NOT_A_NAME.has(name.toLowerCase()) ? name : null;
}

/** Returns the name that a turn begins with, as in "Sam, can you send it?". */
export function leadingName(text: string): string | null {
  return cleanName(VOCATIVE_LEAD.exec(text)?.[1] ?? "");
}

/** Returns every name that the turn addresses. The last one is expected to speak next. */
export function addressedNames(text: string): string[] {
  const found = [VOCATIVE_LEAD.exec(text), VOCATIVE_TAIL.exec(text), ...text.matchAll(HANDOFF)];
  return found.flatMap((match) => cleanName(match?.[1] ?? "") ?? []);
}

export function asksSomething(text: string): boolean {
  return QUESTION.test(text);
}
