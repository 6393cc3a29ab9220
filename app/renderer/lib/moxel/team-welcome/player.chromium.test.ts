import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../character/moxel.css";
import "./team-welcome.css";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { HANDBACK_MS, play, type PlayOptions, type Playing } from "./player.ts";
import { createVoiceClock, VOICE_WAIT_MS } from "./voice-clock.ts";

useFakePageTime();

/** A recording whose playback the test controls. */
class Recording extends EventTarget {
  /**
   * Set by the constructor, so a test can reach the recording that the code under test creates for
   * itself.
   */
  static last: Recording;
  src = "";
  currentTime = 0;
  isPaused = false;
  canSeek = true;
  /**
   * Resolves without a "playing" event; sound counts as begun only when a test dispatches one.
   */
  play = () => Promise.resolve();
  load = vi.fn();
  removeAttribute = vi.fn();
  constructor() {
    super();
    Recording.last = this;
  }
  pause(): void {
    this.isPaused = true;
  }
  starts(seconds: number): void {
    // The position is set before the event, so that a listener already reads the new one.
    this.currentTime = seconds;
    this.dispatchEvent(new Event("playing"));
  }
}

const onEnd = vi.fn<(why: string) => void>();
let playing: Playing | undefined;
beforeEach(() => {
  vi.stubGlobal("Audio", Recording);
  onEnd.mockReset();
});
afterEach(() => playing?.stop());

const layer = () => document.querySelector<HTMLElement>(".moxel-team-welcome");
function start(more: Partial<PlayOptions> = {}): Playing {
  // 1280 px is two thirds of the 1920 px stage, so a resident 104 px wide is 156 stage pixels, a
  // scale of about 0.56, inside the planner's limits.
  return (playing = play({
    reduceMotion: false,
    viewW: 1280,
    viewH: 800,
    skin: "coral",
    resident: { cx: 1200, feetY: 760, w: 104 },
    voice: false,
    isReplay: false,
    audioBase: "lib/moxel/",
    onEnd,
    ...more,
  }));
}

test("the scene's Moxel ends where the resident stands, and fades while the resident appears", async () => {
  const welcome = start({ startAt: 21_000 });
  while (onEnd.mock.calls.length === 0) await elapse(16);
  expect(await welcome.ended).toBe("done");
  // The layer can still be measured here because it outlives `onEnd` and goes only after the
  // handback.
  const drawn = layer()?.querySelector("svg:has(#mox-crown-tw-moxel)")?.getBoundingClientRect();
  expect(drawn?.width).toBeCloseTo(104, 0);
  // 52 is half of the resident's 104 px, so this compares centres. A precision of 0 allows less
  // than half a pixel of difference.
  expect((drawn?.left ?? 0) + 52).toBeCloseTo(1200, 0);
  expect((drawn?.top ?? 0) + (drawn?.height ?? 0) * (138 / 164)).toBeCloseTo(760, 0);
  await elapse(HANDBACK_MS + 50);
  expect(layer()).toBeNull();
  expect(onEnd.mock.calls).toEqual([["done"]]);
});

test("an interruption removes everything at once, and is reported once", async () => {
  const welcome = start({ voice: true });
  await elapse(3000);
  expect(layer()?.querySelectorAll(".moxel-team-welcome-actor")).toHaveLength(5);
  welcome.stop("interrupted");
  // The second reason must be dropped: both the promise and `onEnd` keep "interrupted".
  welcome.stop("scene");
  expect(layer()).toBeNull();
  expect(Recording.last.isPaused).toBe(true);
  expect([await welcome.ended, onEnd.mock.calls]).toEqual(["interrupted", [["interrupted"]]]);
});

test("the picture follows the voice once they drift apart", async () => {
  const clock = createVoiceClock("mix.mp3", 0);
  await elapse(400);
  // The scene holds at 0 while it waits for the voice, although 400 ms have gone by.
  expect(clock.read()).toBe(0);
  Recording.last.starts(0);
  await elapse(1000);
  Recording.last.currentTime = 0.95;
  // The voice is at 950 ms, and a gap of 50 is tolerated. At 800 the gap is 200, and the clock
  // jumps back to the voice.
  expect(clock.read()).toBe(1000);
  Recording.last.currentTime = 0.8;
  expect(clock.read()).toBe(800);
  await elapse(500); // the voice stalls, the scene goes on
  expect(clock.read()).toBe(1300);
  clock.stop();
});

test.each([
  { name: "joins the scene where it is", canSeek: true, isHeard: true },
  { name: "stays silent if it can only start from the beginning", canSeek: false, isHeard: false },
])("a late voice $name", async ({ canSeek, isHeard }) => {
  const clock = createVoiceClock("mix.mp3", 0);
  // Once the wait is over the scene starts without the voice, so 3000 ms later it stands at 3000.
  await elapse(VOICE_WAIT_MS + 3000);
  const media = Recording.last;
  // An own accessor replaces the field and swallows writes, so a seek to 3 seconds still reads 0.
  if (!canSeek) Object.defineProperty(media, "currentTime", { get: () => 0, set() {} });
  media.dispatchEvent(new Event("playing"));
  expect([clock.isSounding(), media.isPaused]).toEqual([isHeard, !isHeard]);
  expect(clock.read()).toBe(3000);
  if (isHeard) expect(media.currentTime).toBe(3);
  clock.stop();
});

test("a voice that is refused leaves the scene silent", async () => {
  vi.stubGlobal(
    "Audio",
    class extends Recording {
      /**
       * `play` is an instance field in the parent, so it has to be overridden by a field; a method
       * on the prototype would be hidden by it.
       */
      override play = () => Promise.reject(new Error("not allowed"));
    },
  );
  const clock = createVoiceClock("mix.mp3", 2000);
  await elapse(100);
  // The refusal ends the wait early: 2000 plus the 100 ms elapsed gives 2100.
  expect([clock.read(), clock.isSounding()]).toEqual([2100, false]);
});
