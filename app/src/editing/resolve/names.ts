/**
 * NAME     names: what a timeline in DaVinci Resolve, or its movie, may be called
 */
import { comparedName, NAME_RE } from "#main/editing/operator-flows/steps.ts";

export const nameTakenLine = (timeline: string): string =>
  `A timeline called "${timeline}" is already in this project, so Resolve would not bring it in again.`;

const MAX_NAME = 160;

/** As it is compared, or null for a name that can't be used. Its movie's file is called the same. */
export function timelineName(given: unknown): string | null {
  const name = comparedName(given);
  return name.length <= MAX_NAME && NAME_RE.test(name) ? name : null;
}
