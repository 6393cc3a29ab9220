import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type AtDesk, sitDown } from "#dev/driver/at-desk.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { beginJourney, intoMicrophone, openPanelBox, picture } from "./journey.ts";

// The user has made a poster and asks how to export it.
const GOAL = "Press Export, then Picture, then Large, then Save file";
const [POSTERS, WRITER] = [5_000_840, 5_000_701];

const { gateway, launchSignedIn } = await beginJourney({ paceMs: 0 });
let app: RunningApp;
let ada: AtDesk;

beforeAll(async () => {
  app = await launchSignedIn({ platform: "win32", scene: "fair" });
  await overlayHas("document.querySelector('.moxel-resident') !== null");
  ada = await sitDown(app.desktop, { app });
});
beforeEach(() => app.desktop.call("bringToFront", POSTERS));

const main = (code: string) => app.evaluate("index.html", code);
const overlayHas = (expression: string) => app.waitFor("overlay.html", expression);
/** True when no finite animation is running on the overlay. */
const IS_STILL = `document.getAnimations().every(({ playState, effect }) =>
  playState !== "running" || effect.getTiming().iterations === Infinity)`;
async function look(name: string): Promise<void> {
  await overlayHas(IS_STILL);
  await app.look(picture(`guided-walk-${name}`));
}
const ringsGone = () => overlayHas("document.querySelectorAll('.moxel-mark').length === 0");

/** Starts to guide the user through the goal, up to the first ring. */
async function guide(): Promise<void> {
  await main(`ov.moxelSessionStart({ goal: ${JSON.stringify(GOAL)} })`);
  await ringed("Export");
}

/** Waits until exactly one ring is at rest around this control, and the message names the step. */
async function ringed(name: string, step = name): Promise<void> {
  const onOverlay = `({
    isStill: ${IS_STILL},
    line: document.querySelector(".moxel-overlay-msg")?.textContent,
    marks: [...document.querySelectorAll(".moxel-mark")].map((it) => it.getBoundingClientRect().toJSON()),
  })`;
  await vi.waitFor(
    async () => {
      const { at } = (await app.desktop.call("find", name)) ?? expect.fail(`Nobody sees ${name}`);
      const around = {
        left: between(at.x - 30, at.x),
        top: between(at.y - 20, at.y),
        right: between(at.x + at.width, at.x + at.width + 30),
        bottom: between(at.y + at.height, at.y + at.height + 20),
      };
      expect(await app.evaluate("overlay.html", onOverlay)).toMatchObject({
        isStill: true,
        line: `Press ${step}.`,
        marks: [around],
      });
    },
    { interval: 100 },
  );
}
const between = (least: number, most: number): unknown =>
  expect.toSatisfy((edge: number) => edge > least && edge < most, `between ${least} and ${most}`);

test("guides through a poster's export while the window moves and the user acts ahead", async () => {
  await guide();
  await look("1-first");

  await app.scroll({ x: 650, y: 420 }, 0, 70);
  await ringed("Export");
  await app.desktop.call("moveWindow", "poster", { x: 30, y: 140 });
  await ringed("Export");
  await look("2-moved");

  await ada.clickOn("Export");
  await ada.clickOn("Picture"); // before the step is shown
  await ringed("Large");
  await ada.clickOn("Back");
  await ringed("Picture");
  await ada.clickOn("Picture");
  await ringed("Large");
  await ada.clickOn("Large");
  await ringed("Save as file", "Save file"); // the goal uses an older name
  await look("3-renamed");

  await app.desktop.call("bringToFront", WRITER);
  await ringsGone();
  await app.desktop.call("bringToFront", POSTERS);
  await ringed("Save as file", "Save file");

  await ada.clickOn("Save as file");
  await ringsGone();
  await overlayHas("!document.querySelector('.moxel-session-chip')");
  const { sessions } = (await main("ov.moxelSessionList()")) as { sessions: { status: string }[] };
  expect(sessions.map(({ status }) => status)).toEqual(["done"]);
  await app.desktop.call("moveWindow", "poster", { x: 60, y: 70 });
  await app.scroll({ x: 650, y: 420 }, 0, -70);
});

/** Types a question in the taskbar panel. */
async function ask(words: string): Promise<void> {
  await openPanelBox(app);
  await app.type(words);
  await app.press("Enter");
}

const count = (words: string) =>
  overlayHas(`document.querySelector(".moxel-walk-count")?.textContent === "${words}" &&
    document.querySelectorAll(".moxel-mark").length === 1`);

