import sharp from "sharp";
import { beforeAll, describe, expect, test, vi } from "vitest";
import type { PayloadOf, PushTo } from "#bridge/channels.ts";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { readPage } from "#dev/previews/read-page.ts";
import type { RoutedTurn } from "#main/moxel/routing/turn/routed-turn.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";
import { startHere } from "./app-here.ts";
import { picture } from "./journey.ts";

// A poster is exported twice: by the user, guided step by step, and by a recorded run.
const app = startHere("mac", undefined, "fair");
const SCALE = 2;
const STEPS = [
  { control: "Export", title: "Start the export" },
  { control: "Picture", title: "Export it as a picture" },
  { control: "Large", title: "Choose the large size" },
  { control: "Save as file", title: "Save the file" },
];

const onOverlay = (expression: string) => app().person.waitFor("overlay.html", expression);
const says = (selector: string, words: string) =>
  onOverlay(`[...document.querySelectorAll("${selector}")].some((it) =>
    it.checkVisibility() && it.textContent.includes(${JSON.stringify(words)}))`);
const gone = (selector: string) => onOverlay(`!document.querySelector("${selector}")`);
function push<C extends PushTo<"overlays">>(channel: C, payload: PayloadOf<C>): void {
  const { fleet } = app().core.overlays;
  fleet.forEachMoxelOverlay((win) => fleet.sendOverlayEvent(win, channel, payload));
}

function nativeBounds(name: string): Box {
  const { x, y, width, height } = app().desk.desktop.find(name)?.at ?? expect.fail(`No ${name}.`);
  return { x: x * SCALE, y: y * SCALE, w: width * SCALE, h: height * SCALE };
}

/** Collects pictures, and joins them into rows. */
function film(name: string) {
  const files: string[] = [];
  return {
    shoot: async () => {
      await onOverlay(`document.getAnimations().every(({ playState, effect }) =>
        playState !== "running" || effect.getTiming().iterations === Infinity ||
        effect.target.closest(".moxel-resident"))`);
      const file = picture(`acts-${name}-${files.length + 1}`);
      if (file) files.push(file);
      app().core.state.win?.hide();
      await app().person.look(file);
    },
    join: async () => {
      const whole = picture(`acts-${name}`);
      if (!whole) return;
      const cells = await Promise.all(files.map((file) => sharp(file).resize(1000).toBuffer()));
      await sharp(cells, { join: { across: 2, shim: 8 } }).toFile(whole);
    },
  };
}

/** Waits until the main process would relay a click on the control too, then clicks it once. */
async function press(selector: string): Promise<void> {
  const { person, skipTime } = app();
  const button = `document.querySelector("${selector}")`;
  const box = (await onOverlay(`(() => {
    if (${button}.closest("body > *, #overlay-root > *").getAnimations().some((it) => it.playState === "running")) return null;
    const { x, y } = ${button}.getBoundingClientRect();
    return { x, y };
  })()`)) as Point;
  const isReported = () => controls.some(({ x, y }) => Math.hypot(x - box.x, y - box.y) < 1.5);
  await expect.poll(isReported).toBe(true);
  await skipTime(500);
  const before = seenClicks;
  await person.clickOn("overlay.html", selector);
  await expect.poll(() => seenClicks).toBeGreaterThan(before);
}

let controls: Box[] = [];
/** Clicks that the main process has seen. It relays one to the page only if the page has not redrawn the control yet. */
let seenClicks = 0;
const acks: string[] = [];
const vetoes: unknown[] = [];
beforeAll(async () => {
  const { core, dev, features } = app();
  core.settings.setSettings({ tts: { rate: 2 } });
  core.overlays.fleet.startResident();
  await onOverlay("document.querySelector('.moxel-resident') !== null");
  features.input.onClick(() => (seenClicks += 1));
  core.overlays.onActionSeen((token) => void acks.push(token));
  const { ipcMain } = dev.shell;
  ipcMain.on("overlay:ctl-bounds", (_event, boxes) => void (controls = boxes as Box[]));
  ipcMain.removeHandler("cua:exec-veto");
  ipcMain.handle("cua:exec-veto", (_event, id) => void vetoes.push(id));
  // Answered from the desktop itself, because a real read can time out on a busy computer.
  ipcMain.removeHandler("moxel:refresh-target");
  ipcMain.handle("moxel:refresh-target", (_event, asked) => ({
    ok: true,
    role: "AXButton",
    bounds: nativeBounds((asked as { label: string }).label),
  }));
});

