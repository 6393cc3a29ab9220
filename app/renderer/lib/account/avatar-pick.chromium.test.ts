import { expect, test } from "vitest";
import { AVATAR_CAP, AvatarPick, MAX_SOURCE_BYTES } from "./avatar-pick.ts";

type Paint = (context: CanvasRenderingContext2D, width: number, height: number) => void;

async function pictureFile(width: number, height: number, paint: Paint): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (context) paint(context as unknown as CanvasRenderingContext2D, width, height);
  return new File([await canvas.convertToBlob()], "me.png", { type: "image/png" });
}

async function pixels(data: string): Promise<{ side: number; at: (x: number) => number[] }> {
  const image = new Image();
  image.src = data;
  await image.decode();
  const context = new OffscreenCanvas(image.width, image.height).getContext("2d");
  context?.drawImage(image, 0, 0);
  const at = (x: number) => [
    ...(context?.getImageData(x, image.height / 2, 1, 1).data.slice(0, 3) ?? []),
  ];
  return { side: image.width, at };
}

test("a wide picture is cut to its middle square, and its transparent parts turn white", async () => {
  const file = await pictureFile(1000, 500, (context) => {
    context.fillStyle = "#f00";
    context.fillRect(0, 0, 250, 500); // outside the square
    context.fillStyle = "#00f";
    context.fillRect(250, 0, 250, 500);
  });
  const picked = await AvatarPick.pick(file);
  if (!picked.ok) throw new Error(picked.reason);
  const { side, at } = await pixels(picked.data);
  expect(side).toBe(128);
  const [red = 255, , blue = 0] = at(8);
  expect([red < 30, blue > 225]).toEqual([true, true]);
  expect(Math.min(...at(120))).toBeGreaterThan(240);
});

test("the result fits the store's limit, however detailed the picture is", async () => {
  const file = await pictureFile(512, 512, (context, width, height) => {
    const noise = context.createImageData(width, height);
    let seed = 1;
    for (let i = 0; i < noise.data.length; i++)
      noise.data[i] = i % 4 === 3 ? 255 : (seed = (seed * 16807) % 2147483647) & 255;
    context.putImageData(noise, 0, 0);
  });
  const picked = await AvatarPick.pick(file);
  expect(picked.ok && picked.data.length).toBeLessThanOrEqual(AVATAR_CAP);
  expect(picked.ok).toBe(true);
});

test.each([
  { name: "another type", type: "image/gif", size: 9, says: "Choose a PNG, JPEG or WebP picture." },
  { name: "a huge file", type: "image/png", size: MAX_SOURCE_BYTES + 1, says: "too large" },
  { name: "no picture at all", type: "image/png", size: 9, says: "Couldn’t open that picture." },
])("refuses $name", async ({ type, size, says }) => {
  const file = new File(["not a picture"], "me", { type });
  Object.defineProperty(file, "size", { value: size });
  const picked = await AvatarPick.pick(file);
  expect(picked.ok ? "" : AvatarPick.message(picked.reason)).toContain(says);
});
