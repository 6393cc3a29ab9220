/*
 * Exercises the surface gate from whole verdicts down to single helpers. The first table runs acts
 * on stored screens and compares two verdicts, and the tests after it build or alter scenes to
 * reach particular branches: oversized alerts, Windows dialogs, empty windows, the desktop,
 * Settings pages and failed reads. Altered screens are spread copies, so the shared SCREENS stay
 * as they are. The platform table is shared state that one test replaces.
 */
import { afterEach, describe, expect, test } from "vitest";
import {
  checkVerdict,
  OWN_PID,
  PID,
  RECORDED_SURFACES,
  SCREENS,
  verbVerdict,
} from "#dev/fixtures/recorded-surfaces.ts";
import { usePlatformApps } from "../platform-browsers.ts";
import {
  axSheetsOf,
  coveredFront,
  desktopFront,
  harmlessPaneJump,
  harmlessSettingsPane,
  makeSurfaceCheck,
  pointSurface,
  SIMPLE_SHEET_MAX,
  typingOnly,
} from "./index.ts";

// Without this reset, the settingsPageOf stub from the Windows page test would stay in place for
// tests that run after it.
afterEach(() => usePlatformApps(null));

test.each(RECORDED_SURFACES)("on $on, $act: $verb, $check", async ({ on, act, verb, check }) => {
  expect(verbVerdict(SCREENS[on], act)).toBe(verb);
  expect(await checkVerdict(SCREENS[on], act)).toBe(check);
});

test("a refusal names the window, when asked to explain", () => {
  const { windows, front } = SCREENS["another app's window on top"];
  const around = { windows, targetPid: PID, ownPids: [OWN_PID] };
  const refused = { refuse: true, why: "cross-app", owner: "Otter Chat" };
  expect(coveredFront(front, around)).toEqual(refused);
  expect(coveredFront(front, { ...around, explain: true })).toEqual({
    ...refused,
    window: { owner: "Otter Chat", layer: 0, w: 420, h: 300 },
  });
  // A target pid of 0 is not a valid pid, so pointSurface allows the click before it looks at any
  // window.
  expect(pointSurface({ x: 500, y: 400 }, { ...around, targetPid: 0 })).toEqual({ refuse: false });
});

test("an alert with too many elements is not a simple alert", async () => {
  // Adding SIMPLE_SHEET_MAX lines to the alert's own elements takes the count over the limit. The
  // last test shows that Return passes on the same alert without them.
  const alert = SCREENS["an alert"];
  const lines = Array.from({ length: SIMPLE_SHEET_MAX }, () => ({ role: "AXStaticText", win: 0 }));
  const scene = { ...alert.scene, targets: [...(alert.scene.targets ?? []), ...lines] };
  expect(await checkVerdict({ ...alert, scene }, { member: "key", keys: "return" })).toBe(
    "system-surface",
  );
});

test.each([
  { dialog: ["AXTab Indents and Spacing", "AXPopUpButton Line spacing:"], verdict: "runs" },
  { dialog: ["AXPopUpButton Sort by", "AXPopUpButton Order"], verdict: "runs" },
  { dialog: ["AXPopUpButton Size", "AXButton Place order"], verdict: "system-surface" },
  { dialog: ["AXComboBox File name:"], verdict: "system-surface" },
  { dialog: ["AXComboBox Назва", "FileNameControlHost"], verdict: "system-surface" },
])("on Windows a click in an app's dialog with $dialog: $verdict", async ({ dialog, verdict }) => {
  // Both frames are centred on x = 720 (1440 / 2 and 500 + 440 / 2), so sheetOnTop takes the
  // dialog for a sheet. Off centre, it would find none, and the dialog's contents would not be
  // judged.
  const main = { x: 0, y: 0, w: 1440, h: 860 };
  const front = { x: 500, y: 250, w: 440, h: 300 };
  const [first = "", nativeId] = dialog;
  // A second entry that starts with "AX" is another element. Otherwise it is only the native id of
  // the first, as with FileNameControlHost.
  const elements = (nativeId?.startsWith("AX") ? dialog : [first]).map((shown, at) => {
    // The capture group keeps the rest of the text in one piece: "AXTab Indents and Spacing" gives
    // the role AXTab and the label "Indents and Spacing".
    const [role, label] = shown.split(/ (.*)/u);
    const bounds = { x: 520, y: 270 + at * 24, w: 200, h: 20 };
    return { role, label, win: 0, bounds, nativeId };
  });
  const screen = {
    bundle: "winword.exe",
    front,
    windows: [front, main].map((bounds, at) => ({
      id: at + 1,
      pid: PID,
      layer: 0,
      owner: "Word",
      bounds,
    })),
    scene: {
      granted: true,
      pid: PID,
      app: "winword.exe",
      windowBounds: front,
      windows: [
        { index: 0, bounds: front, focused: true, modal: true },
        { index: 1, bounds: main, focused: false, modal: false },
      ],
      targets: [...elements, { role: "AXTextArea", label: "Page 1", win: 1, bounds: main }],
    },
  };
  // A click is not typing, so the suggestion list exception cannot apply and the verdict rests on
  // what the dialog holds.
  const click = { member: "left_click", dip: { x: 600, y: 300 } };
  expect(await checkVerdict(screen, click)).toBe(verdict);
});