test.for([
  {
    what: "a session",
    sign: ".moxel-session-chip",
    begin: guide,
  },
  {
    what: "an answer in steps",
    sign: ".moxel-walk-controls",
    begin: async () => {
      await ask("What do I fill in here?");
      await count("1 / 3");
    },
  },
])("a spoken stop ends $what", async ({ begin, sign }, { skip }) => {
  skip(!gateway.speech.canSpeak || !gateway.speech.canHear, "no speech on this computer");
  const words = "stop walkthrough";
  gateway.speech.expect(words);
  intoMicrophone(app, words, { times: 10 });
  await begin();
  await overlayHas(`document.querySelector("${sign}") !== null`);
  const held = app.output().length;
  await ada.hold("dictation", async () => {
    await overlayHas(`document.querySelector("${sign}") === null`);
  });
  await ringsGone();
  // Whatever else was heard is still typed at the caret, which the next test puts into the question box.
  await vi.waitUntil(() => app.output().includes("[dictation] run: typing → over", held));
});

test("a session's ring returns after a question in between", async () => {
  await guide();
  await ask("Where is Copy poster?");
  await overlayHas(`document.querySelector(".moxel-overlay-msg")?.textContent !== "Press Export."`);
  await ringed("Export");
  await main("ov.moxelSessionEnd()");
  await ringsGone();
});

test("an answer in steps waits for the user, goes back and forward, and ends on a typed stop", async () => {
  const logged = app.output().length;
  await ask("What do I fill in here?");
  await count("1 / 3");
  await app.clickOn("overlay.html", ".moxel-walk-next");
  await count("2 / 3");
  await look("4-steps");
  const aboveTaskbar = `screen.availHeight < innerHeight &&
    document.querySelector(".moxel-walk-controls").getBoundingClientRect().bottom < screen.availHeight`;
  expect(await app.evaluate("overlay.html", aboveTaskbar)).toBe(true);
  await app.clickOn("overlay.html", ".moxel-walk-back");
  await count("1 / 3");
  await ask("Stop!");
  await ringsGone();
  await overlayHas("!document.querySelector('.moxel-walk-controls')");
  expect(
    app
      .output()
      .slice(logged)
      .match(/\[ask\] enter/g),
  ).toHaveLength(1); // the stop was not sent as a question
});

test("a task leads from one app into the next", async () => {
  const phases = [
    {
      app: "Posters",
      title: "Copy the poster",
      targetLabel: "Copy poster",
      doneWhen: { appears: "Copied" },
    },
    { app: "Pages", title: "Paste it into the letter", targetLabel: "Document" },
  ];
  await app.desktop.call("bringToFront", WRITER);
  await main(
    `ov.moxelWorkflowStart(${JSON.stringify({ goal: "Put the poster into the letter", phases })})`,
  );
  const rowAfter = async (call: string) => {
    const { directive } = (await main(`ov.${call}()`)) as { directive: { kind: string } };
    return directive.kind;
  };
  const says = (words: string) =>
    overlayHas(
      `document.querySelector(".moxel-tape")?.textContent.includes(${JSON.stringify(words)})`,
    );

  expect(await rowAfter("moxelWorkflowObserve")).toBe("switch-app");
  await says("Switch to Posters");
  await look("5-switch");
  await app.desktop.call("bringToFront", POSTERS);
  expect(await rowAfter("moxelWorkflowObserve")).toBe("point");
  await says("Step 1 of 2: Copy poster");
  await main("ov.moxelWorkflowConfirm()");
  await says("Next: Paste it into the letter");
  expect(await rowAfter("moxelWorkflowObserve")).toBe("switch-app");
  await app.desktop.call("bringToFront", WRITER);
  expect(await rowAfter("moxelWorkflowObserve")).toBe("point");
  expect(await rowAfter("moxelWorkflowConfirm")).toBe("done");
  await says("All steps done");

  // an abandoned workflow leaves nothing behind
  await main(`ov.moxelWorkflowStart(${JSON.stringify({ phases })})`);
  await main("ov.moxelWorkflowObserve()");
  await says("Switch to Posters");
  await main("ov.moxelWorkflowEnd()");
  await overlayHas("!document.querySelector('.moxel-tape')");
});

test("a control missing from the accessibility read is found in the screenshot", async () => {
  await app.desktop.call("bringToFront", WRITER);
  await app.desktop.call("setFault", "ottervale-uia", "refuse:elevated-target");
  const { x, y, width, height } = (await app.desktop.call("find", "Italic"))?.at ?? expect.fail();
  const bounds = { x: 2 * x, y: 2 * y, w: 2 * width, h: 2 * height };
  await expect
    .poll(() => main("ov.moxelRefreshTarget({ label: 'Italic' })"))
    .toMatchObject({ ok: true, source: "vision", bounds });
  await app.desktop.call("setFault", "ottervale-uia", null);
});

test("a step and its chip return after the display has changed", async () => {
  await guide();
  const displays = await app.desktop.call("displays");
  await app.desktop.call(
    "setDisplays",
    displays.map((display) => ({ ...display, scale: 1 })),
  );
  await overlayHas("devicePixelRatio === 1 && !!document.querySelector('.moxel-session-chip')");
  await ringed("Export");
});
