/**
 * NAME     profile-block: a few lines about the user, for the prompt that plans a task in an app
 * PURPOSE  A plan can fill in the user's name or follow a standing wish.
 * SCOPE    buildProfileBlock
 * NOTES    No caller yet.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { toText } from "#main/shared/values.ts";

export const MAX_BLOCK = 600;
export const HEADING = "ABOUT THE USER";
const MAX_NAME = 80;

interface Profile {
  userName?: unknown;
  /** The user's background. */
  resume?: unknown;
  /** What to remember about them. */
  memoryProfile?: unknown;
}

/** The name comes first, so that a long background never pushes it out. Returns "" if nothing is known. */
export function buildProfileBlock(
  settings: Profile | null | undefined,
  { maxLen = MAX_BLOCK }: { maxLen?: number } = {},
): string {
  const cap = maxLen > 0 ? Math.floor(maxLen) : MAX_BLOCK;
  const lines: string[] = [];
  const room = () =>
    Math.max(
      0,
      lines.reduce((left, line) => left - line.length - 1, cap),
    );
  const name = clean(settings?.userName, MAX_NAME);
  if (name) lines.push(`Name: ${name}`);
  const background = clean(settings?.resume, room());
  if (background) lines.push(background);
  const memory = clean(settings?.memoryProfile, room());
  if (memory) lines.push(`Memory: ${memory}`);
  return lines.length === 0 ? "" : `${HEADING}:\n${lines.join("\n")}`;
}

function clean(value: unknown, max: number): string {
  return cutText(toText(value).replace(/\s+/g, " ").trim(), max).trim();
}
