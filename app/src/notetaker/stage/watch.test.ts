/*
 * Runs startStage against a scripted camera, a scripted model and a hand-driven clock, and checks
 * when pictures are taken, when the model is asked and which names come out. createCall builds a
 * new set for each test. The camera and the provider read the mutable call object whenever they
 * are used, so a test changes the window, the picture or the model in the middle of a run and then
 * advances the clock. What the watch did is read from asked, counts, the stage and the caption
 * reader.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { CaptionReader } from "../captions.ts";
import { createSpend } from "../live-cues/spend.ts";
import type { Frame } from "./picture-stats.ts";
import { CAPTION_INTERVAL_MS, STAGE_TICK_MS, startStage } from "./watch.ts";
import type { CallShot } from "./window-shot.ts";

/** Each tile has a cell of its own. */
const PLACEMENT = {
  window: { x: 0, y: 0, width: 800, height: 200 },
  screen: { x: 0, y: 0, width: 900, height: 600 },
};
const SHOT: CallShot = { image: "data:image/jpeg;base64,AA", scope: "window", placement: null };
/**
 * Two tiles side by side, each half the window wide. With PLACEMENT they start at x 0 and x 400 of
 * the 800 wide window. The mark "(You)" tells which one is the user.
 */
const ROSTER = JSON.stringify({
  view: "grid",
  tiles: ["Ada Keller (You)", "Ana Ruiz"].map((name, x) => ({
    name,
    x: x / 2,
    y: 0,
    w: 0.5,
    h: 1,
  })),
});
const CAPTIONS = `Ana Ruiz: we can ship the new release on Friday
Ada Keller: could you also send the price list by Monday`;

function createCall() {
  const clock = createTestClock();
  const call = {
    title: "Planning | Microsoft Teams",
    isBlank: false,
    isStill: false,
    fails: false,
    isMoved: false,
    isLocked: false,
    placement: null as typeof PLACEMENT | null,
    modelTakesMs: 0,
  };
  const asked: string[] = [];
  const counts = { shots: 0, notices: 0, rosters: 0 };
  let seed = 0;
  function frame(): Frame {
    // A new seed gives every frame other pixels, so the call seems alive. While isStill is set the
    // seed stays, and successive frames are identical.
    if (!call.isStill) seed++;
    // One value throughout is what a blank picture looks like. Otherwise the pixels run from 0 to
    // 89, or from 90 to 179 once the tiles have moved, so the two layouts share no value and both
    // fit in a byte.
    const bitmap = new Uint8Array(90 * 90 * 4).fill(9);
    if (!call.isBlank)
      for (let at = 0; at < bitmap.length; at++)
        bitmap[at] = ((at * 7 + seed) % 90) + (call.isMoved ? 90 : 0);
    return { bitmap, width: 90, height: 90 };
  }
  const captions = new CaptionReader({ now: () => clock.monotonic() });
  // The first tick starts inside this call, but it takes its frame only after it has awaited the
  // probe. A test can therefore still set isBlank or fails right after createCall.
  const watch = startStage(
    {
      clock,
      camera: {
        windowTitles: async () => [call.title],
        frame: async () => frame(),
        // Counts captures, not reads, so two reads that share one picture add one.
        captureTeamsWindow: async () => (counts.shots++, { ...SHOT, placement: call.placement }),
        callPlacement: async () => call.placement,
        mayUseScreen: () => false,
      },
      isScreenLocked: () => call.isLocked,
      provider: () => ({
        provider: "managed",
        keyless: false,
        ready: true,
        supportsImages: true,
        async stream({ feature = "", image, onToken }) {
          asked.push(feature);
          // Even with a delay of 0 the answer waits for a timer, so it arrives only when the test
          // advances the clock.
          await new Promise<void>((done) => clock.after(call.modelTakesMs, done));
          if (call.fails || !image) throw new Error("no answer");
          onToken?.(feature === "roster" ? ROSTER : CAPTIONS);
          return "";
        },
      }),
      sessionId: () => "session",
      noticeScreenPermissionOnce: () => (counts.notices += 1),
    },
    {
      captions,
      spend: createSpend(),
      screenUsed: () => {},
      rosterRead: () => (counts.rosters += 1),
    },
  );
  return { clock, call, asked, counts, captions, watch };
}

test("one picture serves both reads, and none is taken until the next is due", async () => {
  const { clock, asked, counts, captions, watch } = createCall();
  await clock.advance(STAGE_TICK_MS);
  expect([asked, counts]).toEqual([["roster", "captions"], { shots: 1, notices: 0, rosters: 1 }]);
  // The user's name is known without any placement. Captions under that name are dropped, so the
  // roster's answer has to be applied before the captions are filtered.
  expect(watch.stage.selfName()).toBe("Ada Keller");
  expect(captions.nameFor({ text: "ship the new release" })?.name).toBe("Ana Ruiz");
  // Said by someone else, in answer to the user.
  expect(captions.nameFor({ text: "I will send the price list by Monday" })).toBeNull();
  // This brings the clock to 10 000 ms, still short of the 12 000 that must pass after the first
  // caption read.
  await clock.advance(CAPTION_INTERVAL_MS - 2 * STAGE_TICK_MS);
  expect(counts.shots).toBe(1);
  watch.stopStage();
  await clock.advance(60_000);
  // Nothing waits on the clock any more, because stopStage also cancels the timer of the next
  // tick.
  expect([asked.length, clock.waiting]).toEqual([2, 0]);
});

