/**
 * NAME     own-project: takes cuts out of the project that the user has in Final Cut Pro
 * PURPOSE  Whatever else the user did there stays: markers, effects and titles.
 * SCOPE    cutOwnProject, titlesOnCuts for what a cut would take along, and playedIn the project now
 * NOTES    Returns null for a project that it can't cut safely. The edit is then made anew.
 */
import { basename } from "node:path";
import { fileURLToPath } from "node:url";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";
import { parseXml, type XmlElement } from "#main/editing/story/harvest/parse-xml.ts";
import type { EditParams } from "#main/shared/video-wire.ts";
import type { Kept } from "../edit/cuts.ts";
import { importOptionsOf } from "./project-files.ts";
import { xml } from "./xml-text.ts";

export interface OwnCut {
  /** The user's export. */
  text: string;
  params: EditParams;
  rate: Rational;
  /** Frames of the recording. */
  cuts: readonly Kept[];
}

interface Span {
  from: Rational;
  to: Rational;
}

const ZERO: Rational = { num: 0, den: 1 };

/** `keepsTitles`: what hangs on a part that goes moves to the next part that stays, or to the last one. */
export function cutOwnProject(
  own: OwnCut,
  { name, keepsTitles }: { name: string; keepsTitles: boolean },
): string | null {
  const found = find(own);
  if (!found) return null;
  const { root, resources, sequence, spine, isCut, cuts } = found;
  let taken = ZERO;
  let waiting: XmlElement[] = [];
  const clips = spine.children.flatMap((item) => {
    const offset = minus(timeOf(item, "offset"), taken);
    if (!isCut(item)) return [withTimes(item, { offset })];
    const pieces = piecesOf(item, cuts);
    let lost = lostTitles(item, pieces);
    let at = offset;
    const made = pieces.map((piece) => {
      const moved = [...waiting, ...lost.filter((title) => isBefore(placeOf(title), piece.from))];
      waiting = [];
      lost = lost.filter((title) => !moved.includes(title));
      const children = item.children.filter((child) => staysOn(piece, child));
      const duration = minus(piece.to, piece.from);
      const clip = withTimes({ ...item, children }, { offset: at, start: piece.from, duration });
      at = plus(at, duration);
      return keepsTitles ? withTitles(clip, moved) : clip;
    });
    waiting.push(...lost);
    taken = plus(taken, minus(plus(offset, timeOf(item, "duration")), at));
    return made;
  });
  const last = clips.findLastIndex(isCut);
  const end = clips[last];
  if (!end || taken.num === 0) return null;
  if (keepsTitles) clips[last] = withTitles(end, waiting);
  const duration = minus(timeOf(sequence, "duration"), taken);
  const children = sequence.children.map((child) =>
    child === spine ? { ...spine, children: clips } : child,
  );
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE fcpxml>",
    `<fcpxml version="${xml(root.attrs.get("version") ?? "1.11")}">`,
    ...importOptionsOf(own.params),
    write(resources),
    "<library>",
    `<event name="${xml(own.params.importOptions?.event ?? "Ottervale")}">`,
    `<project name="${xml(name)}">`,
    write({ ...withTimes(sequence, { duration }), children }),
    "</project>",
    "</event>",
    "</library>",
    "</fcpxml>",
    "",
  ].join("\n");
}

/** The names of the titles and clips that hang on a part that goes. */
export function titlesOnCuts(own: OwnCut): string[] {
  const found = find(own);
  if (!found) return [];
  const { spine, isCut, cuts } = found;
  return spine.children
    .filter(isCut)
    .flatMap((clip) => lostTitles(clip, piecesOf(clip, cuts)))
    .map((title) => title.attrs.get("name") ?? title.name);
}

/** What a project plays of the recording, in the recording's own time. Null when that can't be told. */
export function playedIn(text: string, params: EditParams): Span[] | null {
  const found = read(text, params);
  return (
    found &&
    found.spine.children.filter(found.isCut).map((clip) => {
      const from = minus(timeOf(clip, "start"), found.start);
      return { from, to: plus(from, timeOf(clip, "duration")) };
    })
  );
}

// ---- Reading

function find({ text, params, rate, cuts }: OwnCut) {
  // These hang on the clips, and would fall out of step with them.
  if (params.audio || params.angles?.length) return null;
  const found = read(text, params);
  if (!found) return null;
  const timeAt = (frame: number) =>
    plus(found.start, rational({ num: frame * rate.den, den: rate.num }) ?? ZERO);
  const spans = cuts.map(({ from, to }): Span => ({ from: timeAt(from), to: timeAt(to) }));
  return { ...found, cuts: spans };
}

