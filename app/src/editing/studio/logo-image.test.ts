/*
 * Feeds real files to createLogoImage and checks the size of the PNG it returns, the size it
 * reports, and null for a file it can't use.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { images } from "#dev/shell/electron-api/images.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createLogoImage } from "./logo-image.ts";

const folder = testFolder();

function png(width: number, height: number): string {
  const file = folder("logo.png");
  const pixels = Buffer.alloc(width * height * 4, 200);
  writeFileSync(file, images.createFromBitmap(pixels, { width, height }).toPNG());
  return file;
}
/**
 * The rejected call makes the reader fall back to createFromPath, so the full-size picture reaches
 * the scaling step.
 */
const noThumbnails = {
  ...images,
  createThumbnailFromPath: async () => {
    throw new Error("no thumbnail maker");
  },
};

test("a large logo is scaled down, and keeps its own size as the proportion", async () => {
  const logo = await createLogoImage(noThumbnails)(png(2000, 1000));
  expect(logo).toMatchObject({ width: 2000, height: 1000 });
  // The longer side sets the scale: 512 / 2000 is 0.256, and 1000 * 0.256 is 256.
  expect(images.createFromDataURL(logo?.dataUrl ?? "").getSize()).toEqual({
    width: 512,
    height: 256,
  });
  expect(await createLogoImage(images)(png(300, 200))).toMatchObject({ width: 300, height: 200 });
});

test("a file that is no picture gives no logo", async () => {
  writeFileSync(folder("notes.png"), "not a picture");
  expect(await createLogoImage(images)(folder("notes.png"))).toBeNull();
  // A relative path is turned down before anything is read.
  expect(await createLogoImage(images)("logo.png")).toBeNull();
});
