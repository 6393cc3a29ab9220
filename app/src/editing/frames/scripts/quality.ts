/**
 * NAME     quality: the script that reads small grey pictures for the quality measurement
 * PURPOSE  Appends them to one file, and prints a JSON list with the own time of each item's first picture.
 * NOTES    Kinds: "p" is a frame and the next one, "c" the centre of a frame, "e" one frame.
 */
import { OPENING } from "./shared.ts";

export const QUALITY_SCRIPT = `function run([file, out, request]) {${OPENING}
  const { w, h, cw, ch, cropDecode, items } = JSON.parse(request);
  const generator = open(file);
  const space = $.CGColorSpaceCreateWithName($.kCGColorSpaceGenericGrayGamma2_2);
  const exact = $.CMTimeMake(0, 1);
  const pictures = $.NSMutableData.data;

  /** Draws a picture so that its middle fills the size. */
  const grey = (image, width, height, [dw, dh]) => {
    const bytes = $.NSMutableData.dataWithLength(width * height);
    const canvas = $.CGBitmapContextCreate(bytes.mutableBytes, width, height, 8, width, space, 0);
    $.CGContextDrawImage(canvas, $.CGRectMake((width - dw) / 2, (height - dh) / 2, dw, dh), image);
    $.CGContextRelease(canvas);
    $.CGImageRelease(image);
    return bytes;
  };
  const answer = each(items, ({ k, t: [value, timescale, tolerance], fd: [num, den] }) => {
    const asked = $.CMTimeMake(value, timescale);
    const around = $.CMTimeMake(tolerance, timescale);
    if (k === "c") {
      const { image, size: [pw, ph], at } = pictureAt(generator, asked, around, cropDecode);
      const scale = Math.max(1, cw / pw, ch / ph);
      pictures.appendData(grey(image, cw, ch, [pw * scale, ph * scale]));
      return { at };
    }
    const first = pictureAt(generator, asked, around, [w * 2, w * 2]);
    const start = first.time;
    const shown = grey(first.image, w, h, [w, h]);
    if (k === "p") {
      const middleOfNext = $.CMTimeAdd(start, $.CMTimeMake(3 * num, 2 * den));
      const next = pictureAt(generator, middleOfNext, exact, [w * 2, w * 2]);
      shown.appendData(grey(next.image, w, h, [w, h]));
    }
    pictures.appendData(shown);
    return { at: first.at };
  });
  if (!pictures.writeToFileAtomically($(out), false)) throw new Error("the pictures could not be saved");
  return JSON.stringify(answer);
}`;
