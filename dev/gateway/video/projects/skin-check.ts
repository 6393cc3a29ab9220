/**
 * NAME     skin-check: a project beside the edit that tries the effects of its skin touch-up
 */
import { basename } from "node:path";
import { pathToFileURL } from "node:url";
import type { Edit } from "./project-files.ts";
import { xml } from "./xml-text.ts";
import { skinEffects, skinSteps } from "../edit/skin.ts";

const CHECK_SECONDS = 4;

/** The start of the recording, with every step on it. */
export function checkProject({ params, project, rate, frames }: Edit): string {
  const { file, source } = params;
  const time = (count: number) => `${count * rate.den}/${rate.num}s`;
  const start = time(Math.round(((source.tc_start_s ?? 0) * rate.num) / rate.den));
  const length = time(Math.min(frames, Math.round((CHECK_SECONDS * rate.num) / rate.den)));
  const name = xml(basename(file));
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE fcpxml>",
    '<fcpxml version="1.11">',
    "<resources>",
    `<format id="r1" frameDuration="${rate.den}/${rate.num}s" width="${source.width}" height="${source.height}"/>`,
    `<asset id="r2" name="${name}" start="${start}" duration="${time(frames)}" hasVideo="1" hasAudio="1" format="r1">` +
      `<media-rep kind="original-media" src="${xml(pathToFileURL(file).href)}"/></asset>`,
    ...skinEffects(),
    "</resources>",
    '<library><event name="Ottervale Scratch">',
    `<project name="${xml(`${project} skin check`)}">`,
    `<sequence format="r1" duration="${length}" tcStart="0s" tcFormat="NDF"><spine>`,
    `<asset-clip ref="r2" offset="0s" name="${name}" start="${start}" duration="${length}">${skinSteps()}</asset-clip>`,
    "</spine></sequence></project></event></library></fcpxml>",
    "",
  ].join("\n");
}
