/*
 * Calls the overlay as its users would, with valid and invalid arguments, and compares both the
 * returned value and what reached a fake addon. The helper builds a macOS instance around a record
 * of stub functions, or around a failed load when given none. Between them the tests fix which
 * error wins when several apply, how region and button fields are validated, and which defaults
 * are filled in before a native call.
 */
import { expect, test, vi } from "vitest";
import { createMacOverlay } from "./index.ts";

const INK = [0, 0, 0, 127.5];
const BOX = [1, 2, 300, 40];
const SHADOW = { offsetX: 0, offsetY: 1, blur: 2, colorRGBA: INK };

/**
 * With no argument the load yields no addon and the error "not found", a case createMacOverlay
 * warns about; hence the muted console.
 */
function overlay(addon: Record<string, (...args: unknown[]) => unknown> | null = null) {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  return createMacOverlay(true, () => ({ addon, error: addon ? null : "not found" }));
}

test("without the addon every call returns a result, and an invalid argument is reported first", () => {
  // The loader throws, so merely building this instance proves that load is not called off macOS.
  const elsewhere = createMacOverlay(false, () => {
    throw new Error("nobody loads it there");
  });
  expect(elsewhere.renderText(1, "x", true, 0, [])).toEqual({ ok: false, error: "not-macos" });
  const missing = overlay();
  expect(missing.available).toBe(false);
  // Drawing calls test arguments before the addon: true is no coordinate, so invalid-x wins over
  // no-addon. The empty text in the next call is valid and gets as far as the missing addon.
  expect(missing.renderText("a", true, 0, 12, INK)).toMatchObject({ error: "invalid-x" });
  expect(missing.renderText("", 0, 0, 12, INK)).toMatchObject({ error: "no-addon" });
  expect([missing.createOverlay(0, 0, 1, 1), missing.destroyOverlay()]).toEqual([
    { ok: false },
    true,
  ]);
});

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
    expect(answer).toEqual(error ? { ok: false, error } : { ok: true });
    // A refused argument must not reach the addon at all.
    expect(draw).toHaveBeenCalledTimes(error ? 0 : 1);
  },
);

test("omits options that are not given, and normalises what the addon returns or throws", () => {
  const draw = vi.fn((..._args: unknown[]): unknown => undefined);
  const raises = () => {
    throw new Error("");
  };
  const native = overlay({
    renderRegion: draw,
    clearRegion: raises,
    renderText: () => ({ ok: false }),
  });
  expect(native.renderRegion("a", "b", 1, 2, 3, 4, 12, INK, null)).toEqual({ ok: false });
  // Eight arguments, not nine: a null look is dropped instead of being passed on.
  expect(draw.mock.calls[0]).toHaveLength(8);
  // Clearing does not check the weight, so 5000 passes, and the stub's empty error message makes
  // way for the fallback code.
  expect(native.clearRegion("a", { surface: "overlay", weight: 5000 })).toEqual({
    ok: false,
    error: "clear-failed",
  });
  expect(native.clearRegion("a", { surface: "all" })).toMatchObject({ error: "invalid-options" });
  // The stub has no clearAllRegions; that gives no-addon rather than the message of a thrown
  // error.
  expect(native.clearAllRegions({ surface: "all" })).toMatchObject({ error: "no-addon" });
  expect(native.renderText("", 0, 0, 12, INK)).toEqual({ ok: false });
});

