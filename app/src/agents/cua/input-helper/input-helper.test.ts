/*
 * Runs the input helper against simulated Mac and Windows desktops, and checks both the answers of
 * its verbs and what they leave behind on the desktop. Each test calls `setUp` for a scene, which
 * wires a new helper to that scene's processes, a spy on process starts and a recorder for text
 * that goes through `textInput`. Refusals are proved by the spy or the recorder staying empty, and
 * posted input by the state of the buttons, keys, pointer and fields. Several tests act from
 * inside a desktop event, so that a stop or a crash lands in the middle of a run.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import type { SceneName } from "#dev/desktop/scenes.ts";
import { systemIo } from "#main/platform/io.ts";
import { clickBinaryPath } from "./binary-path.ts";
import { createInputHelper, type InputHelperDeps } from "./index.ts";
import type { FocusedField } from "./typing.ts";

/**
 * The pid under which Mail runs in the simulated scenes.
 */
const MAIL = 5_000_588;
const systems = { mac: simulatedSystem("mac"), windows: simulatedSystem("windows") };

// The helper's stand-in starts slowly, above all on a busy machine.
beforeEach(() => void vi.stubEnv("OTTERVALE_TOOLS", "/nowhere"));

/**
 * `more` is spread last into the deps, so a test can replace any of them, such as the arm or the
 * focused field. The hash check is made to pass, since the simulated helper stands in for the real
 * file.
 */
async function setUp(system: "mac" | "windows", scene: SceneName = "morning", more = {}) {
  const { desktop, io: simulated, fault } = await systems[system](scene);
  const io = systemIo({ ...simulated, verifyHash: () => true });
  // The spy still starts the process, so a test can count the starts and also reach the running
  // child through the spy's results.
  const spawn = vi.fn(io.spawn);
  // Records which of the two text routes was taken: "insert Ada" for `insertText`, "set Ada" for
  // `injectText`.
  const typed: string[] = [];
  const deps: InputHelperDeps = {
    system,
    io: { ...io, spawn },
    binaryPath: clickBinaryPath(system, io),
    isArmed: () => true,
    ownWindows: () => [],
    systemWindows: () => [],
    readFocusedField: async () => null,
    textInput: () => ({
      async insertText(text) {
        typed.push(`insert ${text}`);
        return { ok: true, tier: "ax" };
      },
      async injectText(text) {
        typed.push(`set ${text}`);
        return { ok: true, tier: "ax" };
      },
    }),
    ...more,
  };
  // A point just inside the named element's corner: a box at 100, 40 gives 106, 46. An unknown
  // name does not throw but gives 6, 6, so a misspelt one shows up only as a wrong result later.
  const at = (name: string) => {
    const box = desktop.find(name)?.at ?? { x: 0, y: 0 };
    return { x: box.x + 6, y: box.y + 6 };
  };
  return { desktop, fault, spawn, typed, at, helper: createInputHelper(deps) };
}

// The arm is judged before the arguments and before the capabilities, so not even the `--caps` run
// may start. `releaseHeld` needs no arm, and answers false because no press is held.
test("without the arm nothing starts", async () => {
  const { helper, spawn } = await setUp("mac", "charts", { isArmed: () => false });
  const refused = { ok: false, reason: "cua-disabled" };
  expect(await helper.click({ x: 1, y: 1 })).toEqual(refused);
  expect(await helper.type({ text: "a" })).toEqual(refused);
  expect(await helper.down({ pid: 3 })).toEqual(refused);
  expect(await helper.releaseHeld()).toBe(false);
  expect(spawn).not.toHaveBeenCalled();
});

test("a background click acts in its app, and leaves the pointer and the front app alone", async () => {
  const { helper, desktop, at } = await setUp("mac");
  const before = { pointer: desktop.pointer(), front: desktop.state.front };
  const point = at("Reply");
  // Makes sure that the point lies on Mail's button before the click, so that a failure below is
  // the click's own.
  expect(await helper.probe(point)).toMatchObject({ ok: true, owner: "Mail", role: "AXButton" });
  const clicked = await helper.click({ ...point, pid: MAIL });
  expect(clicked).toEqual({ ok: true, tier: "cgevent-pid", pid: MAIL });
  expect({ pointer: desktop.pointer(), front: desktop.state.front }).toEqual(before);
  expect(desktop.find("Re: The room on Thursday")).toBeDefined();
});

