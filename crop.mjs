/*
 * Cuts a rectangle from an image; arguments are input, output, left, top, width and height.
 */
import sharp from "sharp";
const [i, o, x, y, w, h] = process.argv.slice(2);
await sharp(i).extract({ left: +x, top: +y, width: +w, height: +h }).toFile(o);
