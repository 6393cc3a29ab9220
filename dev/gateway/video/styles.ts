/**
 * NAME     styles: learns an editing style from past projects, finished videos and a video to match
 * PURPOSE  Every value is measured on what was sent. What that doesn't show is left open.
 */
import { gunzipSync } from "node:zlib";
import { parseXml, type XmlElement } from "#main/editing/story/harvest/parse-xml.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { LearnedStyle, StyleResponse } from "#main/shared/video-wire.ts";
import { styleOfReference } from "./reference-style.ts";

/**
 * Boils a request body down to one LearnedStyle. Each project is unzipped, parsed and reduced to a
 * Seen by readProject, and learnStyle merges these by vote or mean with what the first reference
 * shows. Transcripts count as evidence only. A project that can't be read becomes an error line,
 * and the others still count.
 */
const SHAPES = ["16:9", "9:16", "1:1", "4:5"] as const;
/**
 * Caps the unzipped size, since a small upload can expand hugely. Past it gunzipSync throws, and
 * the project is reported like any other unreadable one.
 */
const MAX_PROJECT = 32 * 1024 * 1024;

interface Seen {
  aspect: string | null;
  /** Clips that are shown larger than they are. */
  zoomed: number;
  captionWords: number[];
}

export function learnStyle(body: UnknownRecord): StyleResponse {
  const { name, projects, transcripts, references } = body;
  const errors: string[] = [];
  const seen: Seen[] = [];
  for (const project of listOf(projects)) {
    try {
      const bytes = Buffer.from(toText(project["gz"]), "base64");
      const text = gunzipSync(bytes, { maxOutputLength: MAX_PROJECT }).toString();
      seen.push(readProject(parseXml(text)));
    } catch {
      errors.push(`${toText(project["name"])} holds no edit to learn from.`);
    }
  }
  const [reference] = listOf(references).map(styleOfReference);
  const evidence = [
    ...seen.map(() => ({ kind: "project" })),
    ...listOf(transcripts).map(() => ({ kind: "video" })),
    ...listOf(references).map(() => ({ kind: "reference" })),
  ];
  // Only projects that were read are evidence, so a body whose sole project fails returns both
  // messages.
  if (evidence.length === 0) return { errors: [...errors, "There was nothing to learn from."] };

  const aspect = mostCommon(seen.map((it) => it.aspect).filter((it) => it !== null));
  const words = seen.flatMap(({ captionWords }) => captionWords);
  // Projects win over the reference for words per caption: counts of 3, 4 and 4 give 4. The length
  // check keeps the NaN of an empty mean out.
  const captions = {
    ...reference?.captions,
    ...(words.length > 0 && { words_per_caption: Math.round(meanOf(words)) }),
  };
  const zoomed = seen.filter((it) => it.zoomed > 0).length;
  // The reference is spread after aspect and zooms, so its values replace those of the projects.
  // Zooming needs a strict majority: 2 of 3 projects give "punch", 1 of 2 gives "off".
  const style: LearnedStyle = {
    name: toText(name) || "My style",
    ...(aspect && { aspect }),
    ...(seen.length > 0 && { zooms: { mode: zoomed * 2 > seen.length ? "punch" : "off" } }),
    ...reference,
    ...(Object.keys(captions).length > 0 && { captions }),
    evidence,
  };
  return { style, ...(errors.length > 0 && { errors }) };
}

function readProject(root: XmlElement): Seen {
  const elements = [...walk(root)];
  const named = (...names: string[]) => elements.filter(({ name }) => names.includes(name));
  const [sequence] = named("sequence");
  if (!sequence) throw new Error("no sequence");
  const format = named("format").find(
    ({ attrs }) => attrs.get("id") === sequence.attrs.get("format"),
  );
  // A missing scale parses to NaN, which is never above 1, so it isn't counted as a zoom.
  const scales = named("adjust-transform").map(({ attrs }) => parseFloat(attrs.get("scale") ?? ""));
  return {
    aspect: format ? shapeOf(format) : null,
    zoomed: scales.filter((scale) => scale > 1).length,
    captionWords: named("title", "caption")
      .map((title) => [...walk(title)].map(({ text }) => text.trim()).join(" "))
      .map((text) => text.split(/\s+/).filter(Boolean).length)
      .filter((count) => count > 0),
  };
}

function* walk(element: XmlElement): Generator<XmlElement> {
  yield element;
  for (const child of element.children) yield* walk(child);
}

/** The nearest of the usual shapes. */
function shapeOf({ attrs }: XmlElement): string | null {
  const ratio = Number(attrs.get("width")) / Number(attrs.get("height"));
  // Written as a negation so that the NaN of a missing size ends here too.
  if (!(ratio > 0)) return null;
  const apart = (shape: string) => {
    const [width = 1, height = 1] = shape.split(":").map(Number);
    // The logarithm makes twice as wide and half as wide equally far. A 3:2 frame is 0.17 from
    // 16:9 and 0.41 from 1:1, so it becomes 16:9.
    return Math.abs(Math.log((ratio * height) / width));
  };
  return SHAPES.toSorted((a, b) => apart(a) - apart(b))[0] ?? null;
}

/**
 * The sort is stable, so a tie goes to the value that came first.
 */
function mostCommon(values: readonly string[]): string | undefined {
  const count = (value: string) => values.filter((it) => it === value).length;
  return values.toSorted((a, b) => count(b) - count(a))[0];
}

const meanOf = (values: readonly number[]): number =>
  values.reduce((sum, value) => sum + value, 0) / values.length;

function listOf(value: unknown): UnknownRecord[] {
  return (Array.isArray(value) ? value : []).filter(isRecord);
}
