import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { steady } from "#dev/test-kit/sound.ts";
import { createTalkHoldRig, PHRASE } from "#dev/test-kit/talk-hold.ts";
import { TALK_TAP_MAX_MS } from "#main/app/gates/talk-tap.ts";

test("a short press is another shortcut, and changes nothing", async () => {
  const { keys, say, seen, turn, clock, uploads, isAtRest } = createTalkHoldRig();
  keys.hold();
  say(steady(2000, 200));
  await clock.advance(TALK_TAP_MAX_MS - 1);
  keys.release(TALK_TAP_MAX_MS - 1);
  await clock.advance(1000);
  expect([seen.band, seen.notices, turn.talkTurnGen, uploads]).toEqual(["idle", [], 0, []]);
  expect([seen.boxOpened, isAtRest()]).toEqual([false, true]);
});

test("a word that is said as the keys go down is heard", async () => {
  const { keys, say, clock, uploads } = createTalkHoldRig();
  keys.hold();
  const first = steady(3000, 240);
  say(first);
  await clock.advance(TALK_TAP_MAX_MS);
  say(...PHRASE);
  keys.release(1500);
  expect(uploads[0]?.pcm.includes(first)).toBe(true);
});

test.each([
  { name: "a tap opens the typing box", ms: 180, boxOpened: true },
  { name: "a late line of a longer press does nothing", ms: 260, boxOpened: false },
  { name: "a cancel does nothing", ms: null, boxOpened: false },
])("on the panel, $name", async ({ ms, boxOpened }) => {
  const { keys, seen, device, clock } = createTalkHoldRig("panel");
  keys.hold();
  await clock.advance(200);
  if (ms === null) keys.cancel();
  else keys.release(ms);
  await clock.advance(1000);
  expect([seen.boxOpened, device.starts]).toEqual([boxOpened, 0]);
});

test("on the panel, a tap opens the typing box even if the app was too busy to read its release in time", async () => {
  const { keys, seen, device, clock } = createTalkHoldRig("panel");
  keys.hold();
  const late = clock.advance(TALK_TAP_MAX_MS);
  await nextTurn(); // the timer has run
  keys.release(180);
  await late;
  expect([seen.boxOpened, device.starts]).toEqual([true, 0]);
});
