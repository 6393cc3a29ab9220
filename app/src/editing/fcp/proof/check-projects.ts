/**
 * NAME     check-projects: the files that a proof imports into Final Cut's Scratch library
 * PURPOSE  The user's own libraries are never touched: a file that names any library is refused.
 * SCOPE    scratchXml, for the check project that the engine wrote; lutProjectXml, for a clip alone. Pure.
 */
import { basename, isAbsolute, normalize } from "node:path";
import { checkFacts, type CheckProjectFacts } from "./read-back/index.ts";

export const SCRATCH_LIBRARY = "Ottervale Scratch.fcpbundle";
export const SCRATCH_EVENT = "Ottervale Scratch";
/** No guided step waits for a label that this name or the clip's contains. */
export const LUT_PROJECT = "Ottervale colour check";
export const LUT_CLIP = "Put the effect here";
export const CHECK_CUBE = "Ottervale check.cube";
/**
 * Serves as the project's target length and as the limit that a clip must exceed: one of exactly
 * two seconds is refused.
 */
const LUT_SECONDS = 2;

/**
 * The keys are nominal rates, matched with a tolerance by frameDurationOf, so 30000/1001 finds
 * 29.97. The values go into the XML as they stand.
 */
export const FRAME_DURATIONS: ReadonlyMap<number, string> = new Map([
  [23.976, "1001/24000s"],
  [24, "100/2400s"],
  [25, "100/2500s"],
  [29.97, "1001/30000s"],
  [30, "100/3000s"],
  [50, "100/5000s"],
  [59.94, "1001/60000s"],
  [60, "100/6000s"],
]);

export interface CheckMedia {
  file: string;
  width: number;
  height: number;
  fps: number | { num: number; den: number };
  duration_s: number;
}
type Refused<Why extends string> = { ok: false; why: Why };
/**
 * After a rename, `project` and `facts.project` both hold the new name. `lutProject` is null when
 * no LUT project was added, which does not make the result a failure.
 */
export type ScratchXml =
  | {
      ok: true;
      xml: string;
      project: string;
      lutProject: string | null;
      facts: CheckProjectFacts;
    }
  | Refused<"not-scratch-library" | "names-a-library" | "unreadable" | "not-a-check-project">;

interface Time {
  num: number;
  den: number;
}

/**
 * Keeps the fraction unreduced, so that later lengths stay on the same denominator. "3600s" gives
 * 3600/1 and "0s" gives a zero numerator, which callers must check. A missing text, a negative
 * time or a zero denominator gives null.
 */
function timeOf(text: string | null | undefined): Time | null {
  const [, num, den = "1"] = /^(\d{1,15})(?:\/(\d{1,15}))?s$/.exec(text ?? "") ?? [];
  return num && Number(den) > 0 ? { num: Number(num), den: Number(den) } : null;
}

/**
 * The ampersand has to go first. Later, it would escape the entities just written and turn "&lt;"
 * into "&amp;lt;".
 */
