import { expect, test, vi } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { readApp } from "#dev/desktop/accessibility.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { menusOf, sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { buildLedger } from "../../grounding/scene-ledger/build-ledger.ts";
import type { SceneLedger } from "../../grounding/scene-ledger/index.ts";
import type { LocateResult } from "../../grounding/vision-fallback.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { registerRefreshTargetIpc } from "./index.ts";

const display = {
  id: 1,
  label: "",
  bounds: { x: 0, y: 0, width: 1280, height: 800 },
  workArea: { x: 0, y: 0, width: 1280, height: 800 },
  size: { width: 1280, height: 800 },
  scaleFactor: 2,
};

/** A chart is on the screen, and a reply about it was written a moment ago. */
function atTheChart(said = "", scene = scenes.charts, cover: Box | null = null) {
  const desktop = createDesktop(scene);
  const read = (): SceneLedger => {
    const app = readApp(desktop);
    if (!app) throw new Error("nothing is in front");
    const document = sceneDocument(app, { menus: false, allRoles: false, woken: false });
    const menus = menusOf(app); // as of the last traversal
    const scene = normalizeScene({ ...document, menus });
    return buildLedger(scene, { display, resizeScale: null, cursor: null });
  };
  const before = read();
  let known: SceneLedger | null = before;
  const locate = vi.fn(async (): Promise<LocateResult | null> => ({
    bbox: null,
    confidence: 0,
    reason: "not there",
  }));
  const channels = createTestChannels();
  registerRefreshTargetIpc({
    channels: channels.registry,
    fromTrustedAppFrame: channels.fromTrustedAppFrame,
    sceneDisplay: () => display,
    readNow: async () => read(),
    lastRead: () => known,
    coveredBy: () => cover,
    said: () => said,
    locate,
    log: () => {},
  });
  const ask = (target: object) => channels.as("overlay").ask("moxel:refresh-target", target);
  const tokenOf = (label: string) => before.targets.find((it) => it.label === label)?.token;
  const forgetRead = () => (known = null);
  return { desktop, ask, locate, tokenOf, before, forgetRead };
}

const placeOf = ({
  x,
  y,
  width,
  height,
}: {
  x: number;
  y: number;
  width: number;
  height: number;
}) => ({
  x: 2 * x,
  y: 2 * y,
  w: 2 * width,
  h: 2 * height,
});

test("a mark follows its control when the window has moved and the control has another name", async () => {
  const { desktop, ask, tokenOf } = atTheChart();
  const window = desktop.state.scene.apps[0]?.windows[0];
  if (window) window.at.x += 200;
  desktop.bringToFront(5_000_512);
  const share = desktop.find("Share");
  if (!share) throw new Error("nobody sees Share");
  const there = {
    ok: true,
    bounds: placeOf(share.at),
    role: "AXButton",
    label: "Share",
    source: "ax",
  };
  expect(await ask({ label: "Share" })).toMatchObject(there);
  expect(await ask({ label: "the Share button", token: tokenOf("Share") })).toMatchObject(there);
  // a neighbour's token: the label wins
  expect(await ask({ label: "Share", token: tokenOf("Jun, 286") })).toMatchObject(there);
});

test("marks nothing that lies under one of our own windows", async () => {
  const cover = { x: 0, y: 0, w: 0, h: 0 };
  const { desktop, ask, tokenOf, before } = atTheChart("", scenes.charts, cover);
  const { x, y } = desktop.find("Share")?.at ?? expect.fail("nobody sees Share");
  Object.assign(cover, { x: x - 100, y: y - 100, w: 200, h: 200 });
  const share = before.targets.find(({ label }) => label === "Share");
  for (const asked of [{ label: "Share" }, { label: "Send it", key: share?.key, isPlaced: true }])
    expect(await ask(asked)).toEqual({ ok: false, reason: "covered" });
  expect(await ask({ label: "June", token: tokenOf("Jun, 286") })).toMatchObject({ ok: true });

  const bar = before.targets.find(({ label }) => label === "Jun, 286");
  const { x: left, y: top, w, h } = bar?.bounds ?? expect.fail("nobody sees June");
  Object.assign(cover, { x: left, y: top + h / 2 - 5, w, h: 10 });
  const june = { label: "June", key: bar?.key, isPlaced: true };
  expect(await ask(june)).toEqual({ ok: false, reason: "covered" });
  expect(await ask({ ...june, edge: "top" })).toMatchObject({ ok: true });
});

test("a mark that was placed follows its element, and no screenshot is searched once it is gone", async () => {
  const { desktop, ask, locate, before } = atTheChart();
  const share = before.targets.find((it) => it.label === "Share");
  const placed = { label: "Send it", key: share?.key, isPlaced: true };
  const window = desktop.state.scene.apps[0]?.windows[0];
  if (window) window.at.x += 200;
  const now = desktop.find("Share");
  expect(await ask(placed)).toMatchObject({ ok: true, bounds: now && placeOf(now.at) });
  expect(await ask({ ...placed, key: "closed" })).toEqual({ ok: false, reason: "gone" });
  expect(locate).not.toHaveBeenCalled();
});

