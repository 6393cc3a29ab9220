/*
 * Runs whole guides on a fake clock and checks how they move from step to step, both with reported
 * clicks and where the page has only its repeated looks at the controls. Tests change onScreen to
 * show what the user has opened, closed or focused, let time pass, and then read the count, the
 * title or the latest report. One group passes the page's report on to the main process's own
 * code, to check that both agree on where a click counts.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { guideThrough, openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";
import type { OverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { clickHitsTarget } from "#main/overlay/clicks.ts";
import { registerWalkIpc, type WalkTarget } from "#main/overlay/ipc/walk.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { forceAdvance, forceBack } from "./index.ts";

let main: OverlayBridge;
/** Where the main process finds each control now, by its name or token. One that is missing is not on the screen. */
const onScreen = new Map<string, object>();
beforeAll(() => {
  // The token goes first, so a test can give two targets different answers even if one stands in
  // for the other.
  main = openGuidePage(({ token, label }) => {
    const found = onScreen.get(token) ?? onScreen.get(label);
    return found ? { ok: true, ...found } : { ok: false, reason: "not-found" };
  });
});
beforeEach(() => void vi.useFakeTimers());
// The guide is cleared before the real timers return, while the clock on which it set its timers
// is still in place.
afterEach(() => {
  main.push("overlay:clear", undefined);
  main.sent("overlayWalkStep");
  onScreen.clear();
  vi.useRealTimers();
});

const elapse = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const click = (how: { refind?: true } = {}) => main.push("overlay:walkthrough:advance", how);
const count = () => document.querySelector(".moxel-walk-count")?.textContent;
const title = () => document.querySelector(".moxel-overlay-step")?.textContent;
/**
 * Reading empties the record, so this is undefined if nothing was sent since the last read. A
 * target that is found here is therefore a new report.
 */
const report = () => (main.sent("overlayWalkStep") as { target?: object }[]).at(-1);

const button = (x: number, y: number) => ({ bounds: { x, y, w: 200, h: 60 }, role: "AXButton" });
const fileMenu = { bounds: { x: 80, y: 40, w: 80, h: 40 }, role: "AXMenuItem" };
/**
 * Its centre is x 80 + 300 / 2 = 230 and y 300 + 44 / 2 = 322, the target expected once the menu
 * is open.
 */
const exportEntry = {
  bounds: { x: 80, y: 300, w: 300, h: 44 },
  role: "AXMenuItem",
  kind: "menu",
};

/** Begins a guide through these controls, of which the first is on the screen. */
async function lead(
  names: [string, ...string[]],
  first: { bounds: Box; role: string },
): Promise<void> {
  // Only the first control is put on the screen. The others are "not-found" until a test adds
  // them.
  onScreen.set(names[0], first);
  main.push("overlay:show", guideThrough(names, first));
  await elapse(3000);
}

test("a step's ring and its click follow the control when the user scrolls", async () => {
  await lead(["Share", "Send"], button(600, 1200));
  expect(report()?.target).toEqual({ x: 700, y: 1230 });
  onScreen.set("Share", button(600, 400));
  await elapse(10_000);
  expect(report()?.target).toEqual({ x: 700, y: 430 });
});

describe("a click", () => {
  // The scale of 2 matters: the page reports targets in pixels, while clicks come in points.
  const display = { bounds: { x: 0, y: 0, width: 1280, height: 800 }, scaleFactor: 2 };
  let target: WalkTarget | null = null;
  const channels = createTestChannels();
  const noop = () => {};
  // The main process's handler is used as it is, and only the target it sets is kept. The other
  // callbacks do nothing here.
  registerWalkIpc({
    ...channels,
    channels: channels.registry,
    windowOf: () => ({}) as ShellWindow,
    clock: { now: () => 0, monotonic: () => 0 },
    controls: new Map(),
    setWalkTarget: (next) => (target = next),
    reachedStep: noop,
    seenThrough: noop,
    painted: noop,
    actionSeen: noop,
    log: noop,
  });

  // The row covers x 600 to 1400 and y 400 to 444 in pixels, so 300 to 700 and 200 to 222 in
  // points. Both ends of the row at y 211 lie inside, although far from its centre; y 233 is below
  // its lower edge.
  test.each([
    { on: "the middle of the ringed row", at: { x: 500, y: 211 }, counts: true },
    { on: "the first letter of the ringed row", at: { x: 320, y: 211 }, counts: true },
    { on: "the last letter of the ringed row", at: { x: 680, y: 211 }, counts: true },
    { on: "the row below it", at: { x: 500, y: 233 }, counts: false },
  ])("on $on ends its step: $counts", async ({ at, counts }) => {
    await lead(["Export", "Save"], { bounds: { x: 600, y: 400, w: 800, h: 44 }, role: "AXRow" });
    // Hands over what the page really sent, so a change of the report on one side only would show
    // up here.
    channels.as("overlay").tell("overlay:walk-step", report());
    if (!target || target.any) return expect.fail("no target");
    expect(clickHitsTarget(at, display, target)).toBe(counts);
  });
});

