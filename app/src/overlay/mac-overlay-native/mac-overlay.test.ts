/*
 * Runs the drawing calls against fake native functions and pins down three things: which error
 * wins when several apply, which region arguments are refused before the addon is called, and how
 * unusual native results are turned into plain ones. Instances come from createMacOverlay and not
 * from the cached macOverlay(), so a test does not inherit an addon from the one before it.
 */
import { expect, test, vi } from "vitest";
import { createMacOverlay } from "./index.ts";

/**
 * The fractional alpha is valid: a colour part may be any number from 0 to 255, whole or not.
 */
const INK = [0, 0, 0, 127.5];
const BOX = [1, 2, 300, 40];
const SHADOW = { offsetX: 0, offsetY: 1, blur: 2, colorRGBA: INK };

function overlay(addon: Record<string, (...args: unknown[]) => unknown> | null = null) {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  return createMacOverlay(true, () => ({ addon, error: addon ? null : "not found" }));
}

test("without the addon every call has its answer, and a wrong argument is named first", () => {
  const elsewhere = createMacOverlay(false, () => {
    throw new Error("nobody loads it there");
  });
  expect(elsewhere.renderText(1, "x", true, 0, [])).toEqual({ ok: false, error: "not-macos" });
  const missing = overlay();
  expect(missing.available).toBe(false);
  expect(missing.renderText("a", true, 0, 12, INK)).toMatchObject({ error: "invalid-x" });
  expect(missing.renderText("", 0, 0, 12, INK)).toMatchObject({ error: "no-addon" });
  expect([missing.createOverlay(0, 0, 1, 1), missing.destroyOverlay()]).toEqual([
    { ok: false },
    true,
  ]);
});

// Each failing row has a single fault on top of valid defaults, so its code can come from no other
// argument. The last row shows that weight 900 is accepted where 950 is not.
test.each([
  { ink: [0, 0, 0], error: "invalid-colorRGBA" },
  { ink: [0, 0, 0, 255.5], error: "invalid-colorRGBA" },
  { id: "", error: "invalid-regionId" },
  { box: [1, 2, 0, 40], error: "invalid-w" },
  { box: [1, 2, 300, -1], error: "invalid-h" },
  { look: [], error: "invalid-options" },
  { look: { weight: 950 }, error: "invalid-options" },
  { look: { shadow: { ...SHADOW, blur: -1 } }, error: "invalid-options" },
  { look: { surface: "all" }, error: "invalid-options" },
  { look: { weight: 900, shadow: SHADOW, letterSpacing: -0.5, surface: "drawer" }, error: null },
])(
  "a region with $look$id$box$ink: $error",
  ({ id = "note", box = BOX, ink = INK, look, error }) => {
    const draw = vi.fn(() => true);
    const [x, y, w, h] = box;
    const answer = overlay({ renderRegion: draw }).renderRegion(
      id,
      "hi",
      x,
      y,
      w,
      h,
      12,
      ink,
      look,
    );
    // The stub's bare true is wrapped as { ok: true }.
    expect(answer).toEqual(error ? { ok: false, error } : { ok: true });
    expect(draw).toHaveBeenCalledTimes(error ? 0 : 1);
  },
);

test("options that are not given are left out, and what the addon answers or raises is plain", () => {
  const draw = vi.fn((..._args: unknown[]): unknown => undefined);
  const raises = () => {
    throw new Error("");
  };
  const native = overlay({
    renderRegion: draw,
    clearRegion: raises,
    renderText: () => ({ ok: false }),
  });
  // The stub returns undefined, which is no record, so it is read as a boolean and means failure.
  expect(native.renderRegion("a", "b", 1, 2, 3, 4, 12, INK, null)).toEqual({ ok: false });
  expect(draw.mock.calls[0]).toHaveLength(8);
  expect(native.clearRegion("a", { surface: "overlay", weight: 5000 })).toEqual({
    ok: false,
    error: "clear-failed",
  });
  expect(native.clearRegion("a", { surface: "all" })).toMatchObject({ error: "invalid-options" });
  expect(native.clearAllRegions({ surface: "all" })).toMatchObject({ error: "no-addon" });
  // A record from the addon is handed back as it is, here without an error code.
  expect(native.renderText("", 0, 0, 12, INK)).toEqual({ ok: false });
});
