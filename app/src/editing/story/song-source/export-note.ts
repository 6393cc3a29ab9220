/**
 * NAME     export-note: what to know about a film's music before it is published
 * SCOPE    Pure
 */

/** A song of the user's own, a music bed, or the film's natural sound. */
export const MUSIC_KINDS = ["song", "loops", "phrase"] as const;

/** What the film is cut to. */
export interface MusicClock {
  kind: (typeof MUSIC_KINDS)[number];
  /** The user's own song. */
  licence?: { ref?: string } | null;
}

export interface ExportNote {
  kind: "licence" | "content-id";
  text: string;
}

/** Returns null for a film that is cut to its natural sound. */
export function exportNote(
  clock: MusicClock | null,
  local: Pick<ReadonlyMap<string, { title: string }>, "get">,
): ExportNote | null {
  if (!clock || clock.kind === "phrase") return null;
  if (clock.kind === "loops")
    return {
      kind: "licence",
      text: "The music bed is built from Apple Loops, royalty-free for your own productions.",
    };
  const title = local.get(clock.licence?.ref ?? "")?.title;
  const song = title ? `“${title}”` : "your song";
  return {
    kind: "content-id",
    text: `This film uses ${song}, which you told me you own or license. Video sites may match it to its rights holder (content ID); keep your licence to hand when you publish.`,
  };
}
