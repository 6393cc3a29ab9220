import { beforeAll, expect, test, vi } from "vitest";
import { type AtDesk, sitDown } from "#dev/driver/at-desk.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { beginJourney, picture, scriptVoice } from "./journey.ts";

// A build has failed in the terminal. Its words can be seen, but accessibility has no elements for them.
const { gateway, launchSignedIn } = await beginJourney({ paceMs: 0 });
let app: RunningApp;
let hands: AtDesk;
const say = scriptVoice(gateway);

const screen = async () => (await app.desktop.call("readField"))?.value ?? "";

beforeAll(async () => {
  const env = { OTTERVALE_NATIVE_AUDIO: "1", OTTERVALE_STT: "hosted-batch" };
  app = await launchSignedIn({ platform: "darwin", scene: "terminal", env });
  hands = await sitDown(app.desktop, { app });
  await app.waitFor("overlay.html", `document.querySelector(".moxel-resident") !== null`);
  await vi.waitUntil(screen);
  await app.evaluate("index.html", `ov.settingsSet({ tts: { provider: "off" } })`);
});

test("the notch offers to explain the error, and the answer marks the wrong word", async () => {
  await hands.clickOn("Moxel");
  await hands.see("Fix this command");
  await hands.look(picture("terminal-pills"));
  await hands.clickOn("Explain this error");
  await hands.see("Explain this error:");
  await hands.clickOn("Ask Moxel");
  await hands.press("return");
  const seen = await app.desktop.call("words");
  const { at } = seen.find(({ text }) => text === "ship.draugt") ?? expect.fail("No such word.");
  const isUnderlined = `document.querySelector(".moxel-typed-note") !== null &&
    [...document.querySelectorAll(".moxel-overlay-svg path")].some((line) => {
      const { left, right, top } = line.getBoundingClientRect();
      const isBelow = Math.abs(top - ${at.y + at.height}) < 10;
      return isBelow && left > ${at.x + 25} && right < ${at.x + at.width + 10};
    })`;
  await app.waitFor("overlay.html", isUnderlined);
  await app.look(picture("terminal-error"));
});

test.skipIf(!gateway.speech.canSpeak)("a dictated line break runs nothing", async () => {
  const typed = app.evaluate(
    "index.html",
    `new Promise((done) => ov.on("dictation:injected", done))`,
  );
  await say(app, hands, "dictation", "cd src new line ls");
  await typed;
  await app.look(picture("terminal-dictated"));
  expect(await screen()).toMatch(/% cd src ls\.?$/i);
});
