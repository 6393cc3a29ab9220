/**
 * NAME     settings-panel: the native panel that holds some of the settings controls
 * PURPOSE  Creates controls by handle in a scrolling panel, updates them and reports the user's changes.
 * SCOPE    Exports createSettingsPanel and NativeSettingsPanel; index.ts merges them with the other operations.
 * NOTES    A secure field's text stays in the addon: it is never read here or included in events. Programmatic writes
 *          are not reported as changes.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import {
  type Addon,
  askPanel,
  type Check,
  type Drawn,
  isFlag,
  isSize,
  isText,
  optional,
  readPanel,
  tellPanel,
} from "./call.ts";

type Made = Drawn<{ handle: number }>;
/** Positions are relative to the content of `host`. */
type MakeControl = (
  host: unknown,
  x: unknown,
  y: unknown,
  w: unknown,
  h: unknown,
  options?: unknown,
) => Made;

export interface NativeSettingsPanel {
  /** In points of the screen. */
  createSettingsPanel(x: unknown, y: unknown, w: unknown, h: unknown, options?: unknown): Made;
  /** Also destroys all its controls. */
  destroySettingsPanel(): boolean;
  setSettingsPanelFrameAnimated(
    x: unknown,
    y: unknown,
    w: unknown,
    h: unknown,
    ms?: unknown,
  ): boolean;

  createScrollView: MakeControl;
  createSwitch: MakeControl;
  createPopUp: MakeControl;
  createSecureField: MakeControl;
  createTextField: MakeControl;

  setScrollContentHeight(handle: unknown, height: unknown): boolean;
  setScrollOffset(handle: unknown, x: unknown, y: unknown, options?: unknown): boolean;
  getScrollOffset(handle: unknown): Drawn;
  setSwitchState(handle: unknown, on: unknown, options?: unknown): boolean;
  getSwitchState(handle: unknown): Drawn;
  setPopUpItems(handle: unknown, items: unknown): boolean;
  setPopUpValue(handle: unknown, value: unknown, options?: unknown): boolean;
  getPopUpValue(handle: unknown): Drawn;
  setSecureFieldEnabled(handle: unknown, enabled: unknown): boolean;
  setSecureFieldPlaceholder(handle: unknown, text: unknown): boolean;
  setSecureText(handle: unknown, text: unknown, options?: unknown): boolean;
  /** Returns metadata about the input, never the text. */
  getSecureFieldMeta(handle: unknown): Drawn;
  setTextFieldValue(handle: unknown, text: unknown, options?: unknown): boolean;

  registerSettingsControlCallback(hear: unknown): boolean;
  unregisterSettingsControlCallback(): boolean;
}

const SLIDE_MS = 180;
const SILENT = { suppressCallback: true };

export function createSettingsPanel(addon: Addon): NativeSettingsPanel {
  const make =
    (operation: string): MakeControl =>
    (host, x, y, w, h, options) =>
      askPanel(addon, operation, {
        checks: [[isNumber(host) && isNumber(x) && isNumber(y) && isSize(w) && isSize(h), SIZE]],
        args: [host, x, y, w, h, ...optional(options)],
        fallback: "create-failed",
      });
  const read = (operation: string) => (handle: unknown) =>
    readPanel(addon, operation, {
      checks: [[isNumber(handle), "invalid-handle"]],
      args: [handle],
    });
  const write = (operation: string, handle: unknown, isRight: boolean, ...args: unknown[]) => {
    const checks: Check[] = [[isNumber(handle) && isRight, ""]];
    return tellPanel(addon, operation, { checks, args: [handle, ...args] });
  };
  const silently = (options: unknown) => (isRecord(options) ? options : SILENT);

  return {
    createSettingsPanel: (x, y, w, h, options) =>
      askPanel(addon, "createSettingsPanel", {
        checks: [[isNumber(x) && isNumber(y) && isSize(w) && isSize(h), SIZE]],
        args: [x, y, w, h, ...optional(options)],
        fallback: "create-failed",
      }),
    destroySettingsPanel: () => tellPanel(addon, "destroySettingsPanel", { takesDown: true }),
    setSettingsPanelFrameAnimated: (x, y, w, h, ms) =>
      tellPanel(addon, "setSettingsPanelFrameAnimated", {
        checks: [[[x, y, w, h].every(isNumber), ""]],
        args: [x, y, w, h, isNumber(ms) ? ms : SLIDE_MS],
      }),

    createScrollView: make("createScrollView"),
    createSwitch: make("createSwitch"),
    createPopUp: make("createPopUp"),
    createSecureField: make("createSecureField"),
    createTextField: make("createTextField"),

    setScrollContentHeight: (handle, height) =>
      write("setScrollContentHeight", handle, isNumber(height), height),
    setScrollOffset: (handle, x, y, options) =>
      write("setScrollOffset", handle, isNumber(x) && isNumber(y), x, y, ...optional(options)),
    getScrollOffset: read("getScrollOffset"),
    setSwitchState: (handle, on, options) =>
      write("setSwitchState", handle, isFlag(on), on, silently(options)),
    getSwitchState: read("getSwitchState"),
    setPopUpItems: (handle, items) => write("setPopUpItems", handle, Array.isArray(items), items),
    setPopUpValue: (handle, value, options) =>
      write("setPopUpValue", handle, isText(value), value, silently(options)),
    getPopUpValue: read("getPopUpValue"),
    setSecureFieldEnabled: (handle, enabled) =>
      write("setSecureFieldEnabled", handle, isFlag(enabled), enabled),
    setSecureFieldPlaceholder: (handle, text) =>
      write("setSecureFieldPlaceholder", handle, isText(text), text),
    setSecureText: (handle, text, options) =>
      write("setSecureText", handle, isText(text), text, silently(options)),
    getSecureFieldMeta: read("getSecureFieldMeta"),
    setTextFieldValue: (handle, text, options) =>
      write("setTextFieldValue", handle, isText(text), text, silently(options)),

    registerSettingsControlCallback: (hear) =>
      tellPanel(addon, "registerSettingsControlCallback", {
        args: typeof hear === "function" ? [hear] : [],
      }),
    unregisterSettingsControlCallback: () =>
      tellPanel(addon, "unregisterSettingsControlCallback", { takesDown: true }),
  };
}

/** Also used for an invalid host or position. */
const SIZE = "invalid-size";
