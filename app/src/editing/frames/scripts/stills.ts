/**
 * NAME     stills: the script that saves frames as small JPEGs
 * PURPOSE  Writes still-0.jpg and on into a folder, and prints a JSON list with each picture's own time.
 */
import { JPEG, OPENING } from "./shared.ts";

export const STILL_SCRIPT = `function run([file, folder, request]) {${OPENING}${JPEG}
  const { long, maxBytes, quality, frames } = JSON.parse(request);
  const generator = open(file);
  return JSON.stringify(each(frames, ([value, timescale, tolerance], i) => {
    const around = $.CMTimeMake(tolerance, timescale);
    const { image, at } = pictureAt(generator, $.CMTimeMake(value, timescale), around, [long, long]);
    saveJpeg(image, folder + "/still-" + i + ".jpg", quality, maxBytes);
    $.CGImageRelease(image);
    return { at };
  }));
}`;
