/**
 * NAME     surface: the addon's drawing surface and the text on it
 * PURPOSE  Draws text above the screen, either whole or in named regions that are updated separately.
 * SCOPE    Exports createSurface and NativeSurface; index.ts merges them with the other operations.
 * NOTES    Positions are points from the surface's top left. Each call fully defines its region; nothing is inherited.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import {
  type Addon,
  askAddon,
  type Check,
  type Drawn,
  isColor,
  isId,
  isSize,
  isText,
  optional,
  passOn,
} from "./call.ts";

/** The rendered size of the text, in points. */
type Measured = Drawn<{ w: number; h: number }>;

export interface NativeSurface {
  /** In screen points. A surface exists only if the result has `ok: true`. */
  createOverlay(x: number, y: number, width: number, height: number): unknown;
  destroyOverlay(): unknown;
  setPosition(x: number, y: number): unknown;
  setSize(width: number, height: number): unknown;
  isActive(): unknown;

  /** Draws over the existing content, up to the surface's edge. */
  renderText(text: unknown, x: unknown, y: unknown, fontSize: unknown, color: unknown): Measured;
  /** Wrapped into a box. */
  renderMultiLineText(
    text: unknown,
    x: unknown,
    y: unknown,
    w: unknown,
    h: unknown,
    fontSize: unknown,
    color: unknown,
  ): Measured;
  clear(): Drawn;

  /** An existing id is updated in place and keeps its stacking order. */
  renderRegion(
    id: unknown,
    text: unknown,
    x: unknown,
    y: unknown,
    w: unknown,
    h: unknown,
    fontSize: unknown,
    color: unknown,
    options?: unknown,
  ): Drawn;
  clearRegion(id: unknown, options?: unknown): Drawn;
  clearAllRegions(options?: unknown): Drawn;
}

export function createSurface(addon: Addon): NativeSurface {
  const refused = { ok: false };
  return {
    createOverlay: (...frame) =>
      passOn(addon, "createOverlay", frame, { missing: refused, failed: refused }),
    destroyOverlay: () => passOn(addon, "destroyOverlay", [], { missing: true, failed: false }),
    setPosition: (x, y) => passOn(addon, "setPosition", [x, y], { missing: false, failed: false }),
    setSize: (w, h) => passOn(addon, "setSize", [w, h], { missing: false, failed: false }),
    isActive: () => passOn(addon, "isActive", [], { missing: false, failed: false }),

    renderText: (text, x, y, fontSize, color) =>
      askAddon(addon, "renderText", {
        checks: [...textAt(text, x, y), ...inked(fontSize, color)],
        args: [text, x, y, fontSize, color],
        fallback: "render-failed",
      }),
    renderMultiLineText: (text, x, y, w, h, fontSize, color) =>
      askAddon(addon, "renderMultiLineText", {
        checks: [...textAt(text, x, y), ...boxed(w, h), ...inked(fontSize, color)],
        args: [text, x, y, w, h, fontSize, color],
        fallback: "render-failed",
        mayLack: true,
      }),
    clear: () => askAddon(addon, "clear", { fallback: "clear-failed" }),

    renderRegion: (id, text, x, y, w, h, fontSize, color, options) =>
      askAddon(addon, "renderRegion", {
        checks: [
          [isId(id), "invalid-regionId"],
          ...textAt(text, x, y),
          ...boxed(w, h),
          ...inked(fontSize, color),
          [isGiven(options, isRegionLook), "invalid-options"],
        ],
        args: [id, text, x, y, w, h, fontSize, color, ...optional(options)],
        fallback: "render-failed",
        mayLack: true,
      }),
    clearRegion: (id, options) =>
      askAddon(addon, "clearRegion", {
        checks: [
          [isId(id), "invalid-regionId"],
          [isGiven(options, isOn("overlay", "drawer")), "invalid-options"],
        ],
        args: [id, ...optional(options)],
        fallback: "clear-failed",
        mayLack: true,
      }),
    clearAllRegions: (options) =>
      askAddon(addon, "clearAllRegions", {
        checks: [[isGiven(options, isOn("overlay", "drawer", "all")), "invalid-options"]],
        args: optional(options),
        fallback: "clear-failed",
        mayLack: true,
      }),
  };
}

function textAt(text: unknown, x: unknown, y: unknown): Check[] {
  return [
    [isText(text), "invalid-text"],
    [isNumber(x), "invalid-x"],
    [isNumber(y), "invalid-y"],
  ];
}

function boxed(w: unknown, h: unknown): Check[] {
  return [
    [isSize(w), "invalid-w"],
    [isSize(h), "invalid-h"],
  ];
}

function inked(fontSize: unknown, color: unknown): Check[] {
  return [
    [isSize(fontSize), "invalid-fontSize"],
    [isColor(color), "invalid-colorRGBA"],
  ];
}

const oneOf =
  (...words: string[]) =>
  (value: unknown) =>
    isText(value) && words.includes(value);

const LOOK: readonly [field: string, check: (value: unknown) => boolean][] = [
  ["weight", (weight) => isNumber(weight) && weight >= 100 && weight <= 900],
  ["shadow", isShadow],
  ["lineHeightMultiple", isSize],
  ["letterSpacing", isNumber],
  ["alignment", oneOf("left", "center", "right")],
  ["lineBreakMode", oneOf("wrap", "truncateTail")],
  ["surface", oneOf("overlay", "drawer")],
];

function isRegionLook(options: unknown): boolean {
  return isRecord(options) && LOOK.every(([field, check]) => isGiven(options[field], check));
}

function isOn(...surfaces: string[]): (options: unknown) => boolean {
  return (options) => isRecord(options) && isGiven(options["surface"], oneOf(...surfaces));
}

function isShadow(shadow: unknown): boolean {
  if (!isRecord(shadow)) return false;
  const { offsetX, offsetY, blur, colorRGBA } = shadow;
  return (
    isNumber(offsetX) && isNumber(offsetY) && isNumber(blur) && blur >= 0 && isColor(colorRGBA)
  );
}

/** An omitted value passes the check. */
function isGiven(value: unknown, check: (value: unknown) => boolean): boolean {
  return value === undefined || value === null || check(value);
}