function read(text: string, params: EditParams) {
  const root = readSafely(text);
  const resources = root?.children.find(({ name }) => name === "resources");
  const [project, another] = root ? below(root, "project") : [];
  const sequence = project?.children.find(({ name }) => name === "sequence");
  const spine = sequence?.children.find(({ name }) => name === "spine");
  if (!root || !resources || !sequence || !spine || another || hasMixedText(root)) return null;
  const recordings = new Map(
    below(resources, "asset")
      .filter((asset) => fileOf(asset) === basename(params.file))
      .map((asset) => [asset.attrs.get("id"), timeOf(asset, "start")]),
  );
  const [start = ZERO] = recordings.values();
  const plays = (item: XmlElement) => recordings.has(item.attrs.get("ref"));
  const isCut = (item: XmlElement) => item.name === "asset-clip" && plays(item);
  // A cut through a retimed or a compound clip has no place of its own in the recording.
  const isHidden = spine.children.some((item) =>
    isCut(item)
      ? below(item, "timeMap").length > 0
      : below(item, "asset-clip").some(plays) || below(item, "video").some(plays),
  );
  if (recordings.size !== 1 || isHidden) return null;
  return { root, resources, sequence, spine, isCut, start };
}

function readSafely(text: string): XmlElement | null {
  try {
    return parseXml(text);
  } catch {
    return null;
  }
}

const below = (element: XmlElement, name: string): XmlElement[] =>
  element.children.flatMap((child) => [
    ...(child.name === name ? [child] : []),
    ...below(child, name),
  ]);

/** The order of text and elements is not known. */
const hasMixedText = ({ text, children }: XmlElement): boolean =>
  (children.length > 0 && text.trim() !== "") || children.some(hasMixedText);

/** Only its name: a library may hold a copy. */
function fileOf(asset: XmlElement): string | null {
  const media = asset.children.find(({ name }) => name === "media-rep");
  const source = media?.attrs.get("src") ?? asset.attrs.get("src") ?? "";
  try {
    return basename(fileURLToPath(source));
  } catch {
    return null;
  }
}

// ---- Cutting

/** What stays of a clip, in the recording's own time. */
function piecesOf(clip: XmlElement, cuts: readonly Span[]): Span[] {
  const from = timeOf(clip, "start");
  let pieces: Span[] = [{ from, to: plus(from, timeOf(clip, "duration")) }];
  for (const cut of cuts) {
    pieces = pieces
      .flatMap((piece) => [
        { from: piece.from, to: earlier(piece.to, cut.from) },
        { from: later(piece.from, cut.to), to: piece.to },
      ])
      .filter((piece) => isBefore(piece.from, piece.to));
  }
  return pieces;
}

const isConnected = ({ attrs }: XmlElement): boolean => attrs.has("lane");
const isMark = ({ name }: XmlElement): boolean => name === "marker" || name === "chapter-marker";
/** Where it stands on its clip. */
const placeOf = (child: XmlElement): Rational =>
  timeOf(child, isConnected(child) ? "offset" : "start");
const isIn = ({ from, to }: Span, child: XmlElement): boolean =>
  !isBefore(placeOf(child), from) && isBefore(placeOf(child), to);

/** In a clip, these follow what hangs on it. */
const LAST: ReadonlySet<string> = new Set([
  "marker",
  "chapter-marker",
  "rating",
  "keyword",
  "analysis-marker",
  "audio-channel-source",
  "filter-video",
  "filter-video-mask",
  "filter-audio",
  "metadata",
]);

const lostTitles = (clip: XmlElement, pieces: readonly Span[]): XmlElement[] =>
  clip.children.filter(
    (child) => isConnected(child) && !pieces.some((piece) => isIn(piece, child)),
  );

/** A mark stands on one piece. Effects belong to each. */
const staysOn = (piece: Span, child: XmlElement): boolean =>
  isConnected(child) || isMark(child) ? isIn(piece, child) : true;

/** They hang on the clip's first frame. */
function withTitles(clip: XmlElement, titles: readonly XmlElement[]): XmlElement {
  const moved = titles.map((title) => withTimes(title, { offset: timeOf(clip, "start") }));
  const at = clip.children.findIndex(({ name }) => LAST.has(name));
  const place = at === -1 ? clip.children.length : at;
  return { ...clip, children: clip.children.toSpliced(place, 0, ...moved) };
}

// ---- Times and text

const timeOf = ({ attrs }: XmlElement, name: string): Rational => rational(attrs.get(name)) ?? ZERO;
const plus = (a: Rational, b: Rational): Rational =>
  rational({ num: a.num * b.den + b.num * a.den, den: a.den * b.den }) ?? ZERO;
const minus = (a: Rational, b: Rational): Rational => plus(a, { num: -b.num, den: b.den });
const isBefore = (a: Rational, b: Rational): boolean => a.num * b.den < b.num * a.den;
const earlier = (a: Rational, b: Rational): Rational => (isBefore(a, b) ? a : b);
const later = (a: Rational, b: Rational): Rational => (isBefore(a, b) ? b : a);

function withTimes(element: XmlElement, times: Record<string, Rational>): XmlElement {
  const written = Object.entries(times).map(([name, { num, den }]): [string, string] => [
    name,
    den === 1 ? `${num}s` : `${num}/${den}s`,
  ]);
  return { ...element, attrs: new Map([...element.attrs, ...written]) };
}

function write({ name, attrs, children, text }: XmlElement): string {
  const tag = [name, ...[...attrs].map(([key, value]) => `${key}="${xml(value)}"`)].join(" ");
  const inside = children.length > 0 ? children.map(write).join("") : xml(text);
  return inside ? `<${tag}>${inside}</${name}>` : `<${tag}/>`;
}
