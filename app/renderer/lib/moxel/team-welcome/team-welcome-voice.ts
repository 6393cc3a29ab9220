/**
 * NAME     team-welcome-voice: the recorded voices of the team's welcome
 * PURPOSE  The scenes are timed by the recordings, and each face follows its own take.
 * SCOPE    Exports LINES, AUDIO and envOf.
 */
import { RECORDED } from "./recorded-lines.ts";

export interface RecordedLine {
  ms: number;
  /** Loudness by 10 ms, as bytes in base64. */
  levels: string;
}

export const LINES: Readonly<Record<string, RecordedLine>> = RECORDED;
/** The mix of the introductions, by the colour that leads them. */
export const AUDIO: ReadonlyMap<string, string> = new Map(
  ["turquoise", "coral", "yellow", "purple", "white"].map((lead) => [
    lead,
    `team-welcome/meet-${lead}.mp3`,
  ]),
);

export function envOf(line: string): Uint8Array | null {
  const levels = Object.hasOwn(LINES, line) ? LINES[line]?.levels : undefined;
  return levels ? Uint8Array.from(atob(levels), (byte) => byte.charCodeAt(0)) : null;
}
