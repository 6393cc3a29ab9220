/*
 * Checks the character's drawing from outside: the palettes of known and unknown skins, the length
 * and angle of the pencil, and the SVG text that markup returns for default and explicit options.
 * The expected colours and numbers are written out, so a change to the drawing's sums shows up
 * here.
 */
import { expect, test } from "vitest";
import {
  nativeSkinPalette,
  gripOf,
  markup,
  MOXEL_SKINS,
  moxelDerivePalette,
  moxelResolveSkin,
  moxelSkinPalette,
  solvePencil,
} from "./index.ts";

// A name must match exactly, so a capital letter fails. "toString" would slip through a lookup
// that accepts keys inherited from Object.prototype.
test.each([undefined, null, 3, "charcoal", "Coral", "toString"])("%s is not a skin", (skin) => {
  expect(moxelResolveSkin(skin)).toBe("turquoise");
  expect(moxelSkinPalette(skin)).toBe(moxelSkinPalette("turquoise"));
});

test("each skin is its own colour in the middle, lit on one side and shaded on the other", () => {
  for (const [skin, base] of Object.entries(MOXEL_SKINS)) {
    expect(moxelSkinPalette(skin).shell[1]).toBe(base);
  }
  expect(moxelSkinPalette("turquoise").limbL[0]).toBe("#17CCBC");
  expect(moxelSkinPalette("white").shell[0]).toBe("#FAFAF8"); // still seen on a white page
  expect(moxelDerivePalette("#FFFFFF").shell[0]).toBe("#FFFFFF"); // never darker than its base
  expect(nativeSkinPalette("charcoal").shell[0]).toBe("#656E71");
});

test("the drawing pencil reaches from Moxel's palm to the nib", () => {
  expect(solvePencil()).toEqual({ rot: -9.8147, len: 21.0172 });
});

test("a plain drawing is a turquoise Moxel without pencils", () => {
  const drawn = markup();
  // The height follows from the width and the viewBox: 100 * 164 / 162 = 101.2345…
  expect(drawn).toMatch(
    /^<svg [^>]*viewBox="-14 0 162 164" width="100" height="101\.2345\d*" role="img" aria-label="Moxel">/,
  );
  expect(drawn).toContain('stop-color="#3DDFCF"');
  expect(drawn).not.toContain("moxel-pencil");
  // Two drawings on one page need different ids, or a reference in one could resolve to an element
  // of the other.
  expect(markup()).not.toContain(/id="(mox-crown-[^"]+)"/.exec(drawn)?.[1]);
});

test("honours explicit options, even empty ones", () => {
  const drawn = markup({ uid: 0, size: 0, title: "", pencil: true, skin: "coral" });
  expect(drawn).toMatch(/width="0" height="0" role="img" aria-label="">/);
  expect(drawn).toContain('id="mox-shell-0"');
  expect(drawn.match(/class="moxel-pencil[" ]/g)).toHaveLength(2);
  expect(markup({ title: 'the "other" one' })).toContain('aria-label="the &quot;other&quot; one"');
  for (const side of ["l", "r"] as const)
    for (const layer of ["front", "back"] as const)
      expect(drawn).toContain(`class="moxel-${gripOf(side, layer)}"`);
});
