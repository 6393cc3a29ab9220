/*
 * Drives the mind as a host would, on a clock that the tests move by hand. Minutes pass at once,
 * because live jumps from one needed step to the next, and the steps it counts show whether Moxel
 * rests without drawing. Before each test the clock, the log and the mind are made anew; a test
 * that needs other options replaces the mind before it starts the day. What the mind reports
 * through its callbacks is collected in the log, while poses, clips and state are read from the
 * mind itself.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { Moxel3DClips } from "../clips/index.ts";
import { personalityFor } from "../personalities.ts";
import type { Clip } from "../rig/index.ts";
import { type Mind, type MindOptions, Moxel3DMind } from "./index.ts";

const CLIPS: readonly Clip[] = Object.values(Moxel3DClips).flat();
const FRAME_MS = 1000 / 60;

/**
 * The mind reads this variable through a closure, so a test that moves it moves the time of a mind
 * that already exists.
 */
let now: number;
let mind: Mind;
let log: string[];

function create(options: Partial<MindOptions> = {}): Mind {
  return Moxel3DMind.create({
    clips: CLIPS,
    personality: personalityFor("turquoise"),
    now: () => now,
    onUpcoming: ({ id }) => log.push(`upcoming ${id}`),
    onLanded: (x) => log.push(`landed ${x.toFixed(1)}`),
    onIdle: (isIdle) => log.push(isIdle ? "idle" : "busy"),
    ...options,
  });
}

/** Steps as a host does: at every frame while frames are needed, else at the time of waking. */
function live(ms: number): { frames: number; played: string[] } {
  const until = now + ms;
  const played: string[] = [];
  let frames = 0;
  while (now < until) {
    const isMoving = mind.step(now);
    frames++;
    // Only changes are noted, so a clip that comes back after another is listed twice. Each call
    // begins a new list with the clip that plays at its first step.
    if (played.at(-1) !== mind.playing()) played.push(mind.playing());
    // At least one frame passes even if the time of waking is already over, or the loop would
    // never end. A waking time of Infinity is cut to `until`, which finishes the call after that
    // step.
    now = isMoving ? now + FRAME_MS : Math.min(until, Math.max(now + FRAME_MS, mind.wakeAt()));
  }
  return { frames, played };
}

beforeEach(() => {
  [now, log] = [1_000_000, []];
  mind = create();
});

describe("the resting day", () => {
  test("is still between a moment a minute, and costs frames only for blinks", () => {
    mind.world.start({ rest: true });
    const { played, frames } = live(45_000);
    expect(played).toEqual(["still"]);
    // Drawing all the time would take 45 * 60 = 2700 frames; a tenth of that, 270, is the limit.
    expect(frames).toBeLessThan(45 * 60 * 0.1);

    const later = live(200_000).played;
    const moments = later.filter((id) => id !== "still");
    expect(moments.length).toBeGreaterThanOrEqual(2);
    expect(moments.length).toBeLessThanOrEqual(4);
    expect(new Set(moments).size).toBe(moments.length);
    expect(log.filter((line) => line.startsWith("upcoming"))[0]).toBe(`upcoming ${moments[0]}`);
  });

  test("follows the planner past the states without a clip", () => {
    const week: Clip = {
      id: "wk-bike",
      name: "",
      category: "week",
      duration: 40,
      loop: true,
      cycle: [4, 36],
      layers: {},
      keys: {},
    };
    mind = create({ clips: [...CLIPS, week] });
    // The planner names "rain" first and "wk-bike" only when it is told that "rain" came last. The
    // mind therefore has to ask again after a state that it cannot play.
    mind.world.setNext((last) => (last === "rain" ? "wk-bike" : "rain"));
    mind.world.start({ rest: true });
    expect(log).toContain("upcoming wk-bike");
    // The limit of 75 seconds makes the test fail at the next check, rather than run forever, if
    // the activity never begins.
    for (let s = 0; s < 75 && mind.playing() === "still"; s++) live(1000);
    expect(mind.world.current()).toEqual({ id: "wk-bike" });
    // It leaves its long loop early, so that its ending is played.
    live(15_000);
    expect(mind.rig.tau).toBeGreaterThan(36);
    live(5000);
    expect(mind.world.current()).toBeNull();
  });

  test("forgets the moment that was planned before the planner came", () => {
    // Copies the first clip under two new ids, so that both states can be played whatever the real
    // clips contain.
    const days = ["waking", "typing"].flatMap((id) =>
      CLIPS.slice(0, 1).map((clip): Clip => ({ ...clip, id, category: "day" })),
    );
    mind = create({ clips: [...CLIPS, ...days] });
    mind.world.start({ rest: true });
    mind.world.setNext(() => "typing");
    expect(log.filter((line) => line.startsWith("upcoming"))).toEqual([
      "upcoming waking",
      "upcoming typing",
    ]);
    for (let s = 0; s < 75 && !mind.world.current(); s++) live(1000);
    expect(mind.world.current()).toEqual({ id: "typing" });
  });

  test("waits while the user has Moxel, and asks for no frames to do so", () => {
    mind.world.start({ rest: true });
    mind.life.mode("attend");
    live(5000);
    expect(mind.wakeAt()).toBe(Infinity);
    // The list holds one clip for the whole 200 seconds, so no moment came between. As nothing is
    // due, live jumps straight to the end.
    expect(live(200_000).played).toEqual(["notice"]);
    mind.life.release();
    expect(live(20_000).played.length).toBeGreaterThan(1);
  });

  test("comes back after a pause, and sleeps without a frame", () => {
    mind.world.start({ rest: true });
    mind.world.pause();
    live(3000);
    expect(mind.wakeAt()).toBe(Infinity);
    mind.world.resume();
    // The bound leaves room for 8000 ms, the upper end of blinkMs in REST.
    expect(mind.wakeAt()).toBeLessThan(now + 8001);
    mind.world.sleep(true);
    live(1000);
    expect([mind.step(now), mind.wakeAt()]).toEqual([false, Infinity]);
  });

  test("holds still under reduced motion", () => {
    mind = create({ reduce: true });
    mind.world.start({ rest: true });
    expect(live(60_000).frames).toBeLessThan(10);
    expect(mind.wakeAt()).toBe(Infinity);
  });
});

