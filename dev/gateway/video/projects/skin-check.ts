/**
 * NAME     skin-check: a project beside the edit that tries the effects of its skin touch-up
 */
import { basename } from "node:path";
import { pathToFileURL } from "node:url";
import type { Edit } from "./project-files.ts";
import { xml } from "./xml-text.ts";
import { heldSteps, skinFilters, skinResources } from "../edit/skin.ts";

/**
 * Half of this span lies before the moment the face was seen, as far as the recording's ends
 * allow.
 */
const CHECK_SECONDS = 4;

/** A few seconds in which the face is seen, with the steps that wait. Null when none does. */
export function checkProject({
  params,
  project,
  rate,
  frames,
  touchUp = null,
}: Edit): string | null {
  const { file, source } = params;
  const steps = heldSteps(params, touchUp);
  const seen = touchUp?.faces.find(({ shapes }) => shapes);
  // Nothing to check when the touch-up is absent, none of its faces has shapes, or no step waits.
  if (!seen?.shapes || steps.length === 0) return null;
  const framesIn = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  // Whole frames as a fraction avoid rounding: at 30000/1001, 100 frames become 100100/30000s.
  const time = (count: number) => `${count * rate.den}/${rate.num}s`;
  const count = Math.min(frames, framesIn(CHECK_SECONDS));
  // Keeps the excerpt inside the recording. At 25 fps with 250 frames, count is 100: a face at 1 s
  // gives -25, raised to 0, and one at 9 s gives 175, lowered to 150 so that the excerpt ends on
  // the last frame.
  const from = Math.max(0, Math.min(framesIn(seen.t - CHECK_SECONDS / 2), frames - count));
  // The asset starts at the source's timecode, so the clip's start must be counted from there too.
  const begins = framesIn(source.tc_start_s ?? 0);
  const [start, length] = [time(begins + from), time(count)];
  const name = xml(basename(file));
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE fcpxml>",
    '<fcpxml version="1.11">',
    "<resources>",
    `<format id="r1" frameDuration="${rate.den}/${rate.num}s" width="${source.width}" height="${source.height}"/>`,
    `<asset id="r2" name="${name}" start="${time(begins)}" duration="${time(frames)}" hasVideo="1" hasAudio="1" format="r1">` +
      `<media-rep kind="original-media" src="${xml(pathToFileURL(file).href)}"/></asset>`,
    ...skinResources(params, steps),
    "</resources>",
    '<library><event name="Ottervale Scratch">',
    `<project name="${xml(`${project} skin check`)}">`,
    `<sequence format="r1" duration="${length}" tcStart="0s" tcFormat="NDF"><spine>`,
    `<asset-clip ref="r2" offset="0s" name="${name}" start="${start}" duration="${length}">` +
      `${skinFilters(params, steps, seen.shapes)}</asset-clip>`,
    "</spine></sequence></project></event></library></fcpxml>",
    "",
  ].join("\n");
}
