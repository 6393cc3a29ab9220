import sharp from "sharp";
import { expect, test } from "vitest";
import { captionLook, type TimedPicture } from "./index.ts";

const [WIDTH, HEIGHT] = [270, 480];
const WORDS = ["MAKE THE", "CALL NOW", "BEFORE YOU", "GO HOME", "NOBODY", "TOLD ME", "HOW LOUD"];

/** A speaker close to the camera, with outlined captions across the neck. */
async function pictureAt(i: number, fill: string): Promise<TimedPicture> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}">
    <rect width="100%" height="100%" fill="#8f9a8c"/>
    <ellipse cx="${134 + (i % 3)}" cy="250" rx="125" ry="190" fill="#B87D5B"/>
    <text x="135" y="300" text-anchor="middle" font-family="DejaVu Sans" font-weight="bold"
      font-size="30" fill="${fill}" stroke="#000" stroke-width="5" paint-order="stroke"
      stroke-linejoin="round">${WORDS[Math.floor(i / 3) % WORDS.length]}</text></svg>`;
  const data = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer();
  return { t: i / 4, width: WIDTH, height: HEIGHT, data, channels: 4 };
}

test.each(["#FFFFFF", "#FFE000"])("the skin behind %s letters is no spoken word", async (fill) => {
  const pictures = await Promise.all(Array.from({ length: 20 }, (_, i) => pictureAt(i, fill)));
  const look = captionLook(pictures);
  expect(look).toMatchObject({ shown: true, spoken: null });
});
