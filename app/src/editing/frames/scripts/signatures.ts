/**
 * NAME     signatures: the script that reads frames at one small size
 * PURPOSE  Appends each picture as RGBA to one file, and prints a JSON list with each picture's own time.
 * NOTES    The picture is stretched to that size: bars beside it would count as black.
 */
import { OPENING } from "./shared.ts";

export const SIGNATURE_SCRIPT = `function run([file, out, request]) {${OPENING}
  const { w, h, frames } = JSON.parse(request);
  const generator = open(file);
  const space = $.CGColorSpaceCreateWithName($.kCGColorSpaceITUR_709);
  const pictures = $.NSMutableData.data;
  const answer = each(frames, ([value, timescale, tolerance]) => {
    const around = $.CMTimeMake(tolerance, timescale);
    const { image, at } = pictureAt(generator, $.CMTimeMake(value, timescale), around, [w * 4, w * 4]);
    const bytes = $.NSMutableData.dataWithLength(w * h * 4);
    const premultipliedLast = 1;
    const canvas = $.CGBitmapContextCreate(bytes.mutableBytes, w, h, 8, w * 4, space, premultipliedLast);
    $.CGContextDrawImage(canvas, $.CGRectMake(0, 0, w, h), image);
    $.CGContextRelease(canvas);
    $.CGImageRelease(image);
    pictures.appendData(bytes);
    return { at };
  });
  if (!pictures.writeToFileAtomically($(out), false)) throw new Error("the pictures could not be saved");
  return JSON.stringify(answer);
}`;
