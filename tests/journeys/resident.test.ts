import { beforeAll, expect, test } from "vitest";
import { pcm } from "#dev/test-kit/sound.ts";
import { type Box, boxesOverlap, type Point } from "#page/lib/common/geometry.ts";
import { startHere } from "./app-here.ts";
import { askOnCard, cardSeen, clearCards } from "./at-card.ts";
import { picture } from "./journey.ts";

// On Windows, where the status band shares the lower right corner with Moxel.
const app = startHere("windows");
const RATE = 24_000;
const MOXEL = "document.querySelector('.moxel-resident')";

const onOverlay = (expression: string) => app().person.waitFor("overlay.html", expression);
const look = (name: string) => app().person.look(picture(`resident-${name}`));
const overlay = () => app().core.overlays.fleet.primaryOverlay() ?? expect.fail("No overlay.");
const cue = (text: string) => overlay().webContents.send("overlay:cue", { text });
const save = (settings: object) =>
  app().person.evaluate("index.html", `ov.settingsSet(${JSON.stringify(settings)})`);

/** The element's box, once it has stopped moving. */
async function boxOf(selector: string): Promise<Box> {
  return (await onOverlay(`(() => {
    const it = document.querySelector(${JSON.stringify(selector)});
    if (it.getAnimations().some(({ playState }) => playState === "running")) return null;
    const { x, y, width: w, height: h } = it.getBoundingClientRect();
    return { x, y, w, h };
  })()`)) as Box;
}

/** Moves onto Moxel's face, and waits until the overlay takes clicks. */
async function reachMoxel(): Promise<Point> {
  const { x, y, w, h } = await boxOf(".moxel-resident");
  const at = { x: Math.round(x + w * 0.47), y: Math.round(y + h * 0.4) };
  await app().person.moveTo({ x: at.x + 1, y: at.y }); // the pointer may have rested there
  await app().person.moveTo(at);
  await expect.poll(isSolid).toBe(true);
  return at;
}
const isSolid = () =>
  app().dev.host.stack.some((win) => win === overlay() && !win.watchesPointerAt({ x: 1, y: 1 }));

/** What takes the pointer on a 4-point grid over the whole page. */
const takers = () =>
  onOverlay(`(() => {
    const found = new Set();
    for (let y = 0; y < innerHeight; y += 4) for (let x = 0; x < innerWidth; x += 4) {
      const it = document.elementFromPoint(x, y);
      if (it === document.body || it === document.documentElement) continue;
      const isShape = it instanceof SVGGeometryElement && it.closest(".moxel-resident");
      found.add(isShape ? "shape" : it.closest(".say-card") ? "card" : it.outerHTML.slice(0, 80));
    }
    return [...found].sort();
  })()`);

beforeAll(() => onOverlay(`${MOXEL}?.firstElementChild !== null`));

test("Moxel, a cue and a card keep off the status band", async () => {
  const { features, person } = app();
  await look("home");
  features.tts.speech.band.set("thinking");
  const panel = async () =>
    (await person.windows()).find(({ page, visible }) => visible && page.includes("panel.html"));
  await expect.poll(panel).toBeDefined();
  const covers = async (selector: string, share = 1) => {
    const { x, y, width: w, height: h } = (await panel())?.bounds ?? expect.fail("No band.");
    const box = await boxOf(selector);
    return boxesOverlap({ ...box, h: Math.floor(box.h * share) - 1 }, { x, y, w, h });
  };
  await expect.poll(() => covers(".moxel-resident", 138 / 164)).toBe(false);
  cue("So about the budget | what is the timeline for the second half?");
  expect(await covers(".moxel-cue")).toBe(false);
  await look("cue");
  await expect.poll(takers).toEqual(["shape"]);

  const actions = [
    { id: "agent-ask-approve", label: "Write it" },
    { id: "agent-ask-deny", label: "Not now" },
  ];
  const text = "Shall I share it with Priya?\nI’ll write the email and stop before sending.";
  askOnCard(app(), text, actions);
  await cardSeen(app());
  expect(await covers(".say-card")).toBe(false);
  await look("question");
  await expect.poll(takers).toEqual(["card", "shape"]);
  features.tts.speech.band.set("idle");
});