type Wish = Record<string, unknown>;
// `told` is the second argument the addon must get. The button's name goes first and on its own,
// and a field unknown to the panel, such as x: 1, is dropped. With label: 3 and active: true both
// wrong, label is reported because active is checked last.
test.each<{ panel: "Bar" | "Drawer"; spec: Wish | null; error?: string; told?: Wish }>([
  { panel: "Bar", spec: null, error: "invalid-spec" },
  { panel: "Bar", spec: { button: "ottervale" }, error: "invalid-button" },
  { panel: "Bar", spec: { button: "gear", speaking: false }, error: "invalid-speaking" },
  { panel: "Bar", spec: { button: "x", active: false }, error: "invalid-active" },
  { panel: "Bar", spec: { button: "x", label: 3, active: true }, error: "invalid-label" },
  { panel: "Bar", spec: { button: "listen", speaking: true }, told: { speaking: true } },
  { panel: "Bar", spec: { button: "hide", label: "Expand", x: 1 }, told: { label: "Expand" } },
  { panel: "Drawer", spec: { button: "cancel", sending: false }, error: "invalid-sending" },
  { panel: "Drawer", spec: { button: "send", selected: false }, error: "invalid-selected" },
  { panel: "Drawer", spec: { button: "recap", selected: true }, told: { selected: true } },
])("a button of the $panel given $spec: $error$told", ({ panel, spec, error, told }) => {
  const change = vi.fn(() => true);
  const native = overlay({ setBarButtonState: change, setDrawerButtonState: change });
  const answer = native[`set${panel}ButtonState`](spec);
  expect(answer).toEqual(error ? { ok: false, error } : { ok: true });
  expect(change.mock.calls).toEqual(told ? [[spec?.["button"], told]] : []);
});

test("without the addon, creating a panel fails and destroying one succeeds", () => {
  const missing = overlay();
  expect([missing.createBar(0, 0, 1, 1), missing.destroyBar()]).toEqual([false, true]);
  // Panels reverse the order of the drawing calls: null is an invalid spec, but the missing addon
  // is reported first.
  expect(missing.setBarButtonState(null)).toMatchObject({ error: "no-addon" });
  expect(missing.createSwitch("1", 0, 0, 1, 1)).toMatchObject({ error: "no-addon" });
  const elsewhere = createMacOverlay(false, () => ({ addon: null, error: null }));
  // A size of 0 by 0 is invalid too, but the platform is reported first. The two getters below
  // answer no-addon instead of not-macos.
  expect(elsewhere.setDrawerSize(0, 0)).toMatchObject({ error: "not-macos" });
  expect([elsewhere.getComposeText(), elsewhere.getSwitchState("1")]).toEqual([
    { ok: false, error: "no-addon" },
    { ok: false, error: "no-addon" },
  ]);
});

test("programmatic writes are silent, and omitted options take their defaults", () => {
  const calls: unknown[] = [];
  const hear =
    (name: string) =>
    (...args: unknown[]) =>
      calls.push([name, ...args]);
  const native = overlay({
    setDrawerFrameAnimated: hear("slide"),
    setComposeText: hear("text"),
    setSwitchState: hear("switch"),
    setScrollOffset: hear("scroll"),
    getPopUpValue: () => "bare",
    registerButtonCallback: hear("listen"),
  });
  // -5 is a number and goes through unchanged; only the missing curve falls back to its defaults.
  native.setDrawerFrameAnimated(10, 20, 300, 200, -5);
  native.setComposeText("abc");
  // With only a start given, the end follows it: 1 and 1, a caret instead of a selection.
  native.setComposeText("abc", 1, undefined, { suppressCallback: false });
  native.setSwitchState(4, true);
  expect(native.setSwitchState(4, 1)).toBe(false);
  native.setScrollOffset(4, 0, 9);
  expect(native.getPopUpValue(4)).toEqual({ ok: false, error: "get-failed" });
  expect(native.getPopUpValue("4")).toEqual({ ok: false, error: "invalid-handle" });
  // A string is not a callback, so the addon is called with no argument, which shows as a lone
  // ["listen"].
  native.registerButtonCallback("press");
  expect(calls).toEqual([
    ["slide", 10, 20, 300, 200, -5, 0.22, 1, 0.36, 1],
    ["text", "abc", 3, 3, { suppressCallback: true }],
    ["text", "abc", 1, 1, { suppressCallback: false }],
    ["switch", 4, true, { suppressCallback: true }],
    ["scroll", 4, 0, 9],
    ["listen"],
  ]);
});