describe.for([
  { look: "light", lane: "tape" },
  { look: "dark", lane: "pill" },
])("on a $look desktop", ({ look, lane }) => {
  beforeAll(async () => {
    const { desktop } = app().desk;
    for (const { windows } of desktop.state.scene.apps)
      for (const window of windows) Object.assign(window, { dark: look === "dark" });
    await app().remote.call("moveWindow", "poster", { x: 0, y: -2 }); // repaints the desktop
    desktop.bringToFront(5_000_840);
  });

  test("a walk moves on with each click on the real control, and keeps each step's words", async () => {
    const { core, hands, dev, remote } = app();
    const { shoot, join } = film(`walk-${look}`);
    const beats = STEPS.flatMap(({ control, title }): SceneBeat[] => [
      { kind: "step", text: title },
      { kind: "target", token: control, label: control },
      ...(look === "dark"
        ? [{ kind: "narrate", text: `${title}: press ${control}.` } as const]
        : []),
    ]);
    const sceneDisplay = dev.shell.screen.getPrimaryDisplay();
    const png = (await remote.call("picture", sceneDisplay.id)) ?? expect.fail("No picture.");
    const occupancy = await readPage(Buffer.from(png, "base64"), SCALE);
    core.overlays.scenes.showOverlayScene({ beats, lane: "guide" }, { sceneDisplay, occupancy });
    for (const [index, { control, title }] of STEPS.entries()) {
      await says(".moxel-walk-count", `${index + 1} / 4`);
      await onOverlay(`document.querySelector(".moxel-mark") && !document.querySelector(
        ".moxel-held-back, .moxel-point-cursor--drawing")`);
      await expect.poll(() => core.overlays.walkTarget()?.speaking).toBe(false);
      await shoot();
      await says(".moxel-overlay-step, .moxel-overlay-narrate", title);
      await hands.clickOn(control);
    }
    await gone(".moxel-walk-controls");
    await join();
  });

  test(`a run is acted out under its ${lane}, and one click on Stop ends it once`, async () => {
    const { shoot, join } = film(`run-${look}`);
    const { hands } = app();
    const sessionId = `run-${look}`;
    const tape = (at: number, status: string) =>
      push("overlay:tape", {
        title: "Export the poster",
        sessionId,
        status,
        canVeto: status === "running",
        steps: STEPS.map(({ title }, row) => ({
          label: title,
          status: row < at ? "done" : row === at ? status : "pending",
        })),
        ...(lane === "pill" && {
          mode: "computer",
          app: "Posters",
          step: at + 1,
          note: STEPS[at]?.title ?? "",
        }),
      });
    const announce = (control: string) => {
      const bounds = nativeBounds(control);
      const token = acks.length + 1;
      const at = { x: bounds.x + bounds.w / 2, y: bounds.y + bounds.h / 2 };
      push("overlay:action", { phase: "before", token, ...at, bounds });
      return token;
    };

    tape(0, "running");
    await says(".moxel-tape", "Stop");
    await shoot();
    for (const [index, { control }] of STEPS.slice(0, 3).entries()) {
      tape(index, "running");
      const token = announce(control);
      await expect.poll(() => acks.at(-1)).toBe(String(token));
      await shoot();
      await hands.clickOn(control); // stands in for the input of the run
      push("overlay:action", { phase: "after" });
    }
    tape(3, "running");
    await says(".moxel-tape", "Step 4");
    await press(".moxel-tape button");
    await expect.poll(() => vetoes).toContain(sessionId);
    tape(3, "vetoed");
    await gone(".moxel-tape button");
    await shoot();
    push("overlay:action", { phase: "end", ok: false });
    await gone(".moxel-act-svg, .moxel-resident-away");
    expect(vetoes.splice(0)).toEqual([sessionId]);
    expect(acks).toEqual(acks.map((_, index) => String(index + 1)));

    push("overlay:tape-clear", {});
    const handover = { available: false, unavailable: "computer-use-paused" };
    push("overlay:voice-task", { task: "Export the poster", approved: true, handover });
    await says(".moxel-run-preview", "Screen control is paused");
    await shoot();
    push("overlay:voice-task-answer", { accept: false });
    await gone(".say-card");
    await hands.clickOn("Save as file"); // back to the poster's first page
    await join();
  });
});

test("one click on Next or Back moves one step", async () => {
  const { core, dev } = app();
  const beats = ["Title", "Day", "Place", "Export"].flatMap((label): SceneBeat[] => [
    { kind: "step", text: label },
    { kind: "target", token: label, label },
  ]);
  const sceneDisplay = dev.shell.screen.getPrimaryDisplay();
  core.overlays.scenes.showOverlayScene({ beats, lane: "guide" }, { sceneDisplay });
  const standsAt = (step: number) =>
    onOverlay(`document.querySelector(".moxel-walk-count")?.textContent === "${step} / 4" &&
      !!document.querySelector(".moxel-mark") && !document.querySelector(".moxel-held-back")`);
  await standsAt(1);
  for (const [button, step] of [
    ["next", 2],
    ["next", 3],
    ["back", 2],
  ] as const) {
    await press(`.moxel-walk-${button}`);
    await standsAt(step);
  }
});

test("a second request leaves the pointer of a task that is acting", async () => {
  const { core, features } = app();
  const bounds = nativeBounds("Export");
  const isActing = vi.spyOn(core.busy, "task").mockReturnValue(true);
  const request = {
    question: { id: "second", words: "That old draft needs to go" },
    result: { task: "delete it" },
    verdict: { reason: "chat" },
    isStale: () => false,
  };
  const hear = () => features.routing.steps.modelTask?.(request as unknown as RoutedTurn);
  push("overlay:action", { phase: "before", token: 1, x: bounds.x, y: bounds.y, bounds });
  await onOverlay("!!document.querySelector('.moxel-act-svg')");
  await hear();
  const steps = [{ label: "Start the export", status: "running" }];
  push("overlay:tape", {
    title: "Export",
    sessionId: "1",
    status: "running",
    canVeto: true,
    steps,
  });
  await says(".moxel-tape", "Start the export"); // so the clear has arrived too
  await onOverlay("!!document.querySelector('.moxel-act-svg')");
  isActing.mockRestore();
  await hear();
  await gone(".moxel-act-svg");
});