// Each call breaks one rule that depends on its other arguments or values: a menu item can be
// expected only with `hid`, a `hid` scroll needs a point, a lone modifier is no chord, and a `hid`
// key needs a pid.
test("a refused argument is named, and is never sent", async () => {
  const { helper, spawn } = await setUp("mac", "charts");
  const menu = { role: "AXMenuItem", title: "Delete" };
  expect(
    await Promise.all([
      helper.click({ x: NaN, y: 1 }),
      helper.click({ x: 1, y: 1, modifiers: ["hyper"] }),
      helper.click({ x: 1, y: 1, expectMenu: menu }),
      helper.scroll({ hid: true }),
      helper.press({ keys: "cmd" }),
      helper.press({ keys: "return", hid: true }),
      helper.type({ text: "" }),
      helper.move({ x: 1, y: 1, pid: 0 }),
    ]),
  ).toEqual([
    { ok: false, reason: "bad-coords" },
    { ok: false, reason: "bad-modifier", detail: "hyper" },
    { ok: false, reason: "bad-menu" },
    { ok: false, reason: "bad-coords" },
    { ok: false, reason: "bad-keyspec" },
    { ok: false, reason: "no-target-pid" },
    { ok: false, reason: "bad-text" },
    { ok: false, reason: "no-target-pid" },
  ]);
  // Holds for the capability read too, because that read waits until the arguments are in order.
  expect(spawn).not.toHaveBeenCalled();
});

test.each(["mac", "windows"] as const)(
  "on %s a Stop in the middle of a drag lets go of the button and the keys, and nothing follows",
  async (system) => {
    const { helper, desktop, at } = await setUp(system);
    const stop = new AbortController();
    const pressed: string[] = [];
    desktop.on((event) => {
      // Stops at the moment the button goes down, when both it and the modifier still have to be
      // let go.
      if (event.is === "press") stop.abort();
      if (event.is === "press") pressed.push("button");
      if (event.is === "key" && event.down) pressed.push(event.key);
    });
    const from = at("Reply");
    const to = { x: from.x + 200, y: from.y };
    const drag = { from, to, modifiers: ["shift"], hid: true, pid: MAIL, signal: stop.signal };
    expect(await helper.drag(drag)).toEqual({ ok: false, reason: "aborted" });
    // The exact list proves the order, modifier before button, and that nothing was pressed after
    // the stop.
    expect(pressed).toEqual(["shift", "button"]);
    // Each key still held would add an entry, so `[false]` means that the button is up and no key
    // is down.
    expect([desktop.buttonDown(), ...desktop.held()]).toEqual([false]);
    expect(desktop.pointer()).not.toEqual(to);
  },
);

test("a helper that dies in the middle of a drag leaves no button or key down", async () => {
  const { helper, desktop, at, spawn } = await setUp("mac");
  desktop.on((event) => {
    // The latest start is the drag's own run, as the capabilities were read before it. Killed this
    // way it gives no answer, so the helper has to start a second run that lifts the button and
    // the alt key.
    if (event.is === "press") spawn.mock.results.at(-1)?.value.kill("SIGKILL");
  });
  const drag = { from: at("Reply"), to: { x: 0, y: 9 }, modifiers: ["alt"], hid: true, pid: MAIL };
  expect(await helper.drag(drag)).toEqual({ ok: false, reason: "exit" });
  expect([desktop.buttonDown(), ...desktop.held()]).toEqual([false]);
});

test("a hanging helper is killed after a Stop", async () => {
  const { helper, fault } = await setUp("windows", "charts");
  // Gets the capabilities cached before the fault is set. Otherwise the click would first wait on
  // a hanging `--caps` run, which is not given the click's signal.
  await helper.caps();
  await fault("cua-click", "hang");
  const stop = new AbortController();
  const click = helper.click({ x: 1, y: 1, signal: stop.signal });
  stop.abort();
  expect(await click).toEqual({ ok: false, reason: "aborted" });
});

test.each(["mac", "windows"] as const)(
  "on %s the button stays down between steps until it is released",
  async (system) => {
    const { helper, desktop, at } = await setUp(system);
    const pid = MAIL;
    expect(await helper.down({ ...at("Reply"), pid })).toMatchObject({ ok: true, tier: "hid" });
    // Refused before a second process is started, so the first press is left as it was.
    expect(await helper.down({ pid })).toEqual({ ok: false, reason: "button-held" });
    expect(await helper.move({ x: 40, y: 50, pid, held: true })).toMatchObject({ ok: true });
    expect([desktop.pointer(), desktop.buttonDown()]).toEqual([{ x: 40, y: 50 }, true]);
    // No pid is needed here: a held press is released before the arguments are checked.
    expect(await helper.up({})).toEqual({ ok: true, tier: "hid", released: true });
    expect(desktop.buttonDown()).toBe(false);

    await helper.down({ pid });
    // Not awaited on purpose. This first call takes the press at once, so the second finds none
    // and answers false, yet must not return before the button is up.
    void helper.releaseHeld();
    expect(await helper.releaseHeld()).toBe(false);
    expect(desktop.buttonDown()).toBe(false); // a second caller waits too

    // The signal stays tied to the press after `down` has answered, so a later stop still lifts
    // the button.
    const stop = new AbortController();
    expect(await helper.down({ pid, signal: stop.signal })).toMatchObject({ ok: true });
    stop.abort();
    await expect.poll(() => desktop.buttonDown()).toBe(false);
    // Asked repeatedly, because the press is forgotten only once the end of its process has been
    // handled.
    await expect.poll(() => helper.releaseHeld()).toBe(false);
  },
);

