/**
 * NAME     sheet: the script that draws frames of recordings on one JPEG
 * PURPOSE  Writes the sheet, and prints each picture's own time and the quality that was used.
 * NOTES    A frame keeps its shape within its box. Its label stands on a dark plate in the lower left corner, so that it
 *          can be read on any picture.
 */
import { JPEG, OPENING } from "./shared.ts";

export const SHEET_SCRIPT = `function run([file, out, request]) {${OPENING}${JPEG}
  ObjC.import("AppKit");
  const { size, decode, font, bg, maxBytes, quality, tiles } = JSON.parse(request);
  const [width, height] = size;
  const space = $.CGColorSpaceCreateWithName($.kCGColorSpaceSRGB);
  const noAlpha = 5;
  const pixels = $.NSMutableData.dataWithLength(width * height * 4);
  const canvas = $.CGBitmapContextCreate(pixels.mutableBytes, width, height, 8, width * 4, space, noAlpha);
  $.CGContextSetRGBFillColor(canvas, bg, bg, bg, 1);
  $.CGContextFillRect(canvas, $.CGRectMake(0, 0, width, height));
  $.NSGraphicsContext.setCurrentContext($.NSGraphicsContext.graphicsContextWithCGContextFlipped(canvas, false));
  const letters = $.NSMutableDictionary.dictionary;
  letters.setObjectForKey($.NSFont.boldSystemFontOfSize(font), $.NSFontAttributeName);
  letters.setObjectForKey($.NSColor.whiteColor, $.NSForegroundColorAttributeName);

  const opened = {};
  const drawn = each(tiles, ({ f: [value, timescale, tolerance], box: [x, y, w, h], label, file: own = file }) => {
    const bottom = height - y - h;
    try {
      const generator = (opened[own] = opened[own] || open(own));
      const around = $.CMTimeMake(tolerance, timescale);
      const { image, size: [pw, ph], at } = pictureAt(generator, $.CMTimeMake(value, timescale), around, decode);
      const scale = Math.min(w / pw, h / ph);
      const [dw, dh] = [pw * scale, ph * scale];
      $.CGContextDrawImage(canvas, $.CGRectMake(x + (w - dw) / 2, bottom + (h - dh) / 2, dw, dh), image);
      $.CGImageRelease(image);
      return { at };
    } finally {
      const text = $(label);
      const { width: tw, height: th } = text.sizeWithAttributes(letters);
      $.CGContextSetRGBFillColor(canvas, 0, 0, 0, 0.7);
      $.CGContextFillRect(canvas, $.CGRectMake(x, bottom, Math.min(w, tw + 8), th + 2));
      text.drawAtPointWithAttributes($.NSMakePoint(x + 4, bottom + 1), letters);
    }
  });
  const used = saveJpeg($.CGBitmapContextCreateImage(canvas), out, quality, maxBytes);
  return JSON.stringify({ tiles: drawn, quality: used });
}`;
