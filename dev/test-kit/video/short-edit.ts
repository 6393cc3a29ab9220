/**
 * NAME     short-edit: a project file of two cuts, with the movie that it plays
 * SCOPE    shortEdit, for tests of the simulated editors
 */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { ffmpeg } from "./ffmpeg.ts";

const xml = (text: string): string =>
  text.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/"/g, "&quot;");

/** Two seconds of a movie that is made in `folder`. */
export function shortEdit(folder: string, project: string): string {
  const media = join(folder, "Trip & home.mov");
  const sources = "-f lavfi -i testsrc=s=64x36:r=25:d=3 -f lavfi -i sine=d=3";
  ffmpeg(`${sources} -c:v libx264 -c:a aac`, media);
  const clip = (offset: number, start: number) =>
    `<asset-clip ref="r2" offset="${offset}s" name="Trip" start="${start}s" duration="1s"/>`;
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE fcpxml>
<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s" width="64" height="36"/>
<asset id="r2" name="Trip" start="0s" duration="3s" hasVideo="1" hasAudio="1" format="r1"><media-rep kind="original-media" src="${xml(pathToFileURL(media).href)}"/></asset></resources>
<library><event name="Ottervale"><project name="${xml(project)}"><sequence format="r1" duration="2s"><spine>${clip(0, 0)}${clip(1, 2)}</spine></sequence></project></event></library></fcpxml>
`;
}