test("an empty window is a sheet only when it has the focus", () => {
  const empty = { x: 300, y: 100, w: 200, h: 200 };
  const cleared = (focus: number) => {
    const windows = [empty, { x: 0, y: 0, w: 800, h: 600 }].map((bounds, index) => ({
      index,
      bounds,
      focused: index === focus,
    }));
    const ax = axSheetsOf(
      { granted: true, pid: PID, windows, targets: [{ role: "AXTextArea", win: 1 }] },
      PID,
    );
    // The comparison is by identity, so axSheetsOf has to hand back the same bounds object it was
    // given, not a copy.
    return ax.ok && ax.notSheet.includes(empty);
  };
  // With the focus on the large window the empty one is cleared. With the focus on itself it still
  // counts as a sheet.
  expect([cleared(1), cleared(0)]).toEqual([true, false]);
});

test("a full-screen window is not the desktop", () => {
  const { windows, front } = SCREENS["the desktop, with Settings open on it"];
  // Though it starts 25 down, this frame covers at least 0.9 of the front's area, so desktopFront
  // takes it for the app's own listed window.
  const full = { id: 1, pid: PID, layer: 0, owner: "Finder", bounds: { ...front, y: 25, h: 875 } };
  expect(desktopFront(front, windows, PID, [OWN_PID])).toBe(true);
  // Without the own pids the overlay proves nothing, so the menu bar alone has to show that this
  // is the desktop.
  expect(desktopFront(front, windows, PID)).toBe(true);
  expect(desktopFront(front, [full, ...windows], PID, [OWN_PID])).toBe(false);
  expect(desktopFront({ ...front, w: 800 }, windows, PID, [OWN_PID])).toBe(false);
});

// One control character anywhere is enough to fail, since the pattern must match the whole text.
// U+2028 is not a control character and is excluded by name. Text on a left_click does not count,
// because the member decides first.
test.each([
  { act: { member: "type", text: "otter" }, only: true },
  { act: { member: "type", text: "otter\n" }, only: false },
  { act: { member: "type", text: "a\tb" }, only: false },
  { act: { member: "type", text: "a\u2028b" }, only: false },
  { act: { member: "type", text: "" }, only: false },
  { act: { member: "key", keys: "backspace" }, only: true },
  { act: { member: "key", keys: "Return" }, only: false },
  { act: { member: "key", keys: "down" }, only: false },
  { act: { member: "left_click", text: "otter" }, only: false },
  { act: null, only: false },
])("$act only types: $only", ({ act, only }) => {
  expect(typingOnly(act)).toBe(only);
});

