import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type * as Desktops from "#dev/desktop/port.ts";
import type * as DevShells from "#dev/shell/index.ts";
import type * as People from "#dev/driver/person.ts";
import type { DevWindow } from "#dev/shell/electron-api/window.ts";
import { TICK_MS } from "#main/overlay/fleet/cursor-ticker.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";
import type { Core } from "#main/main-impl/core/contract.ts";
import type { Narrator } from "#main/overlay/ipc/narrate.ts";
import { bootHere, loadApp } from "./app-here.ts";

// The app runs in this process, so that the test can remove its displays and pages.
const { openDesktop } = await loadApp();

let desk: Desktops.OpenDesktop;
let dev: DevShells.DevShell;
let core: Core;
let person: People.Person;
let overlays: OverlayFleet;

beforeAll(async () => {
  desk = await openDesktop({ scene: "morning", system: "mac" });
  const booted = await bootHere({ desktop: desk.port, platform: "darwin" });
  ({ core, dev, person } = booted);
  await booted.home;
  // Its window may still be loading, and clears the overlays when it shows.
  await vi.waitUntil(() => core.state.notchMode || core.state.win?.isVisible());
  overlays = core.overlays.fleet;
  return async () => {
    await booted.end();
    await desk.close();
  };
});

type Seen = { x: number; y: number; width: number; height: number }[];
const standing = async (): Promise<Seen> =>
  (await person.windows())
    .filter(({ page, visible }) => page.includes("overlay.html") && visible)
    .map(({ bounds }) => bounds)
    .sort((a, b) => b.x - a.x);
const settled = (windows: Seen) => expect.poll(standing).toEqual(windows);

function windowOn(displayId: number): DevWindow {
  const window = core.state.overlays.get(displayId);
  if (!window) throw new Error(`No overlay on display ${displayId}`);
  return window as unknown as DevWindow; // created by the development shell
}
/** Records the pushes that this display's overlay receives from now on. */
async function listen(displayId: number, channel: string): Promise<() => Promise<unknown>> {
  const { webContents } = windowOn(displayId);
  const key = JSON.stringify(channel);
  await webContents.evaluate(
    `(globalThis.heard ??= {})[${key}] = []; ov.on(${key}, (it) => heard[${key}].push(it)), 0`,
  );
  return () => webContents.evaluate(`heard[${key}]`);
}
const ring = (x: number, y: number) =>
  ({
    kind: "shape",
    shape: "circle",
    coords: [
      [x, y],
      [x + 10, y],
    ],
    label: "",
  }) as const;

const LAPTOP = { x: 0, y: 0, width: 1440, height: 900 };
const DESK = { x: -1600, y: -120, width: 1600, height: 1000 };

test("a transparent window covers each display and lets clicks through", async () => {
  core.overlays.scenes.showOverlayScene({ beats: [] }, { sceneDisplay: displayAt(2) });
  await settled([LAPTOP, DESK]);
  const fronts: number[] = [];
  const end = desk.desktop.on((event) => event.is === "front" && fronts.push(event.pid));
  await person.clickAt({ x: -900, y: 300 });
  end();
  const mail = desk.desktop.state.scene.apps.find(({ name }) => name === "Mail");
  expect(fronts.at(-1)).toBe(mail?.pid); // the app beneath came forward
  // Chosen by page, not by order: the main window can share the overlays' level and be raised after them.
  const shown = (await person.windows()).filter(({ page }) => page.includes("overlay.html"));
  expect(shown).toMatchObject([LAPTOP, DESK].map(() => ({ title: "Moxel", focused: false })));
});

test("a scene and the pointer position arrive in the pixels of their display", async () => {
  const shows = await listen(1, "overlay:show");
  await person.moveTo({ x: 700, y: 450 });
  core.overlays.scenes.showOverlayScene(
    { beats: [ring(100, 50), { kind: "text", x: 300, y: 200, text: "here" }], lane: "teach" },
    { sceneDisplay: displayAt(1), coordScale: 1.5, spoken: true },
  );
  await expect.poll(shows).toMatchObject([
    {
      beats: [
        {
          coords: [
            [150, 75],
            [165, 75],
          ],
        },
        { x: 450, y: 300 },
      ],
      viewBox: { w: 2880, h: 1800 },
      cursorPos: { x: 1400, y: 900 },
      lane: "teach",
      spoken: true,
    },
  ]);
});

