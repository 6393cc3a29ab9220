import { expect, test } from "vitest";
import { isRetiredAction } from "#main/services/settings/migrations.ts";
import { accessibilityPromptPlan, inputTapPlan } from "./ax-prompt.ts";
import { persistenceOp } from "./persistence-sync.ts";
import { refusalAction, refusalCardText } from "./refusal-action.ts";
import { type ReopenState, reopenAction } from "./reopen.ts";
import { talkReleaseKind, tapOpensBox } from "./talk-tap.ts";
import { tapShortcuts } from "./tap-lines.ts";
import { firstRunGesture, windowPosture } from "./window-posture.ts";

test.each<[said: string, state: Partial<ReopenState>, action: string]>([
  ["while the app quits, with no window left", { quitting: true, windows: 0 }, "none"],
  ["with no window left, before start-up is over", { windows: 0, settled: false }, "create"],
  ["by a click on the Dock before start-up is over", { settled: false }, "none"],
  ["with its window on screen", { visible: true }, "focus"],
  ["while setup has not painted", { firstRunPending: true }, "none"],
  ["while setup is on screen", { firstRunPending: true, visible: true }, "focus"],
  ["at home", {}, "present"],
  ["in the native posture", { nativeOnly: true, visible: true }, "none"],
])("the app is opened again %s", (_said, state, action) => {
  expect(reopenAction({ windows: 2, settled: true, ...state })).toBe(action);
});

test("setup owns the window until it has finished", () => {
  expect(windowPosture({ firstRunPending: true, settingsOnly: true })).toBe("first-run");
  const during = (gesture: "present" | "dismiss" | "home", shown: boolean) =>
    firstRunGesture(gesture, { pending: true, shown });
  expect([during("present", true), during("present", false)]).toEqual(["focus", "wait"]);
  expect([during("dismiss", true), during("home", true)]).toEqual(["keep", "keep"]);
  expect(firstRunGesture("home", { pending: false })).toBe("own");
});

test.each([
  { trigger: "user", first: true, prompted: true, plan: [true, false, "asked"] },
  { trigger: "user", first: false, prompted: true, plan: [true, true, "asked"] },
  { trigger: "user", first: false, prompted: false, plan: [true, true, "asked"] },
  { trigger: "auto", first: true, prompted: false, plan: [false, false, "first-run"] },
  { trigger: "auto", first: false, prompted: true, plan: [false, false, "once"] },
  { trigger: "auto", first: false, prompted: false, plan: [true, true, "auto"] },
] as const)("Accessibility, $trigger, setup $first, asked before $prompted", (row) => {
  const { trigger, first: firstRunPending, prompted } = row;
  const { ask, notice, why } = accessibilityPromptPlan({ trigger, firstRunPending, prompted });
  expect([ask, notice, why]).toEqual(row.plan);
});

test("the input tap triggers no system prompt before setup's own step", () => {
  expect(inputTapPlan({ trusted: null, firstRunPending: true }).start).toBe(false);
  expect(inputTapPlan({ trusted: true, firstRunPending: true }).start).toBe(true);
  expect(inputTapPlan({ trusted: null, firstRunPending: false }).start).toBe(true);
});

test("settings that could not be read leave the login agent alone", () => {
  let pending = false;
  const store = (settings: unknown) => ({
    getSettings() {
      pending = settings === "locked"; // known only after the read
      return settings;
    },
    keyPending: () => pending,
  });
  expect(persistenceOp(store({ backgroundPersistence: true }))).toEqual({ on: true });
  expect(persistenceOp({ getSettings: () => ({}) })).toEqual({ on: false });
  expect(persistenceOp(store({ _corrupt: true }))).toBeNull();
  expect(persistenceOp(store("locked"))).toBeNull();
  expect(persistenceOp(null)).toBeNull();
});

test("a refusal card has one button, and its text does not repeat the action", () => {
  expect(refusalAction({ action: "sign-in" })).toMatchObject({ target: "account" });
  for (const payload of [{ action: "constructor" }, { action: "wait" }, "update", null])
    expect(refusalAction(payload)).toBeNull();
  const cases = [
    ["You’ve used it all up. See Settings → Usage & Plan.", "You’ve used it all up."],
    ["See Settings → Usage & Plan.", "See Settings → Usage & Plan."],
    ["Sign in! See Settingsabc.", "Sign in! See Settingsabc."],
    ["  ", "  "],
    [null, ""],
  ];
  for (const [message, text] of cases) expect(refusalCardText(message)).toBe(text);
});

test("a tap of the talk chord opens typing only where typing is hidden", () => {
  expect([tapOpensBox("panel"), tapOpensBox("helper")]).toEqual([true, false]);
  expect([0, 249, 250, -1, Number.NaN, "100"].map(talkReleaseKind)).toEqual([
    "tap",
    "tap",
    "none",
    "none",
    "none",
    "none",
  ]);
});

test("registers only bound chords of supported actions", () => {
  const keybindings = { toggleBar: " Ctrl+K ", assist: "Ctrl+Return", draw: "  ", talk: 7 };
  expect(tapShortcuts(keybindings, isRetiredAction)).toEqual([
    { action: "toggleBar", accel: " Ctrl+K " },
  ]);
  expect(tapShortcuts(["Ctrl+K"], isRetiredAction)).toEqual([]);
});
