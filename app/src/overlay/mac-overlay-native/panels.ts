/**
 * NAME     panels: the native bar, the drawer below it, and the drawer's typing field
 * PURPOSE  Positions the panels, sets their buttons' state and reports presses.
 * SCOPE    Exports createPanels and NativePanels; index.ts merges them with the other operations.
 * NOTES    Positions are screen points from the top left, except the typing field's, which are relative to the drawer.
 *          One callback receives both panels' presses. Programmatic writes to the field are not reported as typing.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import { resolveSetComposeOpts } from "../gates/compose-mirror.ts";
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

/**
 * Parameters are unknown because they are checked at call time. Methods that return a boolean go
 * through tellPanel and lose the reason for a failure; those that return Drawn can carry an error
 * code.
 */
export interface NativePanels {
  createBar(x: unknown, y: unknown, width: unknown, height: unknown): boolean;
  /**
   * True without the addon as well, since nothing is left to take down. The other destroy and
   * unregister methods follow the same rule.
   */
  destroyBar(): boolean;
  setBarPosition(x: unknown, y: unknown): boolean;
  setBarButtonState(spec: unknown): Drawn;
  /** Passing anything but a function removes the callback. */
  registerButtonCallback(hear: unknown): boolean;
  unregisterButtonCallback(): boolean;

  /** An existing drawer is left where it is. */
  createDrawer(x: unknown, y: unknown, width: unknown, height: unknown): boolean;
  destroyDrawer(): boolean;
  setDrawerVisible(visible: unknown): boolean;
  setDrawerPosition(x: unknown, y: unknown): boolean;
  setDrawerSize(width: unknown, height: unknown): Drawn;
  /** Animates along a cubic Bézier curve, or jumps if the user prefers reduced motion. */
  setDrawerFrameAnimated(
    x: unknown,
    y: unknown,
    width: unknown,
    height: unknown,
    durationMs?: unknown,
    p1x?: unknown,
    p1y?: unknown,
    p2x?: unknown,
    p2y?: unknown,
  ): Drawn;
  setDrawerButtonState(spec: unknown): Drawn;

  createComposeInput(
    x: unknown,
    y: unknown,
    width: unknown,
    height: unknown,
    options?: unknown,
  ): Drawn;
  destroyComposeInput(): boolean;
  setComposeText(
    text: unknown,
    selectionStart?: unknown,
    selectionEnd?: unknown,
    options?: unknown,
  ): Drawn;
  getComposeText(): Drawn<{ text: string }>;
  registerComposeTextCallback(hear: unknown): boolean;
  unregisterComposeTextCallback(): boolean;
  setComposePlaceholder(text: unknown, color?: unknown): Drawn;
}

const EASE_MS = 320;
/**
 * Replaces curve values that are not numbers one by one: with only p1y = 0.5 the curve becomes
 * 0.22, 0.5, 0.36, 1.
 */
const EASE = [0.22, 1, 0.36, 1] as const;

const BAR_BUTTONS = ["x", "hide", "gear", "listen"];
/**
 * Also the list of buttons that may be `selected`, so a name added here is accepted by the drawer
 * and gets that field too.
 */
const FEATURE_PILLS = ["assist", "say", "solve", "recap"];
const DRAWER_BUTTONS = ["send", "cancel", ...FEATURE_PILLS];

interface StateField {
  name: string;
  isRight: (value: unknown) => boolean;
  /** The only buttons that have this field. */
  of?: readonly string[];
}
const COMMON: readonly StateField[] = [
  { name: "label", isRight: isText },
  { name: "pressed", isRight: isFlag },
  { name: "visible", isRight: isFlag },
];
/**
 * Order matters when several fields are wrong: the first failing one in the list gives the error
 * code.
 */
const BAR_STATE = [...COMMON, { name: "speaking", isRight: isFlag, of: ["listen"] }];
const DRAWER_STATE = [
  ...COMMON,
  { name: "disabled", isRight: isFlag },
  { name: "sending", isRight: isFlag, of: ["send"] },
  { name: "selected", isRight: isFlag, of: FEATURE_PILLS },
];

/**
 * Nothing is remembered between calls, neither frames nor button states. Rest parameters let one
 * array be both checked and passed on.
 */