export function escapeAttribute(text: string): string {
  return text
    .replace(/&/g, "&amp;")
    .replace(/</g, "&lt;")
    .replace(/>/g, "&gt;")
    .replace(/"/g, "&quot;");
}

/** With its apostrophes escaped too, the text can stand in quotes of either kind. */
export function xmlAttr(text: string): string {
  return escapeAttribute(text).replace(/'/g, "&apos;");
}

export function fileUrl(path: string): string {
  return `file://${path.split("/").map(encodeURIComponent).join("/")}`;
}

/**
 * The path is normalized before it is judged, so ".." can't hide where it leads. The last folder
 * must match the name exactly, and no folder above it may be a library bundle, whatever the case
 * of its extension.
 */
export function isScratchLibrary(library: unknown): library is string {
  if (typeof library !== "string" || !isAbsolute(library)) return false;
  const folders = normalize(library).replace(/\/+$/, "").split("/");
  return (
    folders.pop() === SCRATCH_LIBRARY && !folders.some((folder) => /\.fcpbundle$/i.test(folder))
  );
}

function importOptions(library: string): string {
  // Slashes at the end are stripped and one is added, so the location ends in exactly one either
  // way.
  const options = [
    ["library location", `${fileUrl(library.replace(/\/+$/, ""))}/`],
    ["copy assets", "0"],
    ["suppress warnings", "1"],
  ] as const;
  const shown = options.map(
    ([key, value]) => `<option key="${key}" value="${escapeAttribute(value)}"/>`,
  );
  return `<import-options>${shown.join("")}</import-options>`;
}

/**
 * Names with markup or control characters are dropped, not repaired: lutName then gives its
 * default, and scratchXml keeps the project's own name.
 */
const UNSAFE = /[<>&"\p{Cc}]/u;

/** Each check has a name of its own, so that it never meets an earlier one in the event. */
export function lutName(given: string | null | undefined): string {
  return given?.startsWith(`${LUT_PROJECT} `) && !UNSAFE.test(given)
    ? given.slice(0, 200)
    : LUT_PROJECT;
}

/**
 * Builds a project whose timeline holds a single clip from zero. The clip and the sequence share
 * one format and one length, and `start` is where the clip begins within its media. Throws when
 * the frame duration can't be read or is zero.
 */
export function lutProjectEl({
  name = LUT_PROJECT,
  format,
  ref,
  frameDuration,
  start,
}: {
  name?: string;
  format: string;
  ref: string;
  frameDuration: string;
  start?: string | null;
}): string {
  const duration = lutDuration(frameDuration);
  const from = timeOf(start);
  // Leaves the tag open, so that the caller can end it with ">" for a parent or "/>" for an empty
  // element.
  const element = (tag: string, attributes: Record<string, string>) => {
    const shown = Object.entries(attributes).map(
      ([key, value]) => ` ${key}="${escapeAttribute(value)}"`,
    );
    return `<${tag}${shown.join("")}`;
  };
  const clip = element("asset-clip", {
    ref,
    offset: "0s",
    name: LUT_CLIP,
    start: from && from.num > 0 ? `${from.num}/${from.den}s` : "0s",
    duration,
    format,
    tcFormat: "NDF",
  });
  const sequence = element("sequence", { format, duration, tcStart: "0s", tcFormat: "NDF" });
  // The parameter's default only covers undefined; this also covers an empty name.
  const project = element("project", { name: name || LUT_PROJECT });
  return `${project}>${sequence}><spine>${clip}/></spine></sequence></project>`;
}

/** Two seconds in whole frames. */
function lutDuration(frameDuration: string): string {
  const frame = timeOf(frameDuration);
  if (!frame || frame.num <= 0) throw new TypeError("the clip's frame duration is required");
  // At 100/2500s, two seconds are 50 frames, written as 5000/2500s. The minimum of 1 matters for
  // frames longer than four seconds, which would round to none.
  const frames = Math.max(1, Math.round((LUT_SECONDS * frame.den) / frame.num));
  return `${frames * frame.num}/${frame.den}s`;
}

/**
 * Allows no attribute but the version. The import options are inserted right behind this tag.
 */
const ROOT = /<fcpxml\s+version="[\d.]+"\s*>/;
const count = (text: string, pattern: RegExp): number => [...text.matchAll(pattern)].length;

/**
 * Refuses first and edits afterwards: the library, then any library named in the text, then the
 * facts read from it. Only then does it insert the import options, rename the project and add the
 * LUT project, each by replacing text, so the checks on the text's shape must hold before.
 */
export function scratchXml(
  text: string,
  {
    library,
    lut = false,
    lutName: givenLutName,
    projectName,
  }: { library: string; lut?: boolean; lutName?: string; projectName?: string },
): ScratchXml {
  if (!isScratchLibrary(library)) return { ok: false, why: "not-scratch-library" };
  if (/<import-options[\s/>]/.test(text) || /<library\s[^>]*\blocation\s*=/.test(text))
    return { ok: false, why: "names-a-library" };
  const facts = checkFacts(text);
  if (!facts.ok) return { ok: false, why: "unreadable" };
  const { event, project, steps, media } = facts;
  // With a single closing event tag, the replacement further down can only hit the event whose
  // name was checked.
  const isWhole =
    ROOT.test(text) && count(text, /<fcpxml[\s/>]/g) === 1 && count(text, /<\/event\s*>/g) === 1;
  if (event !== SCRATCH_EVENT || !project || steps.length === 0 || !isWhole)
    return { ok: false, why: "not-a-check-project" };

  let xml = text.replace(ROOT, (root) => root + importOptions(library));
  let name = project;
  if (projectName?.trim() && !UNSAFE.test(projectName)) {
    name = projectName.trim().slice(0, 200);
    // The name is escaped again to match the text as written. If the tag isn't found in this form,
    // the file is refused, since the answer would otherwise report a name that the XML doesn't
    // carry.
    const opening = `<project name="${escapeAttribute(project)}"`;
    if (!xml.includes(opening)) return { ok: false, why: "not-a-check-project" };
    // A function as the replacement keeps a "$" in the name literal; in a plain string, "$&" would
    // insert the matched text.
    xml = xml.replace(opening, () => `<project name="${escapeAttribute(name)}"`);
  }
  // Without a LUT request, a media format or a readable frame duration this stays null, and the
  // check project goes out alone.
  const frameDuration = lut && media?.format ? frameDurationIn(text, media.format) : null;
  let lutProject: string | null = null;
  if (media?.format && frameDuration) {
    lutProject = lutName(givenLutName);
    const { ref, format, start } = media;
    const element = lutProjectEl({ name: lutProject, format, ref, frameDuration, start });
    xml = xml.replace(/<\/event\s*>/, (end) => element + end);
  }
  return { ok: true, xml, project: name, lutProject, facts: { ...facts, project: name } };
}

function frameDurationIn(text: string, format: string): string | null {
  // The id becomes part of a pattern, so only word characters and hyphens are kept.
  const id = format.replace(/[^\w-]/g, "");
  const [element = ""] = new RegExp(`<format\\s+id="${id}"[^>]*>`).exec(text) ?? [];
  const found = /\sframeDuration="([^"]*)"/.exec(element)?.[1];
  return timeOf(found)?.num ? (found ?? null) : null;
}

function frameDurationOf(fps: CheckMedia["fps"]): string | null {
  const rate = typeof fps === "number" ? fps : fps.den > 0 ? fps.num / fps.den : Number.NaN;
  // The closest known rates, 23.976 and 24, lie 0.024 apart, so no rate can match two. A fraction
  // without a positive denominator becomes NaN, which matches none.
  const known = [...FRAME_DURATIONS].find(([one]) => Math.abs(one - rate) < 0.01);
  return known?.[1] ?? null;
}

/** The clip can carry the Custom LUT check. */
export function lutClipFits({ file, width, height, fps, duration_s: length }: CheckMedia): boolean {
  return (
    isAbsolute(file) &&
    width > 0 &&
    height > 0 &&
    frameDurationOf(fps) !== null &&
    length > LUT_SECONDS
  );
}

/**
 * Writes a whole document from the clip's facts, without reading the clip. The ids "r-fmt" and
 * "r-media" tie the format, the asset and the project together.
 */
export function lutProjectXml(
  media: CheckMedia,
  { library, name: givenName }: { library: string; name?: string },
):
  | { ok: true; xml: string; project: string; frameDuration: string; duration: string }
  | Refused<"not-scratch-library" | "no-clip-facts"> {
  if (!isScratchLibrary(library)) return { ok: false, why: "not-scratch-library" };
  const frameDuration = frameDurationOf(media.fps);
  const frame = timeOf(frameDuration);
  if (!lutClipFits(media) || !frameDuration || !frame) return { ok: false, why: "no-clip-facts" };
  const { file, width, height, duration_s: length } = media;
  // Rounded down to whole frames, so the asset never claims more than the given length: 9 seconds
  // at 1001/24000s are 215.78 frames, written as 215215/24000s.
  const total = `${Math.floor((length * frame.den) / frame.num) * frame.num}/${frame.den}s`;
  const name = lutName(givenName);
  const size = `width="${Math.round(width)}" height="${Math.round(height)}"`;
  const asset =
    `<asset id="r-media" name="${escapeAttribute(basename(file))}" start="0s" duration="${total}"` +
    ` hasVideo="1" format="r-fmt" videoSources="1">` +
    `<media-rep kind="original-media" src="${escapeAttribute(fileUrl(file))}"/></asset>`;
  const project = lutProjectEl({
    name,
    format: "r-fmt",
    ref: "r-media",
    frameDuration,
    start: "0s",
  });
  const xml =
    `<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE fcpxml>\n\n<fcpxml version="1.10">` +
    importOptions(library) +
    `<resources><format id="r-fmt" frameDuration="${frameDuration}" ${size}/>${asset}</resources>` +
    `<library><event name="${SCRATCH_EVENT}">${project}</event></library></fcpxml>\n`;
  // `duration` is the project's length of about two seconds, not the clip's.
  return { ok: true, xml, project: name, frameDuration, duration: lutDuration(frameDuration) };
}
