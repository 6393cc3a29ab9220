import { describe, expect, test } from "vitest";
import { steady } from "#dev/test-kit/sound.ts";
import { createTalkHoldRig, PHRASE } from "#dev/test-kit/talk-hold.ts";
import { HOLD_WORDS } from "./hold-words.ts";

test("listens from the first frame, then routes the words with the area that was dragged over", async () => {
  const { keys, press, say, seen, speechHold, uploads, clock, drawn, isAtRest } =
    createTalkHoldRig();
  await press();
  expect([seen.band, speechHold.isUserSpeaking()]).toEqual(["idle", true]);
  say(steady(2000, 1500));
  expect(seen.band).toBe("listening");
  drawn.push([
    [100, 50],
    [900, 250],
  ]);
  keys.release(1600);
  seen.front = "com.test.table";
  uploads[0]?.answer("yeh kya hai", { language: "hi" });
  await clock.advance(0);
  expect(seen).toMatchObject({
    band: "thinking",
    notices: [],
    pins: [{ x: 100, y: 50, w: 700, h: 200 }],
    routed: [
      {
        question: { id: "turn-1", words: "yeh kya hai", language: "hi" },
        durationMs: 1600,
        overApp: "com.test.mail",
      },
    ],
  });
  expect(isAtRest()).toBe(true);
});

describe("a hold that cannot open", () => {
  test.each([
    { name: "talk is off", change: { isTalkOn: () => false }, chord: [], button: [HOLD_WORDS.off] },
    { name: "signed out", change: { talkEngine: () => null }, chord: ["sign in"] },
    { name: "no permission", change: { isMicRefused: () => true }, chord: [HOLD_WORDS.micRefused] },
    { name: "no microphone", change: {}, chord: [HOLD_WORDS.noMicrophone] },
  ])("$name: says so once and interrupts nothing", async ({ change, chord, button = chord }) => {
    const { keys, press, hold, seen, device, turn, isAtRest } = createTalkHoldRig("notch", change);
    device.works = false;
    await press();
    keys.release(2000);
    hold.notchSpeakTapped();
    expect(seen.notices).toEqual([...chord, ...button]);
    expect([seen.band, turn.talkHoldAt, turn.talkTurnGen, isAtRest()]).toEqual([
      "idle",
      0,
      0,
      true,
    ]);
  });
});

test.each([
  { surface: "panel", event: "onFailed", notices: [HOLD_WORDS.noMicrophone], routed: 1 },
  {
    surface: "panel",
    event: "onFailed",
    refused: true,
    notices: [HOLD_WORDS.micRefused],
    routed: 1,
  },
  { surface: "panel", event: "onReplaced", notices: [], routed: 0 },
  { surface: "notch", event: "onReplaced", notices: [], routed: 0 },
] as const)(
  "$surface: stops listening at once on the microphone's $event",
  async ({ surface, event, notices, routed, ...grant }) => {
    let isMicRefused = false;
    const { keys, press, say, seen, device, clock, uploads, isAtRest } = createTalkHoldRig(
      surface,
      {
        isMicRefused: () => isMicRefused,
      },
    );
    await press();
    say(...PHRASE);
    isMicRefused = "refused" in grant;
    device.open?.[event]?.();
    expect(seen.band).not.toBe("listening");
    uploads[0]?.answer("share it");
    keys.release(3000);
    await clock.advance(0);
    expect([seen.notices, seen.routed.length, isAtRest()]).toEqual([notices, routed, true]);
    expect(seen.abandoned).toBe(1 - routed);
  },
);

test("a double-click on the Speak button starts listening, whatever its second half lands on", async () => {
  const { hold, clock, seen } = createTalkHoldRig();
  hold.notchSpeakTapped();
  expect(seen.band).toBe("listening"); // before the microphone has delivered anything
  await clock.advance(300);
  hold.notchSpeakTapped();
  hold.clicked();
  expect(hold.isHolding()).toBe(true);
  await clock.advance(200);
  hold.clicked();
  expect(hold.isHolding()).toBe(false);
});