test("a user who takes the pointer ends the step", async () => {
  const { helper, desktop, at } = await setUp("mac");
  desktop.on((event) => {
    // Moves the pointer away after each move by the helper, as a user's hand would.
    if (event.is === "moved" && event.by === "helper") desktop.movePointer({ x: 3, y: 3 });
  });
  const click = await helper.click({ ...at("Reply"), hid: true, pid: MAIL });
  expect(click).toEqual({ ok: false, reason: "user-moved" });
  expect(desktop.find("Re: The room on Thursday")).toBeUndefined();
});

test("a click is refused when another window has come under its point", async () => {
  const { helper, desktop, at } = await setUp("mac");
  const point = at("Reply");
  const seen = await helper.probe(point);
  const expectWindow = seen.ok && seen.windowId !== null ? seen.windowId : 0;
  // Moves the first app's windows so that the point is 50 inside their left and top edges: for a
  // point at 300, 200 they start at 250, 150. Bringing that app to the front then covers the
  // window that the probe saw.
  for (const { at: box } of desktop.state.scene.apps[0]?.windows ?? [])
    Object.assign(box, { x: point.x - 50, y: point.y - 50 });
  desktop.bringToFront(desktop.state.scene.apps[0]?.pid ?? 0);
  const refused = { ok: false, reason: "window-changed" };
  expect(await helper.click({ ...point, expectWindow, hid: true })).toEqual(refused);
});

// Height alone does not decide: a browser field of 30 is set and one of 200 is inserted into, but
// a chat box of 22 and an editor of 18 are inserted into as well.
test.each<{
  name: string;
  system?: "mac" | "windows";
  field: Partial<FocusedField> | null;
  done: string;
}>([
  { name: "a one-line field", field: { height: 30, app: "msedge.exe" }, done: "set" },
  { name: "a document", field: { role: "AXTextArea" }, done: "insert" },
  { name: "a web page's text box", field: { height: 200 }, done: "insert" },
  { name: "a chat's message box", field: { height: 22, app: "slack.exe" }, done: "insert" },
  { name: "a code editor", field: { height: 18, app: "Code.exe" }, done: "insert" },
  { name: "a file's name in a document editor", field: { app: "notepad.exe" }, done: "set" },
  { name: "an unreadable field", field: null, done: "insert" },
  {
    name: "the search field of a chat on a Mac",
    system: "mac",
    field: { app: "com.tinyspeck.slackmacgap" },
    done: "set",
  },
])("typing into $name: $done", async ({ system = "windows", field, done }) => {
  const { helper, typed } = await setUp(system, "charts", {
    // The row's values override a plain text field without a pid. A null row stays null, which
    // stands for a field that could not be read.
    readFocusedField: async () => field && { pid: null, role: "AXTextField", ...field },
  });
  await helper.type({ text: "Ada" });
  expect(typed).toEqual([`${done} Ada`]);
});

// The focused field belongs to pid 5 and the text is meant for pid 6, so neither route may be
// called.
test("text for one app does not go to the field of another", async () => {
  const { helper, typed } = await setUp("mac", "charts", {
    readFocusedField: async () => ({ pid: 5, role: "AXTextField" }),
  });
  expect(await helper.type({ text: "Ada", pid: 6 })).toMatchObject({ ok: false });
  expect(typed).toEqual([]);
});

test("text for one app is typed there, and a Stop ends it", async () => {
  const { helper, desktop } = await setUp("mac", "evening");
  desktop.bringToFront(5_000_655);
  const typed = await helper.type({ text: " Ltd", insert: true, pid: 5_000_655 });
  expect(typed).toEqual({ ok: true, tier: "unicode-pid", pid: 5_000_655 });
  expect(desktop.focusedField()?.text.value).toBe("Ada Winther Ltd");
  const stop = new AbortController();
  // 400 times five characters is 2000, so a final length below 1500 shows that typing ended early.
  const more = { text: "word ".repeat(400), insert: true, hid: true, pid: 5_000_655 };
  const typing = helper.type({ ...more, signal: stop.signal });
  // Waits for the first words to arrive, so that the stop falls during the typing and not before
  // it.
  await expect.poll(() => desktop.focusedField()?.text.value).toContain("word");
  stop.abort();
  expect(await typing).toEqual({ ok: false, reason: "aborted" });
  expect(desktop.focusedField()?.text.value.length).toBeLessThan(1500);
});

// Compares each answer with the desktop's own state. The list must hold exactly one window, since
// the match also compares the length of arrays.
test("the reads post nothing", async () => {
  const { helper, desktop } = await setUp("windows", "charts");
  const { x, y } = desktop.pointer();
  expect(await helper.pointer()).toMatchObject({ ok: true, x, y });
  expect(await helper.secureInput()).toEqual({ ok: true, secure: false });
  expect(await helper.pasteboardCount()).toEqual({ ok: true, count: desktop.clipboardCount() });
  const listed = await helper.windows();
  expect(listed).toMatchObject({ ok: true, windows: [{ owner: expect.any(String) }] });
});