describe("the system's Settings", () => {
  const MAC = "com.apple.systempreferences";
  const window = { x: 100, y: 100, w: 700, h: 600 };
  // "Displays" appears twice, as a row within the sidebar's frame (x 100 to 320) and as a button
  // in the page at x 400, so that a match on the label alone would fail the third case below.
  const settings = (windowTitle: string) => ({
    granted: true,
    pid: PID,
    app: MAC,
    windowTitle,
    windowBounds: window,
    targets: [
      { role: "AXOutline", label: "Sidebar", bounds: { x: 100, y: 100, w: 220, h: 600 } },
      { role: "AXRow", label: "Displays", bounds: { x: 110, y: 200, w: 200, h: 30 } },
      { role: "AXRow", label: "Passwords", bounds: { x: 110, y: 240, w: 200, h: 30 } },
      { role: "AXButton", label: "Displays", bounds: { x: 400, y: 200, w: 200, h: 30 } },
    ],
  });
  const click = (x: number, y: number) => ({ member: "left_click", dip: { x, y } });

  test.each([
    { said: "the row of a harmless page", act: click(200, 215), jumps: true },
    { said: "another row", act: click(200, 255), jumps: false },
    { said: "the same name in the page", act: click(500, 215), jumps: false },
    { said: "a key", act: { member: "key", keys: "return" }, jumps: false },
  ])("$said leads back to a harmless page: $jumps", async ({ act, jumps }) => {
    const scene = settings("Privacy & Security");
    expect(harmlessPaneJump(scene, act)).toBe(jumps);
    // An empty window list means no sheet can be found, which leaves the verdict to the Settings
    // branch.
    const on = { bundle: MAC, windows: [], front: window, scene };
    expect(await checkVerdict(on, act)).toBe(jumps ? "runs" : "system-surface");
    // On a harmless page even the acts that are no jump may run. The title matches despite its
    // lower case and the spaces around it.
    expect(await checkVerdict({ ...on, scene: settings(" sound ") }, act)).toBe("runs");
  });

  test.each(["Erscheinungsbild", "Son", "डिस्प्ले", "サウンド"])(
    "a run may act on the page %s",
    (title) => {
      expect(harmlessSettingsPane(MAC, title)).toBe(true);
    },
  );

  test("on Windows the platform names the page", () => {
    // The stub knows one full title. "Sound" alone names no page here, so it is refused on Windows
    // although the bare title is enough on macOS.
    const settingsPageOf = (app: string, title: string) =>
      app === "systemsettings.exe" ? (title === "System > Sound" ? "sound" : "") : null;
    usePlatformApps({ appTable: () => null, browserIds: () => null, settingsPageOf });
    expect(harmlessSettingsPane("systemsettings.exe", "System > Sound")).toBe(true);
    expect(harmlessSettingsPane("systemsettings.exe", "Sound")).toBe(false);
  });

  test("refuses password apps whatever their window title", async () => {
    const on = { ...SCREENS["a letter"], bundle: "com.apple.Passwords" };
    // "Sound" is a harmless title in System Settings, so the refusal has to come from the app id.
    const scene = { ...on.scene, app: "com.apple.Passwords", windowTitle: "Sound" };
    expect(await checkVerdict({ ...on, scene }, click(500, 300))).toBe("system-surface");
  });
});

test("a failed read clears nothing, and a changed target is read again", async () => {
  const { scene, windows } = SCREENS["an alert"];
  const target = { bundle: "com.apple.TextEdit", pid: PID };
  const fails = () => Promise.reject(new Error("gone"));
  const reads = { settingsScene: fails, windows: () => windows, ownPids: fails };
  const enter = { member: "key", keys: "return" };
  // The window list still shows the alert, but its elements cannot be read, so nothing can clear
  // it.
  expect(await makeSurfaceCheck(target, { ...reads, sheetScene: fails })(enter)).toBe(
    "system-surface",
  );
  expect(
    await makeSurfaceCheck(target, { ...reads, windows: fails, sheetScene: fails })(enter),
  ).toBe(null);
  const check = makeSurfaceCheck(target, { ...reads, sheetScene: () => scene });
  expect(await check(enter)).toBe(null);
  // The same check function is called again after this change, so it must read the bundle at each
  // call. The settings read fails, which leaves no scene to show a harmless page.
  target.bundle = "com.apple.systempreferences";
  expect(await check(enter)).toBe("system-surface");
});