test("a failed read is not repeated at every tick", async () => {
  const { clock, call, asked } = createCall();
  call.fails = true;
  // Ticks go on every 2 s up to 10 000 ms. The caption time is set after a failure too, and the
  // failed roster read is passed to the stage as null, so neither is asked for again here.
  await clock.advance(CAPTION_INTERVAL_MS - STAGE_TICK_MS);
  expect(asked).toEqual(["roster", "captions"]);
});

test("names the tiles once the window's place can be read, without another read by the model", async () => {
  const { clock, call, asked, watch } = createCall();
  // Probes run 10 s apart, at a tick. Each advance of 12 s therefore holds at least one, and the
  // second one finds the placement and puts the stored roster in its place.
  await clock.advance(12_000);
  expect(watch.stage.names.size).toBe(0);
  call.placement = PLACEMENT;
  await clock.advance(12_000);
  expect([...watch.stage.names.values()].map(({ name }) => name)).toEqual([
    "Ada Keller",
    "Ana Ruiz",
  ]);
  expect(asked.filter((feature) => feature === "roster")).toHaveLength(1);
});

test("a roster that was read before the tiles moved names nobody", async () => {
  const { clock, call, watch } = createCall();
  // The roster is asked for at 0 and answered at 6000 ms, while the tiles move after 2000 ms. The
  // layout count then differs from the one noted before the read, and the answer is thrown away.
  Object.assign(call, { placement: PLACEMENT, modelTakesMs: 3 * STAGE_TICK_MS });
  await clock.advance(STAGE_TICK_MS);
  call.isMoved = true;
  await clock.advance(4 * STAGE_TICK_MS);
  // The discarded read still counts as one, which is why rosterCount is 1 with no names.
  expect([watch.stage.rosterCount, watch.stage.names.size]).toEqual([1, 0]);
  await clock.advance(50_000);
  expect(watch.stage.names.size).toBe(2);
});

test("without a call window it takes no picture of one, and starts over when the call is back", async () => {
  const { clock, call, counts, watch } = createCall();
  await clock.advance(STAGE_TICK_MS);
  call.title = "Budget";
  // Long enough for the three missed probes, 10 s apart, after which the stage is marked blind.
  await clock.advance(40_000);
  const { shots } = counts;
  expect(watch.stage.mode).toBe("blind");
  await clock.advance(40_000);
  expect(counts.shots).toBe(shots);
  call.title = "Planning | Microsoft Teams";
  await clock.advance(12_000);
  expect([watch.stage.mode, counts.shots > shots]).toEqual(["tracking", true]);
});

test("a quiet call that stands still keeps its names, and sends no more pictures", async () => {
  const { clock, call, counts, watch } = createCall();
  await clock.advance(STAGE_TICK_MS);
  call.isStill = true;
  // The window's title is still listed, so this blindness comes from the still picture and not
  // from missed probes. The probe then calls resume and not reset, which keeps the names and the
  // number of roster reads.
  await clock.advance(20_000);
  const { shots } = counts;
  await clock.advance(10 * 60_000);
  expect([watch.stage.mode, watch.stage.selfName(), counts]).toEqual([
    "blind",
    "Ada Keller",
    { shots, notices: 0, rosters: 1 },
  ]);
  call.isStill = false;
  await clock.advance(12_000);
  expect(watch.stage.mode).toBe("tracking");
});

test("blank pictures mean a refused permission", async () => {
  const { clock, call, counts, watch } = createCall();
  call.isBlank = true;
  await clock.advance(20_000);
  // The counter goes up at each call, since telling the user only once is left to the function
  // that is passed in. Hence more than 0, not exactly 1.
  expect([watch.stage.mode, counts.notices > 0]).toEqual(["denied", true]);
});

test("a screen that was locked during the call is no refused permission", async () => {
  const { clock, call, counts, watch } = createCall();
  await clock.advance(STAGE_TICK_MS);
  // The look ends at the lock check, before the probe and the frame, so these blank pictures never
  // reach the stage.
  Object.assign(call, { isLocked: true, isBlank: true });
  await clock.advance(20_000);
  Object.assign(call, { isLocked: false, isBlank: false });
  await clock.advance(STAGE_TICK_MS);
  expect([watch.stage.mode, watch.stage.selfName(), counts.notices]).toEqual([
    "tracking",
    "Ada Keller",
    0,
  ]);
});
