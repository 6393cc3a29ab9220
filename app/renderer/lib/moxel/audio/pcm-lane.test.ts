import { expect, test } from "vitest";
import { MoxelPcmLane, pcm16ToFloat32, type PcmLaneOptions } from "./pcm-lane.ts";

const RATE = 8_000;
const chunk = (ms: number) => new Uint8Array((2 * RATE * ms) / 1000);

/** A lane on an audio clock that moves only when told to. */
function open(options: Partial<PcmLaneOptions> = {}, state = "running") {
  const events: string[] = [];
  const startsMs: number[] = [];
  const sounding = new Map<EventTarget, number>();
  const ctx = {
    state,
    currentTime: 10,
    sampleRate: RATE,
    resume: async () => state === "broken" && Promise.reject(new Error("no device")),
    createBuffer: (_: number, length: number) => ({ length, copyToChannel() {} }),
    createBufferSource() {
      const source = Object.assign(new EventTarget(), {
        buffer: { length: 0 },
        playbackRate: { value: 1 },
        connect() {},
        disconnect() {},
        stop: () => void sounding.set(source, 0),
        start(at: number): void {
          sounding.set(source, at + source.buffer.length / RATE / source.playbackRate.value);
        },
      });
      return source;
    },
  };
  const lane = MoxelPcmLane.create({
    ctxFactory: () => ctx as unknown as AudioContext,
    sampleRate: RATE,
    playbackRate: 1,
    cold: false,
    onScheduled: (_, at) => startsMs.push(Math.round((at - 10) * 1000)),
    onEnd: () => events.push("end"),
    onPlaying: () => events.push("playing"),
    onFinished: () => events.push("finished"),
    ...options,
  });
  function advance(ms: number): void {
    ctx.currentTime += ms / 1000;
    for (const [source, endsAt] of sounding)
      if (endsAt <= ctx.currentTime && sounding.delete(source))
        source.dispatchEvent(new Event("ended"));
  }
  return { lane, events, startsMs, sounding, advance };
}

test("converts samples at any byte offset, and drops an odd last byte", () => {
  const bytes = Uint8Array.of(9, 0x00, 0x80, 0xff, 0x7f, 1).subarray(1);
  expect([...pcm16ToFloat32(bytes)]).toEqual([-1, 32_767 / 32_768]);
});

test("waits for the jitter buffer, then plays chunks back to back at the line's rate", () => {
  const { lane, events, startsMs } = open({ playbackRate: 2 });
  lane.push(chunk(100));
  expect([events, startsMs]).toEqual([[], []]);
  lane.push(chunk(60));
  lane.push(chunk(20));
  expect([events, startsMs]).toEqual([["playing"], [30, 80, 110]]);
});

test("after a stall it buffers again, and finishes only when all has played", () => {
  const { lane, events, startsMs, advance } = open();
  lane.push(chunk(200));
  advance(1_000);
  lane.push(chunk(100));
  expect(startsMs).toEqual([30]);
  lane.push(chunk(100));
  lane.end();
  advance(200);
  expect([events, startsMs]).toEqual([
    ["playing", "end"],
    [30, 1_030, 1_130],
  ]);
  advance(100);
  expect(events.at(-1)).toBe("finished");
});

test("a short reply plays at its end, after the lead-in on a cold route", () => {
  const { lane, events, startsMs, advance } = open({ cold: true });
  lane.push(chunk(100));
  lane.end();
  expect([events, startsMs]).toEqual([["end"], [330]]);
  advance(340);
  expect(events).toEqual(["end", "playing"]);
});

test("halt stops every source and reports nothing more", () => {
  const { lane, events, sounding, advance } = open({ cold: true });
  lane.push(chunk(5_000));
  lane.halt();
  lane.push(chunk(200));
  lane.end();
  advance(0);
  expect([events, sounding.size]).toEqual([[], 0]);
});

test("a very long reply is scheduled as the play head advances", () => {
  const { lane, startsMs, advance } = open();
  for (let i = 0; i < 3; i++) lane.push(chunk(70_000));
  lane.end();
  expect(startsMs).toHaveLength(2);
  advance(71_000);
  expect(startsMs).toEqual([30, 70_030, 140_030]);
});

test.each([
  { state: "suspended", expected: ["playing"] },
  { state: "broken", expected: ["finished"] },
])("a $state output is resumed first", async ({ state, expected }) => {
  const { lane, events } = open({}, state);
  lane.push(chunk(200));
  expect(events).toEqual([]);
  await expect.poll(() => events).toEqual(expected);
});