describe("where clicks are not reported, as on Windows,", () => {
  test("a form's guide goes on from the field that had the keyboard from the start", async () => {
    const fields = ["Name", "E-mail", "Save"].map((label, at) => ({
      label,
      key: label,
      role: "AXTextField",
      bounds: { x: 400, y: 200 + 100 * at, w: 500, h: 60 },
    }));
    // The other fields are set to false, not left unknown: a field's step ends when the keyboard
    // is certainly elsewhere.
    const focus = (label: string) => {
      for (const one of fields) onScreen.set(one.label, { ...one, focused: one.label === label });
    };
    focus("Name");
    main.push("overlay:show", {
      viewBox: { w: 2560, h: 1600 },
      lane: "guide",
      beats: fields.flatMap((field): SceneBeat[] => [
        { kind: "step", text: field.label },
        { kind: "target", token: `t-${field.label}`, grounded: true, ...field },
      ]),
    });
    await elapse(8000); // the user writes the name
    // Having the keyboard from the start is not progress, or the guide would leave Name while the
    // user is still writing.
    expect(count()).toBe("1 / 3");
    focus("E-mail");
    await elapse(8000);
    expect(count()).not.toBe("1 / 3");
  });

  test("an entry is ringed once the user has opened its menu", async () => {
    await lead(["File", "Export"], fileMenu);
    // Export is not on the screen yet, so the second step begins unmarked and has to find its
    // entry by looking again.
    forceAdvance(); // a press of Next, which closes any open menu
    await elapse(6000);
    expect(report()).toMatchObject({ index: 1, unmarked: true });
    onScreen.set("Export", exportEntry);
    await elapse(10_000);
    expect(report()).toMatchObject({ index: 1, target: { x: 230, y: 322 } });
  });

  test("a menu's command is ringed in the open menu, although its title stood for it before", async () => {
    const file = { ...fileMenu, role: "AXMenuBarItem", key: "file" };
    const target = (token: string, label: string): SceneBeat => ({
      kind: "target",
      token,
      label,
      grounded: true,
      ...file,
    });
    // With the menu closed, the token of the command is answered with the place of the File title.
    // With it open, the answer is the entry itself.
    const setOpen = (isOpen: boolean) =>
      onScreen.set("n4", file).set("m4", isOpen ? exportEntry : file);
    setOpen(false);
    main.push("overlay:show", {
      viewBox: { w: 2560, h: 1600 },
      lane: "guide",
      beats: [
        { kind: "step", text: "Open the File menu" },
        target("n4", "File"),
        { kind: "step", text: "Choose Export" },
        target("m4", "File > Export"),
      ],
    });
    await elapse(6000);
    expect(report()).toMatchObject({ index: 0, target: { x: 120, y: 60 } });
    // Opening the menu ends the first step. Closing it again must not lead back: the index stays 1
    // and only the ring returns to the title, at 80 + 80 / 2 = 120 and 40 + 40 / 2 = 60.
    for (const isOpen of [true, false, true]) {
      setOpen(isOpen); // in between, the menu is closed by mistake
      await elapse(6000);
      const at = isOpen ? { x: 230, y: 322 } : { x: 120, y: 60 };
      expect(report()).toMatchObject({ index: 1, target: at });
    }
  });
});

test("the last step stays while the user is still clicking through menus to find its entry", async () => {
  await lead(["File", "Export"], fileMenu);
  click();
  await elapse(6000);
  expect(title()).toBe("Export");
  // One click more than the three that make an earlier step give up its control. This is the last
  // step, and leaving it would end the guide before the entry was found.
  for (let clicks = 0; clicks < 4; clicks++) {
    click({ refind: true });
    await elapse(2000);
  }
  expect(title()).toBe("Export");
});

test("the steps catch up with a user who has clicked the next entry before it was ringed", async () => {
  await lead(["File", "Export", "Picture"], fileMenu);
  click(); // on File, which opens its menu
  await elapse(300);
  // Export itself is never put on the screen. Only the sight of the control after it can tell that
  // its step is over.
  onScreen.set("Picture", button(900, 400)); // a click on Export has closed the menu and opened its dialog
  await elapse(10_000);
  click({ refind: true }); // the first click in that dialog
  await elapse(3000);
  expect(count()).toBe("3 / 3");
});

test("a first step that streamed is said to its end, and again when the user goes back to it", async () => {
  // Only lines with an id are kept, since the id is what the end of a line is reported with.
  const said = () =>
    (main.sent("overlayNarrate") as { id?: number; text: string }[]).filter(({ id }) => id);
  const turn = { viewBox: { w: 2560, h: 1600 }, lane: "guide", spoken: true };
  const opening: SceneBeat = { kind: "narrate", text: "It takes two steps." };
  const first: SceneBeat = { kind: "narrate", text: "First, save what you want to keep." };

  // The lines arrive before it is known that they belong to a step. The second scene repeats both
  // after a step beat, and its paintedCount of 2 matches the two already shown.
  main.push("overlay:show", { ...turn, beats: [opening, first], holdForTurn: true });
  await elapse(500);
  main.push("overlay:show", {
    ...turn,
    beats: [
      { kind: "step", text: "Save" },
      opening,
      first,
      { kind: "step", text: "Share" },
      { kind: "target", token: "n1", label: "Share" },
    ],
    paintedCount: 2,
  });
  await elapse(5000);
  // The second line may come only when the first has been reported as ended, and the count stays
  // at 1 / 2 until both are said.
  for (const { text } of [opening, first]) {
    const [line] = said();
    expect([line?.text, count()]).toEqual([text, "1 / 2"]);
    main.push("overlay:narrate-done", { id: line?.id ?? 0 });
    await elapse(5000);
  }
  expect(count()).toBe("2 / 2");

  forceBack();
  await elapse(2000);
  // Going back starts the step at its first line. The second is not sent yet, because the end of
  // the first was not reported.
  expect([count(), said().map(({ text }) => text)]).toEqual(["1 / 2", [opening.text]]);
});
