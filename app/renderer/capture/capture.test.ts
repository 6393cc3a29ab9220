/*
 * Runs `createCapture` on fake sound sources and a fake clock, so that openings, unplugging and
 * pauses happen exactly when a test says. `openSource` adds each source that opens to `sources`. A
 * test then calls `hear` or `unplug` on it and reads what came out in `sent` and `lines`. The
 * switches `waiting`, `fails`, `failover` and `devices` are read at the moment of use, so a test
 * can change them in the middle of a capture. `beforeEach` resets them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AudioDevice } from "#page/lib/capture/mic-fallback.ts";
import type { Loopback, openMicrophone } from "./graph.ts";
import { createCapture } from "./index.ts";
import { BACKUP_MIC, CALL_BACK, DEVICE_STOPPED } from "./lines.ts";

/**
 * Derived from the function's parameter, because graph.ts does not export the type.
 */
type Events = Parameters<typeof openMicrophone>[0];
/** A source that the test can make sound, and unplug. */
interface Source extends Loopback {
  kind: "mic" | "call";
  /**
   * Only `close` clears this. An unplugged source still counts as open, so some tests also filter
   * by `hasEnded`.
   */
  isOpen: boolean;
  hear: (byte: number) => void;
  unplug: () => void;
}

let sources: Source[];
/** The next sources wait here until the test opens them. */
let waiting: (() => void)[] | null;
let devices: AudioDevice[];
let failover: boolean;
let fails: boolean;
let lines: string[];
let sent: string[];
const pushes = new Map<string, (payload: never) => void>();
/**
 * Does nothing until a capture subscribes, and again once it has unsubscribed.
 */
const changeDevices = vi.fn<() => void>();

const input = (deviceId: string) => ({ kind: "audioinput", deviceId });
const settle = () => vi.advanceTimersByTimeAsync(0);
const open = (kind: Source["kind"]) => sources.filter((it) => it.kind === kind && it.isOpen);

async function openSource(kind: Source["kind"], events: Events, deviceId = "default") {
  if (fails) throw new Error("the device is busy");
  // An empty list also makes a source wait; only null lets it open at once.
  if (waiting) await new Promise<void>((done) => waiting?.push(done));
  let ended = false;
  const source: Source = {
    kind,
    deviceId,
    isOpen: true,
    ownAudioLeftOut: true,
    // Never 0, so a level of 0 after a stop cannot come from the source.
    level: () => 0.25,
    hasEnded: () => ended,
    close: () => void (source.isOpen = false),
    hear: (byte) => events.onFrame(new Int16Array([byte]).buffer),
    unplug() {
      // Set before `onEnded` is called, so a handler that asks `hasEnded` gets true.
      ended = true;
      events.onEnded();
    },
  };
  sources.push(source);
  return source;
}

function create(farSide: "loopback" | "native" = "loopback") {
  const note = (channel: string) => (frame: unknown) =>
    void sent.push(`${channel} ${new Int16Array(frame as ArrayBuffer)[0]}`);
  return createCapture({
    ov: {
      on: (channel, listener) => void pushes.set(channel, listener),
      audioFarSide: async () => farSide,
      // far-side.ts refuses to open the call's sound unless this is exactly true.
      audioFarSideArm: async () => true,
      micFrame: note("you"),
      systemFrame: note("them"),
    },
    settings: () => ({ reliability: { micFailover: failover } }),
    reportStatus: (line) => lines.push(line),
    sources: {
      openMicrophone: (events, deviceId) => openSource("mic", events, deviceId),
      openLoopback: (events) => openSource("call", events),
      listDevices: async () => devices,
      onDevicesChanged(listener) {
        changeDevices.mockImplementation(listener);
        return () => changeDevices.mockReset();
      },
    },
  });
}

beforeEach(() => {
  vi.useFakeTimers();
  [sources, lines, sent, waiting, failover, fails] = [[], [], [], null, true, false];
  devices = [input("default"), input("desk"), input("laptop")];
});
afterEach(() => void vi.useRealTimers());

