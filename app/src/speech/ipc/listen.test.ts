/*
 * Runs the listen channels against in-memory ones and a real far-side permit. The register helper
 * wires both to one mutable state object, so a test sets the clock or the native flag there, sends
 * a message as some window, and reads back the reply, the pushed frames or the permit's answer.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createFarSidePermit } from "../gates/far-side-answer.ts";
import { registerListenIpc } from "./listen.ts";

function register() {
  const page = createTestChannels();
  const state = { capturing: false, nativeSystem: false, now: 0, frames: [] as string[] };
  const permit = createFarSidePermit({ now: () => state.now });
  registerListenIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    capturing: () => state.capturing,
    meetingEngine: () => "hosted-batch",
    applyListenState: (on) => (state.capturing = on),
    pushAudio: (channel) => state.frames.push(channel),
    speechMode: () => "hosted",
    discussion: () => ({ id: "call" }),
    lastWords: async () => true,
    getNativeSystemActive: () => state.nativeSystem,
    farSideCapture: () => "loopback",
    armFarSide: () => permit.arm(),
  });
  // An answer of null is a refusal; the callback accepts a request only from the frame named
  // "main".
  const granted = (frame: string) =>
    permit.answer({ frame }, (asking) => asking === "main") !== null;
  return { page, state, granted };
}

test("a Stop that arrives after the recording ended starts no new one", async () => {
  const { page } = register();
  // Nothing is being captured yet, so false already matches the state and comes back without a
  // call to applyListenState. The true that follows differs from it and starts the capture.
  expect([await page.ask("listen:toggle", false), await page.ask("listen:toggle", true)]).toEqual([
    false,
    true,
  ]);
  expect(await page.ask("listen:state")).toEqual({
    active: true,
    tier: "hosted",
    id: "call",
  });
});

test("the page's far side is dropped while the native capture runs", () => {
  const { page, state } = register();
  state.nativeSystem = true;
  page.tell("audio:system", new Uint8Array(2));
  page.tell("audio:mic", new Uint8Array(2));
  expect(state.frames).toEqual(["you"]);
});

test("a permit serves the main window once, for five seconds", async () => {
  const { page, state, granted } = register();
  await page.as("overlay").ask("audio:far-side-arm");
  expect(granted("main")).toBe(false);
  await page.ask("audio:far-side-arm");
  state.now = 5000;
  // The refusal of "other" leaves the permit unspent, so "main" still gets it at exactly 5000 ms.
  // That grant uses it up, and the second request fails.
  expect([granted("other"), granted("main"), granted("main")]).toEqual([false, true, false]);
  await page.ask("audio:far-side-arm");
  // The second permit was armed at 5000, so it is now 5001 ms old, one past its life.
  state.now = 10_001;
  expect(granted("main")).toBe(false);
});
