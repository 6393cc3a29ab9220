/**
 * NAME     srt: writes a movie's captions as a SubRip file beside it
 * SCOPE    writeSidecar, for the export runner
 */
import { rm, writeFile } from "node:fs/promises";
import { join, parse } from "node:path";
import type { CueWire, OutputWire, RateWire } from "#main/shared/render-spec-wire.ts";
import { errorCode } from "#main/shared/errors.ts";

type Cue = Pick<CueWire, "seq" | "text">;

interface Captioned {
  output: Pick<OutputWire, "file" | "captions">;
  captions?: { cues: readonly Cue[] };
  rate: RateWire;
}

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

export function timecode(frame: number, { num, den }: RateWire): string {
  const ms = Math.round((frame * den * SECOND) / num);
  const two = (value: number) => String(Math.floor(value)).padStart(2, "0");
  const clock = [ms / HOUR, (ms % HOUR) / MINUTE, (ms % MINUTE) / SECOND].map(two).join(":");
  return `${clock},${String(ms % SECOND).padStart(3, "0")}`;
}

export function srtText(cues: readonly Cue[], rate: RateWire): string {
  return cues
    .filter(({ text }) => text.trim())
    .toSorted((a, b) => a.seq.start - b.seq.start)
    .map(({ seq, text }, index) => {
      const lines = text.split(/\r\n?|\n/).map((line) => line.trim());
      const times = `${timecode(seq.start, rate)} --> ${timecode(seq.end, rate)}`;
      return `${[index + 1, times, ...lines.filter(Boolean)].join("\n")}\n`;
    })
    .join("\n");
}

export function srtPathFor(movie: string): string {
  const { dir, name } = parse(movie);
  return join(dir, `${name}.srt`);
}

/** Returns the file's path, or null when none was written. Never replaces a file. */
export async function writeSidecar({ output, captions, rate }: Captioned): Promise<string | null> {
  const text = output.captions === "sidecar" ? srtText(captions?.cues ?? [], rate) : "";
  if (!text) return null;
  const file = srtPathFor(output.file);
  try {
    await writeFile(file, text, { flag: "wx", mode: 0o644 });
    return file;
  } catch (error) {
    if (errorCode(error) !== "EEXIST") await rm(file, { force: true }).catch(() => undefined);
    return null;
  }
}