test("both sides are sent, and a second start or a stop in between does nothing", async () => {
  waiting = [];
  const capture = create();
  const started = capture.start();
  // Both calls return while the first start still waits for its sources. The stop does not cancel
  // it: it becomes active below.
  expect([await capture.start(), await capture.stop()]).toEqual([
    { active: false },
    { active: false },
  ]);
  for (let at = 0; at < 2; at++) {
    await settle();
    waiting[at]?.();
  }
  expect(await started).toMatchObject({ active: true, micError: null, sysError: null });
  for (const source of sources) source.hear(7);
  expect(sent).toEqual(["you 7", "them 7"]);
  await capture.stop();
  expect([open("mic"), open("call"), capture.getLevel("you")]).toEqual([[], [], 0]);
});

test.each([
  { name: "no microphone at all", present: [], active: true },
  { name: "one that is blocked", present: ["default"], active: false },
])("where the main process hears the call, $name lets notes begin: $active", async (given) => {
  // No call source is opened by the page here, so the result depends on the microphone alone.
  // Every opening fails, and only the device list tells a missing microphone from a blocked one.
  const capture = create("native");
  fails = true;
  devices = given.present.map(input);
  expect(await capture.start()).toMatchObject({
    active: given.active,
    micError: expect.any(String),
  });
});

test.each([
  { name: "moves to another one", failover: true, line: BACKUP_MIC, now: ["laptop"] },
  { name: "stays off without failover", failover: false, line: DEVICE_STOPPED, now: [] },
])("a microphone that is unplugged $name", async (expected) => {
  const capture = create("native");
  await capture.start();
  devices = [input("desk"), input("laptop")];
  await settle();
  changeDevices(); // "default" is no longer listed, so the first real one takes over
  await settle();
  expect(open("mic").map(({ deviceId }) => deviceId)).toEqual(["desk"]);
  // Changed only now, so the move to "desk" above happens with failover on in both cases.
  failover = expected.failover;
  // Taking the first listed device would pick the dead "desk" again, so "laptop" is expected.
  open("mic")[0]?.unplug(); // it stays listed for a moment
  await settle();
  expect(lines.at(-1)).toBe(expected.line);
  const running = open("mic").filter((it) => !it.hasEnded());
  expect(running.map(({ deviceId }) => deviceId)).toEqual(expected.now);
});

test("a new output is captured once more, and only the newest capture is sent", async () => {
  const capture = create();
  await capture.start();
  const [before] = open("call");
  waiting = [];
  // The first change starts a reopening, which waits. The others only note that one more is
  // needed, so three changes leave one entry in `waiting`. Once that one opens, the second entry
  // follows.
  for (let times = 0; times < 3; times++) changeDevices();
  await settle();
  expect(waiting).toHaveLength(1);
  waiting[0]?.();
  await settle();
  // The replaced source has an older number than the live one, so its frame is dropped and 1 never
  // reaches `sent`.
  before?.hear(1);
  sources.at(-1)?.hear(2);
  expect([sent, waiting.length]).toEqual([["them 2"], 2]);
  await capture.stop();
  waiting[1]?.(); // lands after the stop
  await settle();
  expect(open("call")).toEqual([]);
});

test("a call's sound that ends by itself is reopened after growing pauses, then given up", async () => {
  const capture = create();
  await capture.start();
  const end = open("call")[0]?.unplug;
  fails = true;
  end?.();
  // The three attempts come after 1, 2 and 3 seconds, so the last one fails at 6,000 ms. At 5,999
  // ms nothing has been reported yet.
  await vi.advanceTimersByTimeAsync(1_000 + 2_000 + 2_999);
  expect(lines).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(lines).toEqual([DEVICE_STOPPED]);
  fails = false;
  changeDevices(); // a headset is plugged in
  await settle();
  expect(lines).toEqual([DEVICE_STOPPED, CALL_BACK]);
  expect(open("call").filter((it) => !it.hasEnded())).toHaveLength(1);
});

test("the main process's level of the far side counts while it is fresh", async () => {
  const capture = create("native");
  await capture.start();
  const push = pushes.get("audio:them-level") as (level: number) => void;
  push(0.6);
  expect(capture.getLevel("them")).toBe(0.6);
  // Longer than a pushed level stays fresh. The next push is followed by a stop at once, so there
  // the 0 comes from the stop and not from age.
  vi.advanceTimersByTime(600);
  expect(capture.getLevel("them")).toBe(0);
  push(0.6);
  await capture.stop();
  expect(capture.getLevel("them")).toBe(0);
});