test("marks only what a dialog leaves free, and no button of the same name in the dialog", async () => {
  const { desktop, ask, locate, tokenOf, before } = atTheChart();
  const bar = before.targets.find(({ label }) => label === "Jun, 286")?.bounds;
  if (!bar) throw new Error("nobody sees June");
  const jun = { label: "June", token: tokenOf("Jun, 286") };
  const close = { label: "Close", token: tokenOf("Close") };
  const button = desktop.find("Close")?.at ?? expect.fail("nobody sees Close");
  expect(await ask(jun)).toMatchObject({ ok: true });
  const share = desktop.find("Share")?.at ?? expect.fail("nobody sees Share");
  desktop.click({ x: share.x + 5, y: share.y + 5 });
  const dialog = desktop.state.scene.apps[0]?.windows[1]?.at ?? expect.fail("no dialog");
  Object.assign(dialog, { x: bar.x - 20, y: bar.y });
  const foot = { x: bar.x, y: dialog.y + dialog.height, w: bar.w, h: 0 };
  foot.h = bar.y + bar.h - foot.y;
  const free = placeOf({ ...foot, width: foot.w, height: foot.h });
  for (const isPlaced of [false, true])
    expect(await ask({ ...jun, isPlaced })).toMatchObject({ ok: true, bounds: free });
  dialog.height += foot.h;
  expect(await ask(jun)).toEqual({ ok: false, reason: "off-screen" });
  expect(await ask(close)).toMatchObject({ ok: true, bounds: placeOf(button) });
  expect(await ask({ label: "Send" })).toMatchObject({ ok: true, label: "Send" });
  desktop.keyDown("escape");
  expect(await ask(jun)).toMatchObject({ ok: true });
  expect(locate).not.toHaveBeenCalled();
});

test("marks no control of the same name in another app", async () => {
  const { desktop, ask, locate, tokenOf } = atTheChart("", scenes.fair);
  const close = { label: "Close", token: tokenOf("Close") };
  expect(await ask(close)).toMatchObject({ ok: true });
  desktop.bringToFront(5_000_701);
  expect(await ask(close)).toEqual({ ok: false, reason: "off-screen" });
  expect(await ask({ label: "Close" })).toMatchObject({ ok: true }); // a later step, in the next app
  expect(locate).not.toHaveBeenCalled();
});

test("tells what is written in a field, but no password, and where the keyboard is", async () => {
  const { desktop, ask } = atTheChart("", {
    ...scenes.evening,
    apps: scenes.evening.apps.slice(1),
  });
  expect(await ask({ label: "Name" })).toMatchObject({ focused: true, text: "Ada Winther" });
  expect(await ask({ label: "E-mail" })).toMatchObject({ focused: false, text: "" });
  desktop.keyDown("tab");
  desktop.keyDown("tab");
  desktop.type("plum-tree-9");
  const password = await ask({ label: "Password" });
  expect(password).toMatchObject({ ok: true, focused: true });
  expect(password).not.toHaveProperty("text");
});

test("nothing is said to be gone while it is unknown which app it was in", async () => {
  const { ask, forgetRead } = atTheChart();
  forgetRead();
  const closed = { label: "Send it", key: "closed", isPlaced: true };
  expect(await ask(closed)).toEqual({ ok: false, reason: "off-screen" });
});

test("an element on another page of the browser is not gone", async () => {
  const [, browser] = scenes.morning.apps;
  const { desktop, ask } = atTheChart("", { ...scenes.morning, apps: browser ? [browser] : [] });
  const closed = { label: "Send", key: "closed", isPlaced: true };
  expect(await ask(closed)).toEqual({ ok: false, reason: "gone" });
  desktop.open("https://harbourmuseum.example/tickets");
  expect(await ask(closed)).toEqual({ ok: false, reason: "off-screen" });
});

test("marks a menu entry only while its menu is open, with no substitute", async () => {
  const { desktop, ask, locate, before } = atTheChart();
  expect(await ask({ label: "Export" })).toEqual({ ok: false, reason: "shut-menu" });
  const file = desktop.find("File");
  if (!file) throw new Error("nobody sees File");
  // The answer's mark stands at the menu's title until then.
  const marked = {
    label: "File > Export",
    token: before.menus.find(({ path }) => path === "File > Export")?.token,
    key: before.targets.find(({ label }) => label === "File")?.key,
  };
  expect(await ask(marked)).toMatchObject({ bounds: placeOf(file.at), role: "AXMenuBarItem" });
  desktop.click({ x: file.at.x + 5, y: file.at.y + 5 });
  const open = desktop.find("Export");
  if (!open) throw new Error("the menu did not open");
  const entry = {
    ok: true,
    bounds: placeOf(open.at),
    role: "AXMenuItem",
    kind: "menu",
    source: "ax-menu",
  };
  expect(await ask({ label: "Export" })).toMatchObject({ ...entry, label: "Export" });
  expect(await ask({ label: "File > Export" })).toMatchObject(entry);
  expect(await ask(marked)).toMatchObject(entry);
  expect(locate).not.toHaveBeenCalled();
});

test("falls back to vision for an element that no app reports, without rescaling the result", async () => {
  const { ask, locate } = atTheChart();
  expect(await ask({ label: "the highest bar’s shadow" })).toEqual({
    ok: false,
    reason: "not there",
  });
  const bbox = { x: 40, y: 60, w: 80, h: 30 };
  locate.mockResolvedValue({ bbox, confidence: 0.9 });
  expect(await ask({ label: "a scribble" })).toMatchObject({
    ok: true,
    bounds: bbox,
    source: "vision",
  });
  expect(locate).toHaveBeenLastCalledWith("a scribble", { app: "com.inkwell.charts" }, display);
  expect(await ask({})).toEqual({ ok: false, reason: "no-label" });
});
