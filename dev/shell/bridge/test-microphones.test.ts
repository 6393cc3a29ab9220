/*
 * Checks that a page sees the same three test microphones whichever browser runs it. The test
 * starts a shell on one browser, loads a blank page and evaluates a script there that lists the
 * inputs, opens two of them, listens to the last and collects the errors of bad requests. One
 * expected result serves for each browser, so a difference between built-in and substituted
 * devices fails the test.
 */
import { writeFileSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { findChromium } from "../browser.ts";
import { createShell } from "../index.ts";

/** The browser of the tests and the whole one, which may be the same. */
const browsers = [...new Set([findChromium(), findChromium({ env: {} })])];
const folder = testFolder();

/** Reports what a page learns of its microphones, and whether it hears the last one. */
const USE = `(async () => {
  const { mediaDevices } = navigator;
  const open = (audio) => mediaDevices.getUserMedia({ audio });
  const errorOf = (wanted) => mediaDevices.getUserMedia(wanted).then(() => "none", ({ name }) => name);
  const devices = (await mediaDevices.enumerateDevices()).filter(({ kind }) => kind === "audioinput");
  const { deviceId, groupId } = devices.at(-1);
  const usual = await open({ deviceId: "pulled out" });
  const last = await open({ deviceId: { exact: deviceId } });
  const [track] = last.getAudioTracks();
  const pieces = new MediaStreamTrackProcessor({ track, maxBufferSize: 2000 }).readable.getReader();
  let isLoud = false;
  for (let heard = 0; !isLoud && heard < 20; ) {
    const { value: piece } = await pieces.read();
    const levels = new Float32Array(piece.numberOfFrames);
    piece.copyTo(levels, { planeIndex: 0, format: "f32-planar" });
    heard += piece.numberOfFrames / piece.sampleRate;
    isLoud = levels.some((level) => level > 0.2);
    piece.close();
  }
  const settings = track.getSettings();
  track.stop();
  return {
    devices: devices.map(({ label }) => label),
    usual: [usual.getAudioTracks()[0].label, usual.getAudioTracks()[0].getSettings().deviceId],
    last: track.label,
    isLast: settings.deviceId === deviceId && settings.groupId === groupId,
    isOver: track.readyState === "ended" && !last.active,
    isLoud,
    errors: [
      await errorOf({ audio: { deviceId: { exact: "pulled out" } } }),
      await errorOf({ audio: { channelCount: { exact: 7 } } }),
      await errorOf({}),
    ],
  };
})()`;

test.each(browsers)("a page finds and hears the same test microphones in %s", async (program) => {
  // If the lookup found no program, the shell gets empty browser options.
  const dev = await createShell({
    data: folder("data"),
    log: () => {},
    browser: program ? { executable: program } : {},
  });
  // Registered before the page loads, so the shell stops even when a later step fails.
  onTestFinished(() => dev.stop());
  const page = folder("page.html");
  writeFileSync(page, "<!doctype html><p>page</p>");
  const window = new dev.shell.BrowserWindow();
  await window.loadFile(page);
  const found = await window.webContents.executeJavaScript(USE);
  // A bare id such as "pulled out" is only a preference, so the default device opens; the same id
  // under `exact` is an OverconstrainedError, as are seven exact channels. A request for neither
  // audio nor video is a TypeError. For the substituted devices, beeps at level 0.5 every half
  // second pass the script's 0.2 threshold well within its 20 seconds of sound.
  expect(found).toEqual({
    devices: ["Fake Default Audio Input", "Fake Audio Input 1", "Fake Audio Input 2"],
    usual: ["Fake Default Audio Input", "default"],
    last: "Fake Audio Input 2",
    isLast: true,
    isOver: true,
    isLoud: true,
    errors: ["OverconstrainedError", "OverconstrainedError", "TypeError"],
  });
});
