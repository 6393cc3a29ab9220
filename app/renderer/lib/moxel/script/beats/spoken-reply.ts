/**
 * NAME     spoken-reply: everything that Moxel says for one question, as a text to read
 * PURPOSE  An answer, a lesson and a guide are shown and remembered alike.
 * SCOPE    spokenReply
 */
import type { Beat } from "./beat.ts";

interface SpokenParts {
  /** Said first, while the drawing is still being written. */
  overview?: string;
  /** Only their spoken lines count. */
  beats: readonly (Pick<Beat, "kind"> & { text?: unknown })[];
  /** Said last. */
  prose: string;
}

export function spokenReply({ overview = "", beats, prose }: SpokenParts): string {
  const lines = beats.map(({ kind, text }) => (kind === "narrate" ? text : ""));
  return [[overview, ...lines].filter(Boolean).join(" "), prose.trim()]
    .filter(Boolean)
    .join("\n\n");
}