test("Moxel is dragged with a card beside, and changes skin and size in place", async () => {
  const { core, person } = app();
  const toggles = [
    { id: "job-permit-send", label: "Send emails", on: true },
    { id: "job-permit-delete", label: "Delete files", on: false },
  ];
  const actions = [
    { id: "agent-ask-approve", label: "Start" },
    { id: "agent-ask-deny", label: "Not now" },
  ];
  const text = "Tidy the inbox?\nChoose what I may do on the way.";
  const card = { text, actions, toggles };
  core.cards.ask({ owner: "agent-ask", rank: "question", card });
  await onOverlay("document.querySelector('.say-toggle') !== null");
  await expect
    .poll(async () =>
      (await person.windows()).some((it) => it.visible && it.page.includes("panel.html")),
    )
    .toBe(false);
  await person.drag([await reachMoxel(), { x: 700, y: 500 }, { x: 160, y: 620 }]);
  await onOverlay(
    `${MOXEL}.offsetLeft < 160 && document.querySelector('.say-card.tail-bl') !== null`,
  );
  await boxOf(".say-card");
  await look("ticks");
  await save({ moxelSkin: "yellow", moxelSize: "large" });
  await onOverlay(`${MOXEL}.offsetWidth === 128`);
  await onOverlay("document.querySelector('.say-card').dataset.skin === 'turquoise'");
  await look("large");
  await person.moveTo({ x: 700, y: 200 });
  await expect.poll(isSolid).toBe(false);
  clearCards(app());
});

test("a double-click docks Moxel, and a cue calls the character out", async () => {
  await app().person.clickAt(await reachMoxel(), { clicks: 2 });
  await onOverlay(`${MOXEL}.matches('.moxel-resident-docked')`);
  await expect.poll(isSolid).toBe(false);
  await look("docked");
  await expect.poll(takers).toEqual([]);
  cue("Good point. | Can we ship on Friday?");
  await onOverlay(`${MOXEL}.style.transform === ''`);
  await look("called-out");
  overlay().webContents.send("overlay:cue", { cleared: true });
});

test("opening the question box calls Moxel back", async () => {
  await app().person.clickAt(await reachMoxel(), { clicks: 2 });
  await onOverlay(`${MOXEL}.matches('.moxel-resident-docked')`);
  await app().person.clickTray();
  await onOverlay(`!${MOXEL}.matches('.moxel-resident-docked')`);
  await app().person.press("Escape");
});

test.each([false, true])("Moxel waves hello, with life %s", async (moxelLife) => {
  await save({ moxelLife });
  await onOverlay(`${MOXEL}.matches('.ml-life') === ${moxelLife}`);
  await app().person.evaluate(
    "overlay.html",
    `window.hasWaved = false;
    (function watch() {
      const top = (part) => ${MOXEL}.querySelector(part).getBoundingClientRect().top;
      hasWaved = Math.min(top(".moxel-hand-l"), top(".moxel-hand-r")) < top(".moxel-torso") - 4;
      if (!hasWaved) requestAnimationFrame(watch);
    })()`,
  );
  // A busy machine may draw no frame while the hand is up, so the hello is repeated.
  const greet = () => {
    overlay().webContents.send("overlay:resident-greet", { v: 1, kind: "hello" });
    return app().person.evaluate("overlay.html", "hasWaved");
  };
  await expect.poll(greet, { interval: 1_000 }).toBe(true);
  await look(moxelLife ? "wave" : "plain-wave");
});

test("Moxel's face follows the voice", async () => {
  await save({ moxelLife: false }); // a new life, with no wave under way
  await onOverlay(`!${MOXEL}.matches('.ml-life')`);
  await save({ moxelLife: true });
  await onOverlay(`${MOXEL}.matches('.ml-life')`);
  await app().person.evaluate(
    "overlay.html",
    `window.faces = new Set();
    const face = ${MOXEL}.querySelector(".moxel-face");
    new MutationObserver(() => faces.add(face.style.cssText)).observe(face, { attributes: true })`,
  );
  const speaker = app().features.tts.sink.speaker({
    onHeard() {},
    onOver() {},
    onStop: () => true,
  });
  const syllable = RATE * 0.3;
  const swell = (i: number) => 9_000 * Math.sin((Math.PI * i) / syllable) ** 2 * Math.sin(i / 15);
  const sound = pcm(20 * syllable, swell);
  speaker.playing({ gen: 1_000_001, mime: `audio/pcm;rate=${RATE};encoding=pcm_s16le` });
  for (let at = 0; at < sound.length; at += 9_600) speaker.chunk(sound.subarray(at, at + 9_600));
  speaker.done({ ok: true });
  await onOverlay("faces.size > 5");
  await look("speaking");
});

test("a drag returns the chosen area", async () => {
  const { features, person, dev } = app();
  const regions: unknown[] = [];
  dev.shell.ipcMain.on("overlay:region", (_event, region) => void regions.push(region));
  features.marking.drawMode.enterDrawMode("select");
  await expect.poll(isSolid).toBe(true);
  await person.drag([
    { x: 300, y: 220 },
    { x: 620, y: 430 },
  ]);
  const by = dev.shell.screen.getPrimaryDisplay().scaleFactor;
  const corners = [
    [300, 220],
    [620, 220],
    [620, 430],
    [300, 430],
  ];
  const points = corners.map((corner) => corner.map((it) => it * by));
  await expect.poll(() => regions).toEqual([{ points, mode: "select" }]);
  await look("selected");
});
