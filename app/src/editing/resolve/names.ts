/**
 * NAME     names: what a timeline in DaVinci Resolve, or its movie, may be called
 */
export const nameTakenLine = (timeline: string): string =>
  `A timeline called "${timeline}" is already in this project, so Resolve would not bring it in again.`;

const NAME = /^[\p{L}\p{N}][\p{L}\p{N} ().,_'&-]{0,159}$/u;

/** As it is compared and typed, or null for a name that can't be used. */
export function timelineName(given: unknown): string | null {
  const name = typeof given === "string" ? given.normalize("NFC").trim() : "";
  return NAME.test(name) ? name : null;
}
