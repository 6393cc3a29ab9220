/**
 * NAME     project-facts: reads back what a written project file says it is
 * PURPOSE  An edit is held to its recording before it goes into an editor, and its movie afterwards.
 * NOTES    Pure. Null stands for what can't be read.
 */
import { fileURLToPath } from "node:url";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";
import { isRecord } from "#main/shared/values.ts";
import { decodeReferences } from "#main/shared/xml-references.ts";

export interface ProjectFacts {
  project: string;
  /** The clips can ride along as projects of their own. */
  projects: number;
  event: string | null;
  /** Where the import options put it. */
  library: string | null;
  frameDuration: Rational | null;
  duration: Rational | null;
}

interface Tag {
  at: number;
  attributes: ReadonlyMap<string, string>;
}

/** The start tags of one element, from a place in the text on. */
function tagsOf(text: string, name: string, from = 0): Tag[] {
  const tag = new RegExp(`<${name}(?=[\\s/>])((?:[^>"']|"[^"]*"|'[^']*')*)>`, "g");
  tag.lastIndex = from;
  return [...text.matchAll(tag)]
    .filter(({ index }) => index >= from)
    .map(({ index, 1: attributes = "" }) => ({ at: index, attributes: attributesOf(attributes) }));
}

function attributesOf(text: string): ReadonlyMap<string, string> {
  const pairs = text.matchAll(/([\w:-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g);
  return new Map(
    [...pairs].map(([, name = "", double, single]) => [
      name,
      decodeReferences(double ?? single ?? ""),
    ]),
  );
}

/** Reads the first project of an FCPXML file, or the one named. */
export function projectFacts(given: unknown, named?: string): ProjectFacts | null {
  const text = typeof given === "string" ? given : "";
  const start = tagsOf(text, "library")[0]?.at ?? 0;
  const project = tagsOf(text, "project", start).find(
    ({ attributes }) => named === undefined || attributes.get("name") === named,
  );
  const name = project?.attributes.get("name");
  if (!project || !name?.trim()) return null;
  const sequence = tagsOf(text, "sequence", project.at)[0];
  if (!sequence) return null;

  const event = tagsOf(text, "event", start)[0];
  const isInEvent = event !== undefined && event.at < project.at;
  const formatId = sequence.attributes.get("format");
  const format = tagsOf(text, "format").find(({ attributes }) => attributes.get("id") === formatId);
  const frame = formatId ? rational(format?.attributes.get("frameDuration")) : null;
  const length = rational(sequence.attributes.get("duration"));
  const place = tagsOf(text, "option").find(
    ({ attributes }) => attributes.get("key") === "library location",
  );
  return {
    project: name,
    projects: text.slice(start).match(/<project[\s>]/g)?.length ?? 0,
    event: isInEvent ? (event.attributes.get("name") ?? null) : null,
    library: pathOf(place?.attributes.get("value")),
    frameDuration: frame && frame.num > 0 ? frame : null,
    duration: length && length.num >= 0 ? length : null,
  };
}

function pathOf(url: string | undefined): string | null {
  if (!url?.startsWith("file:")) return null;
  try {
    return fileURLToPath(url).replace(/(?<=.)[/\\]+$/, "");
  } catch {
    return null;
  }
}

export interface SequenceFacts {
  project: string;
  timebase: number;
  /** The rate's denominator is 1001. */
  ntsc: boolean;
}

const SEQUENCE_NAME = /<sequence(?:\s[^>]*)?>\s*<name>([^<]*)<\/name>/i;
const RATE = /<rate>\s*<timebase>(\d+)<\/timebase>\s*<ntsc>(true|false)<\/ntsc>/i;
const SEQUENCE_LENGTH =
  /<sequence(?:\s[^>]*)?>\s*(?:<uuid>[^<]*<\/uuid>\s*)?<name>[^<]*<\/name>\s*<duration>(\d{1,9})<\/duration>/i;
const RATE_REACH = 4000;

/** Reads the facts of an XMEML file. */
export function sequenceFacts(given: unknown): SequenceFacts | null {
  const text = typeof given === "string" ? given : "";
  const named = SEQUENCE_NAME.exec(text);
  if (!named) return null;
  const from = named.index + named[0].length;
  const head = text.slice(from, from + RATE_REACH);
  const [, timebase, ntsc] = RATE.exec(head) ?? [];
  const project = decodeReferences(named[1] ?? "").trim();
  if (!timebase || !ntsc || !project) return null;
  return {
    project,
    timebase: Number(timebase),
    ntsc: ntsc.toLowerCase() === "true",
  };
}

/** The length that an XMEML file gives its sequence. The movie made from it is held to that. */
export function sequenceExpect(text: string): { durationFrames: number } | null {
  const [, length] = SEQUENCE_LENGTH.exec(text) ?? [];
  return length ? { durationFrames: Number(length) } : null;
}

/** Reads a probed frame rate. A decimal fraction such as 29.97 is none. */
export function rateOf(fps: unknown): Rational | null {
  const text = typeof fps === "string" ? fps.trim() : null;
  if (text !== null && !/^\d{1,6}(?:\/\d{1,6})?$/.test(text)) return null;
  if (text === null && !isRecord(fps) && !Number.isSafeInteger(fps)) return null;
  const rate = rational(text ?? fps);
  return rate && rate.num > 0 ? rate : null;
}