export function createPanels(addon: Addon): NativePanels {
  return {
    createBar: (...frame) => tellPanel(addon, "createBar", { checks: framed(frame), args: frame }),
    destroyBar: () => tellPanel(addon, "destroyBar", { takesDown: true }),
    setBarPosition: (...at) => tellPanel(addon, "setBarPosition", { checks: placed(at), args: at }),
    setBarButtonState(spec) {
      const { checks, args } = buttonState(spec, BAR_BUTTONS, BAR_STATE);
      // Buttons have no `active` field; a caller that sends it means `pressed`.
      const active: Check = [!isRecord(spec) || spec["active"] === undefined, "invalid-active"];
      // `active` is tested last, so { button: "x", label: 3, active: true } fails with
      // invalid-label.
      const call = { checks: [...checks, active], args, fallback: "set-failed" };
      return askPanel(addon, "setBarButtonState", call);
    },
    registerButtonCallback: (hear) => tellPanel(addon, "registerButtonCallback", listener(hear)),
    unregisterButtonCallback: () =>
      tellPanel(addon, "unregisterButtonCallback", { takesDown: true }),

    createDrawer: (...frame) =>
      tellPanel(addon, "createDrawer", { checks: framed(frame), args: frame }),
    destroyDrawer: () => tellPanel(addon, "destroyDrawer", { takesDown: true }),
    // The error code is empty because tellPanel only looks at whether the check holds.
    setDrawerVisible: (visible) =>
      tellPanel(addon, "setDrawerVisible", { checks: [[isFlag(visible), ""]], args: [visible] }),
    setDrawerPosition: (...at) =>
      tellPanel(addon, "setDrawerPosition", { checks: placed(at), args: at }),
    setDrawerSize: (width, height) =>
      askPanel(addon, "setDrawerSize", {
        checks: [[isSize(width) && isSize(height), "invalid-size"]],
        args: [width, height],
        fallback: "resize-failed",
      }),
    // Nine arguments go out whatever was omitted: the frame, the duration and four curve values.
    // Only the frame is checked; a duration that is no number becomes 320, while -5 is passed as
    // it is.
    setDrawerFrameAnimated: (x, y, width, height, durationMs, ...curve) =>
      askPanel(addon, "setDrawerFrameAnimated", {
        checks: framed([x, y, width, height]),
        args: [
          x,
          y,
          width,
          height,
          isNumber(durationMs) ? durationMs : EASE_MS,
          ...EASE.map((usual, at) => (isNumber(curve[at]) ? curve[at] : usual)),
        ],
        fallback: "animate-failed",
      }),
    setDrawerButtonState: (spec) =>
      askPanel(addon, "setDrawerButtonState", {
        ...buttonState(spec, DRAWER_BUTTONS, DRAWER_STATE),
        fallback: "set-failed",
      }),

    createComposeInput: (x, y, width, height, options) =>
      askPanel(addon, "createComposeInput", {
        checks: framed([x, y, width, height]),
        args: [x, y, width, height, ...optional(options)],
        fallback: "create-failed",
      }),
    destroyComposeInput: () => tellPanel(addon, "destroyComposeInput", { takesDown: true }),
    setComposeText(text, selectionStart, selectionEnd, options) {
      // The arguments are built before the text is checked, and reading the length of null would
      // throw; 0 fills the place until the check refuses the call. For "abc" without a selection,
      // start and end are both 3.
      const start = isNumber(selectionStart) ? selectionStart : isText(text) ? text.length : 0;
      const end = isNumber(selectionEnd) ? selectionEnd : start;
      return askPanel(addon, "setComposeText", {
        checks: [[isText(text), "invalid-text"]],
        args: [text, start, end, resolveSetComposeOpts(options)],
        fallback: "set-failed",
      });
    },
    // Off macOS the answer is no-addon, because readPanel does not tell that case from a missing
    // addon.
    getComposeText: () => readPanel(addon, "getComposeText"),
    registerComposeTextCallback: (hear) =>
      tellPanel(addon, "registerComposeTextCallback", listener(hear)),
    unregisterComposeTextCallback: () =>
      tellPanel(addon, "unregisterComposeTextCallback", { takesDown: true }),
    setComposePlaceholder(text, color) {
      // askPanel would answer not-macos here; this early return is what makes the code no-addon.
      if (!addon.isMac) return { ok: false, error: "no-addon" };
      return askPanel(addon, "setComposePlaceholder", {
        checks: [[isText(text), "invalid-text"]],
        args: [text, ...optional(color)],
        fallback: "set-failed",
      });
    },
  };
}

/** Returns the button's name and the given fields that apply to it. */
function buttonState(
  spec: unknown,
  buttons: readonly string[],
  fields: readonly StateField[],
): { checks: Check[]; args: unknown[] } {
  // The empty args are not sent, as the failed check stops the call first.
  if (!isRecord(spec)) return { checks: [[false, "invalid-spec"]], args: [] };
  const button = spec["button"];
  const isOneOf = (names: readonly string[]) => isText(button) && names.includes(button);
  // Only undefined counts as not given. null is given and fails its check: visible: null yields
  // invalid-visible.
  const given = fields.filter(({ name }) => spec[name] !== undefined);
  // The button is checked before its fields. A field fails if its value is wrong or the button
  // does not have it: speaking on gear is refused even when false. Names outside `fields` are
  // dropped, so { button: "hide", label: "Expand", x: 1 } becomes "hide" and { label: "Expand" }.
  return {
    checks: [
      [isOneOf(buttons), "invalid-button"],
      ...given.map(({ name, isRight, of }): Check => [
        isRight(spec[name]) && (!of || isOneOf(of)),
        `invalid-${name}`,
      ]),
    ],
    args: [button, Object.fromEntries(given.map(({ name }) => [name, spec[name]]))],
  };
}

function placed([x, y]: readonly unknown[]): Check[] {
  return [[isNumber(x) && isNumber(y), "invalid-position"]];
}

/**
 * When position and size are both wrong, invalid-position is reported. Width and height must be
 * above 0.
 */
function framed([x, y, width, height]: readonly unknown[]): Check[] {
  return [...placed([x, y]), [isSize(width) && isSize(height), "invalid-size"]];
}

/**
 * There is no check, so a value that is no function is not refused: the addon is called without
 * arguments, which removes the callback.
 */
function listener(hear: unknown): { args: readonly unknown[] } {
  return { args: typeof hear === "function" ? [hear] : [] };
}