test("the overlay receives each phase of a turn in order, and rests while the screen is locked", async () => {
  const phases = await listen(1, "overlay:turn");
  const rests = await listen(1, "overlay:rest");
  const { residentFeed: feed } = core.overlays;
  feed.turn("listen");
  feed.turn("release");
  dev.controls.power("lock-screen");
  feed.heard("chord", "What is the best month?");
  feed.turn("composing");
  dev.controls.power("unlock-screen");
  feed.turn("done");
  const inOrder = ["listen", "release", "heard", "composing", "done"];
  await expect.poll(phases).toMatchObject(inOrder.map((phase) => ({ phase, seq: 1 })));
  expect(await rests()).toEqual([{ asleep: true }, { asleep: false }]);
});

test("what is cleared before its page has loaded never shows", async () => {
  overlays.recoverMoxelOverlay(core.state.overlays.get(1) ?? null, "gone");
  const { webContents } = windowOn(1);
  const send = vi.spyOn(webContents, "send");
  const next = core.state.overlays.get(1);
  if (!next) throw new Error("It was rebuilt.");
  const scene = { beats: [], viewBox: { w: 1, h: 1 } };
  expect(overlays.sendOverlayEvent(next, "overlay:show", scene)).toBe("deferred");
  overlays.tellOverlay(next, "overlay:clear");
  for (const key of ["a", "b"]) overlays.sendOverlayEvent(next, "overlay:say", job(key));
  overlays.tellOverlay(next, "overlay:say-clear", { slot: "work", key: "a" });
  // Moxel also says on a card that an earlier drawing was lost.
  const shown = () =>
    send.mock.calls.filter(
      ([channel, it]) => /show|say/.test(channel) && Object(it).slot !== "card",
    );
  await expect.poll(shown).toEqual([["overlay:say", job("b")]]);
});

/** Records the pushes that reach any display's page, with the display's id. */
function pushed(channel: string): () => unknown[] {
  const pages: DevWindow["webContents"] = Object.getPrototypeOf(windowOn(1).webContents);
  const send = vi.spyOn(pages, "send");
  onTestFinished(() => send.mockRestore());
  const displayOf = (page: unknown) =>
    [...core.state.overlays].find(([, { webContents }]) => webContents === page)?.[0];
  return () =>
    send.mock.calls.flatMap(([to, payload], at) =>
      to === channel ? [[displayOf(send.mock.contexts[at]), payload]] : [],
    );
}

test.each([
  { what: "scaled", change: { scale: 1 }, shownOn: 1 },
  { what: "removed", change: null, shownOn: 2 },
])("a subtitle is shown although its display is $what while the page loads", async (it) => {
  const before = desk.desktop.state.scene.displays;
  onTestFinished(() => desk.desktop.setDisplays(before));
  const captions = pushed("overlay:caption");
  overlays.recoverMoxelOverlay(core.state.overlays.get(1) ?? null, "gone");
  const loading = core.state.overlays.get(1) ?? expect.fail("It was rebuilt.");
  const caption = { text: "Thirty-six.", spoken: false };
  expect(overlays.sendOverlayEvent(loading, "overlay:caption", caption)).toBe("deferred");
  const after = before.flatMap((one) =>
    one.id !== 1 ? one : it.change ? { ...one, ...it.change } : [],
  );
  desk.desktop.setDisplays(after);
  // Moxel may also say that an earlier drawing was lost.
  await expect.poll(captions).toContainEqual([it.shownOn, caption]);
});

test("a drawing that a page crash delays is shown, and not reported as lost", async () => {
  const told = [vi.spyOn(core.cards, "ask"), vi.spyOn(core, "send")];
  for (const spy of told) onTestFinished(() => spy.mockRestore());
  const shows = pushed("overlay:show");
  overlays.recoverMoxelOverlay(core.state.overlays.get(1) ?? null, "gone");
  core.overlays.scenes.showOverlayScene({ beats: [ring(1, 2)] }, { sceneDisplay: displayAt(1) });
  overlays.recoverMoxelOverlay(core.state.overlays.get(1) ?? null, "gone");
  await expect.poll(shows).toMatchObject([[1, { beats: [{ shape: "circle" }] }]]);
  expect(JSON.stringify(told.map(({ mock }) => mock.calls))).not.toContain("lost my drawing");
});