describe("gestures", () => {
  test.each([
    { id: "wave", options: {}, clip: "wave-hello" },
    { id: "point", options: { dir: -1 }, clip: "point-left" },
    { id: "point-l", options: {}, clip: "point-left" },
  ])("$id plays $clip to its end", ({ id, options, clip }) => {
    const token = mind.life.gesture(id, options);
    expect(live(200).played).toEqual([clip]);
    expect(mind.life.state().gestures).toEqual([id]);
    const { played } = live(6000);
    expect(played).toEqual([clip, "still"]);
    // The gesture is already over, so its token no longer matches anything. The duration of 1
    // checked next is that of the clip "still".
    expect(mind.life.cancel(token)).toBe(false);
    expect(mind.rig.clip?.duration).toBe(1);
  });

  test("a small one is laid over whatever plays, and an unknown one is refused", () => {
    live(500);
    // Without noFeel, a feeling tied to the gesture could move the head too. The keys of "nod"
    // reach 13 degrees at 0.3 s, which is why the pose is read after 300 ms.
    mind.life.gesture("nod", { noFeel: true });
    live(300);
    expect(mind.playing()).toBe("still");
    expect(mind.rig.pose["head.pitch"]).toBeGreaterThan(8);
    expect(mind.life.gesture("somersault")).toBeNull();
  });

  test("one that waits for its time keeps the frames coming", () => {
    live(1000);
    mind.life.gesture("hop", { delay: 800 });
    // A waiting gesture counts as movement, so 700 ms give about 42 frames. The 300 ms that follow
    // pass the delay of 800.
    expect(live(700).frames).toBeGreaterThan(30);
    expect(mind.playing()).toBe("still");
    live(300);
    expect(mind.playing()).toBe("jump-soft");
  });
});

test("a feeling shows on the face and leaves when its time is over", () => {
  expect(mind.life.expr("puzzled")).toBe(false);
  mind.life.expr("happy", 1, { holdMs: 1000 });
  live(900);
  // After 900 ms, ten half-lives of the face, less than a thousandth of the way to 0.5 is left.
  // The feeling ends at 1000 ms, and the next 1500 ms leave ample time to ease back.
  expect(mind.rig.pose["eyes.lidB"]).toBeCloseTo(0.5, 1);
  live(1500);
  expect(mind.rig.pose["eyes.lidB"]).toBeCloseTo(0, 3);
  expect(live(1000).frames).toBeLessThan(30);
});

test("a held look ends on time although nothing else moves", () => {
  mind.life.look(2, 0, { holdMs: 4000 });
  const end = now + 4000;
  live(2000);
  expect(mind.rig.pose["eyes.x"]).toBeGreaterThan(0.04);
  // The eyes have settled and the look itself needs no frames, so the mind has to name the exact
  // end as its time of waking, or the look would stay.
  expect(mind.wakeAt()).toBe(end);
  live(3500);
  expect(mind.rig.pose["eyes.x"]).toBeCloseTo(0, 3);
});