test("a lesson's lines are spoken in sequence, and the page is notified after each", async () => {
  const spoken: string[] = [];
  const narrator: Narrator = {
    async speakLine({ win, id, text, lang }) {
      spoken.push(`${text} ${lang} begins`);
      await new Promise((done) => setTimeout(done, 50));
      spoken.push(`${text} ends`);
      overlays.tellOverlay(win, "overlay:narrate-done", { id });
      if (text === "one") throw new Error("No voice.");
    },
    prefetch: (text) => void spoken.push(`${text} is made`),
    narrateGen: () => 1,
    keepOpen: () => {},
  };
  Object.assign(core.overlays.parts, { narrator });
  const done = await listen(1, "overlay:narrate-done");
  await windowOn(1).webContents.evaluate(`
    ov.overlayNarrate({ id: 1, text: "one", lang: "en" });
    ov.overlayNarrate({ text: "two", prefetch: true });
    ov.overlayNarrate({ id: 2, text: "two" }), 0`);
  await expect.poll(done).toEqual([{ id: 1 }, { id: 2 }]);
  const order = ["two is made", "one en begins", "one ends", "two null begins", "two ends"];
  expect(spoken.toSorted()).toEqual(order.toSorted());
  expect(spoken.filter((line) => line !== "two is made")).toEqual(order.slice(1));
});

test("the main window clears every overlay, and only the resident's stays visible", async () => {
  core.overlays.scenes.showOverlayScene({ beats: [] }, { sceneDisplay: displayAt(2) });
  await settled([LAPTOP, DESK]);
  const clears = await listen(1, "overlay:clear");
  await person.evaluate("index.html", "ov.moxelOverlayClear(), 0");
  await settled([LAPTOP]);
  await expect.poll(clears).toHaveLength(1);
});

test("the pointer is sent in a display's own points while a scene is up, and no longer", async () => {
  const every = core.clock.every.bind(core.clock);
  const running = new Set<object>();
  vi.spyOn(core.clock, "every").mockImplementation((ms, task) => {
    const stop = every(ms, task);
    if (ms === TICK_MS) running.add(stop); // other parts of the app start timers too
    return () => {
      running.delete(stop);
      stop();
    };
  });
  const [shows, ticks] = [await listen(2, "overlay:show"), await listen(2, "overlay:cursor-tick")];
  await person.moveTo({ x: DESK.x + 300, y: DESK.y + 200 });
  core.overlays.scenes.showOverlayScene({ beats: [ring(100, 50)] }, { sceneDisplay: displayAt(2) });
  await expect.poll(ticks).toContainEqual(expect.objectContaining({ x: 300, y: 200 }));
  await expect.poll(ticks).toSatisfy((all: unknown[]) => all.length > 3);
  const { scaleFactor } = displayAt(2);
  expect(await shows()).toMatchObject([
    { cursorPos: { x: 300 * scaleFactor, y: 200 * scaleFactor } },
  ]);
  expect(running.size).toBe(1);
  // The scene ends in the page, as it does when it fades.
  windowOn(2).webContents.send("overlay:clear");
  await expect.poll(() => running.size).toBe(0);
});

test("an overlay takes the mouse only while its page asks for it", async () => {
  const isSolid = () => windowOn(1).takesPointerAt({ x: 700, y: 300 });
  const ask = (on: boolean) => windowOn(1).webContents.evaluate(`ov.overlayPointerSolid(${on}), 0`);
  await ask(true);
  await expect.poll(isSolid).toBe(true);
  await ask(false);
  await expect.poll(isSolid).toBe(false);
});

test("displays that come, go and change their scale each keep one overlay", async () => {
  const before = desk.desktop.state.scene.displays;
  const [laptop, second] = before;
  if (!laptop || !second) throw new Error("The scene has two displays.");
  desk.desktop.setDisplays([laptop]);
  await settled([LAPTOP]);
  const third = { id: 3, label: "Hall", at: { x: 1440, y: 0, width: 800, height: 600 }, scale: 1 };
  desk.desktop.setDisplays([{ ...laptop, scale: 1 }, third]);
  core.overlays.scenes.showOverlayScene({ beats: [] }, { sceneDisplay: displayAt(3) });
  await settled([third.at, LAPTOP]);
  expect(await windowOn(1).webContents.evaluate("devicePixelRatio")).toBe(1);
  desk.desktop.setDisplays(before);
  await settled([LAPTOP]);
  expect([...core.state.overlays.keys()]).toEqual([1, 2]);
});

function job(key: string) {
  const base = { slot: "work", kind: "progress", nonce: `n-${key}`, actions: [] } as const;
  return { ...base, key, lead: "Reading", sub: "", progress: 0.5, actions: [] };
}

function displayAt(id: number) {
  const display = dev.shell.screen.getAllDisplays().find((one) => one.id === id);
  if (!display) throw new Error(`No display ${id}`);
  return display;
}