describe("the voice", () => {
  /** Loudness as it is sent: syllables of a quarter second. */
  const levels = (count: number, from = 0) =>
    Uint8Array.from({ length: count }, (_, i) => ((from + i) % 25 < 14 ? 80 : 30));
  // Steps at every frame, whether one is needed or not, and returns the distance between the
  // tallest and the lowest eyes seen. A face that does not move gives 0.
  const eyes = (ms: number) => {
    const seen: number[] = [];
    for (const end = now + ms; now < end; now += FRAME_MS) {
      mind.step(now);
      seen.push(mind.rig.pose["eyes.sy"]);
    }
    return Math.max(...seen) - Math.min(...seen);
  };

  test("moves the face over the whole of a streamed line, also between its batches", () => {
    // A batch of 50 levels at 10 ms covers 500 ms, so the four stamped batches join into one line
    // of 2 seconds.
    const line = { v: 1, gen: 3, lane: "pcm", hopMs: 10, at: now };
    mind.life.voice({ ...line, kind: "start" });
    for (let batch = 0; batch < 4; batch++)
      mind.life.voice({ ...line, kind: "env", at: now + batch * 500, env: levels(50, batch * 50) });
    // All four batches came ahead of the sound.
    for (let second = 0; second < 2; second++) expect(eyes(900)).toBeGreaterThan(0.03);
    expect(mind.life.voice({ ...line, gen: 4, kind: "env", env: levels(50) })).toBe(false);
    // The stamp lies more than 9 seconds after the start of the line, and a clock may move it by 2
    // at most.
    expect(mind.life.voice({ ...line, kind: "clock", at: now + 9000 })).toBe(false);
    expect(mind.life.voice({ ...line, kind: "end" })).toBe(true);
    expect(mind.life.state().voice).toBeNull();
  });

  test("is made up when no levels come, and ends by itself if its end is lost", () => {
    mind.life.voice({ v: 1, kind: "start", gen: 1, at: now });
    eyes(400);
    expect(eyes(1500)).toBeGreaterThan(0.03);
    live(200_000);
    expect(mind.life.state().voice).toBeNull();
  });
});

test("a throw ends where there is room", () => {
  mind.lift({ x: 0, y: 1.5, z: 0 });
  live(500);
  mind.moveHand({ x: 4, y: 1.5, z: 0 });
  live(100);
  mind.letGo(-1, 4.5);
  live(2500);
  // If nothing has landed this is NaN, which fails both checks.
  const landed = Number(log.find((line) => line.startsWith("landed"))?.split(" ")[1]);
  expect(landed).toBeGreaterThan(3.5);
  expect(landed).toBeLessThanOrEqual(4.5);
});

test("plays a moment to its end after Moxel was carried in the middle of it", () => {
  mind.world.start({ rest: true });
  while (!mind.world.current()) live(100);
  const { clip } = mind.rig;
  live(3000);
  mind.lift({ x: 0, y: 1.5, z: 0 });
  live(2000);
  mind.letGo();
  let end = 0;
  while (mind.world.current()) {
    live(100);
    // Keeps the last position seen in the moment's own clip; what plays while Moxel is carried is
    // passed over. It equals the duration only if the clip was taken up again and ran out.
    if (mind.rig.clip === clip) end = mind.rig.tau;
  }
  expect(end).toBe(clip?.duration);
});

test.each(["wk-hammock", "wk-bike", "typing"])(
  "leaves %s behind while carried, and begins it again after landing",
  (activity) => {
    mind.world.setNext(() => activity);
    mind.world.start({ rest: true });
    while (mind.playing() !== activity) live(100);
    live(4000);
    mind.lift({ x: 0, y: 1.45, z: 0 });
    live(600);

    // Things beside Moxel would stay where they stood, and those in the hands would swing about.
    const { clip, pose } = mind.rig;
    expect([...(clip?.items ?? []), ...(clip?.props ?? [])]).toEqual([]);
    // A precision of 0 accepts anything less than half a degree from 0.
    expect(pose["root.bank"]).toBeCloseTo(0, 0);
    expect(pose["root.yaw"]).toBeCloseTo(0, 0);

    mind.letGo();
    live(1500);
    expect(mind.playing()).toBe(activity);
  },
);

test("gets no idea while the answer is still awaited", () => {
  mind.life.own({ body: true });
  mind.life.mode("think");
  const symbols = new Set<string>();
  // Steps by hand instead of through live, because the symbols of every single frame have to be
  // looked at.
  for (const until = now + 15_000; now < until; now += FRAME_MS) {
    mind.step(now);
    for (const { sym } of mind.rig.symbols) symbols.add(sym);
  }
  expect(mind.playing()).toBe("think");
  expect([...symbols]).toEqual([]);
});

test("plans anew after a sleep, for the hour of waking", () => {
  let planned = "stars";
  mind.world.setNext(() => planned);
  mind.world.start({ rest: true });
  mind.world.sleep(true);
  planned = "coffee";
  // Eight hours pass without a step. The second entry in the log shows that waking asks the
  // planner again and does not keep "stars".
  now += 8 * 3_600_000;
  mind.world.sleep(false);
  expect(log.filter((line) => line.startsWith("upcoming"))).toEqual([
    "upcoming stars",
    "upcoming coffee",
  ]);
});

// The second is the way across a large screen.
test.each([-0.4, -25])("is lifted, falls %d away, and stands on its spot again", (x) => {
  mind.lift({ x: 0, y: 1.5, z: 0 });
  mind.moveHand({ x, y: 1.5, z: 0 });
  live(1200);
  expect(mind.rig.pose["root.y"]).toBeGreaterThan(0.3);
  expect(live(500).frames).toBeGreaterThan(20);
  mind.letGo();
  live(2500);
  expect(log).toContain(`landed ${x.toFixed(1)}`);
  // The distance of the fall is only reported, through onLanded; the figure itself is back at
  // exactly 0.
  expect(mind.rig.pose["root.x"]).toBe(0);
  expect(mind.rig.pose["root.y"]).toBeCloseTo(0, 3);
  expect(live(1000).frames).toBeLessThan(30);
});
