/*
 * Runs whole story jobs on scripted clips, from the plan to the written files, and checks prices,
 * storyboard changes, later versions and resumed work. A short script for each clip is turned into
 * the facts and summaries that a computer would send, and needsFor answers the job's needs from
 * them. storyJob plans a job and returns the helpers that say yes to its cards, which have to be
 * answered in order: the price, then the storyboard. Two tests do without this: one steps the
 * engine by hand, the other compares two sounds directly.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { basename } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { readProjects } from "#dev/editors/timeline-file.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ACCOUNT, jobsWithoutHttp } from "#dev/test-kit/video/jobs-without-http.ts";
import { packClipSummary } from "#main/editing/analysis/summary.ts";
import { sequenceFacts } from "#main/editing/lane/delivery/project-facts.ts";
import type { RunnerDeps } from "#main/jobs/runner/types.ts";
import type { ClipFact } from "#main/shared/story-wire.ts";
import {
  FACT_GROUPS,
  type LaneNeed,
  type Need,
  type Storyboard,
  type StoryboardOp,
} from "#main/shared/video-wire.ts";
import { readSpec } from "#page/lib/render-engine/spec/index.ts";
import { createVideoEngine } from "../engine.ts";
import { lagBetween } from "./speech.ts";

const folder = testFolder();

interface Scripted {
  camera?: string;
  /** Minutes after the first clip. */
  at?: number;
  seconds?: number;
  bright?: number;
  jitter?: number;
  /**
   * Stands in the key instead of the clip's own id. Two clips with the same print count as copies.
   */
  print?: string;
  speech?: boolean;
}

/**
 * The sixth clip is too dark, the seventh too shaky, and the eighth has the print of the second.
 * The other five can be used. No k2 clip runs at the same time as a k1 clip, so there are no two
 * sounds to line up.
 */
const DAY: readonly Scripted[] = [
  { speech: true },
  { at: 2 },
  { at: 3, camera: "k2" },
  { at: 400, seconds: 25 },
  { at: 405, camera: "k2" },
  { at: 410, bright: 9 },
  { at: 411, jitter: 1 },
  { at: 2, print: "c002" },
];

const idOf = (at: number) => `c${String(at + 1).padStart(3, "0")}`;

/**
 * Minutes beyond 59 carry over into the hours: 400 minutes after 8:00 is 14:40. The file name has
 * an ampersand, which the written project files must escape.
 */
function factOf({ camera = "k1", at = 0, seconds = 12, print }: Scripted, index: number): ClipFact {
  const id = idOf(index);
  const created_utc = new Date(Date.UTC(2026, 5, 20, 8, at)).toISOString();
  return {
    id,
    camera,
    file: folder(`${id} & co.mov`),
    duration_s: seconds,
    fps: [25, 1],
    width: 1920,
    height: 1080,
    tc_start_s: 3600,
    has_audio: true,
    audio_channels: 2,
    audio_rate: 48_000,
    time: {
      created_utc,
      local: created_utc.slice(0, 19),
      tz_source: "file",
      confidence: "high",
      offset: null,
      from: "file",
    },
    gps: null,
    hilights_ms: [],
    protected: false,
    capture_fps: null,
    encoding: "rec709",
    model: camera === "k1" ? "Otter One" : "Otter Two",
    key: { device: 1, inode: index, size: 1000, head: print ?? id },
  };
}

function summaryOf({ seconds = 12, bright = 120, jitter = 0, speech }: Scripted, index: number) {
  // Two values for each second, to agree with `rate: 2`; `whole` makes one for each second. A clip
  // of 12 s has 24 and 12.
  const half = (value: number) => new Float64Array(seconds * 2).fill(value);
  const whole = (value: number) => new Float64Array(seconds).fill(value);
  const none = new Uint8Array(seconds * 2);
  const quality = {
    rate: 2,
    fps: "1/25",
    jitter_from: "image" as const,
    jitter_rms: jitter,
    handling: { head_s: 0, tail_s: 0 },
    sharp_median: 500,
    bright_median: bright,
    pan: half(0),
    jitter: half(jitter),
    subject: half(0.1 + index / 100),
    clipLo: half(0),
    clipHi: half(0),
    black: none,
    covered: none,
    sharp_rate: 1,
    sharp: whole(500),
    bright: whole(bright),
  };
  // At two windows a second, filling 2 up to 8 means speech from second 1 to second 4. That is the
  // 3 s in speech_s, and it has to stay in step with it.
  const sound = {
    win_rate: 2,
    stereo: false,
    dur_s: seconds,
    speech: half(0).fill(speech ? 1 : 0, 2, 8),
    wind: half(0),
    music: half(0),
    level: new Float64Array(seconds * 10).fill(-30),
    bursts: [],
    clipped: 0,
    hum: null,
    music_present: false,
    speech_s: speech ? 3 : 0,
  };
  return packClipSummary({ clip: idOf(index), quality, sound });
}

interface Asked {
  state: string;
  needs: Need[];
}
const CONTEXT = { jobId: "job", outDir: null, signal: new AbortController().signal };
const JPEG = Buffer.from([0xff, 0xd8, 0xff, 0xd9]).toString("base64");

function needsFor(clips: readonly Scripted[]): RunnerDeps["laneNeeds"] {
  // The index is attached before the page is cut out, so a clip on a later page keeps its own id
  // and time.
  const page = ({ first, count }: Record<string, unknown>) =>
    clips.map((clip, at) => ({ clip, at })).slice(Number(first), Number(first) + Number(count));
  // A need that throws is one this computer can't meet. The job is expected to go on without the
  // answer.
  const unmet = async () => {
    throw new Error("not on this computer");
  };
  return {
    "clip-facts": async (need) => ({ clips: page(need).map(({ clip, at }) => factOf(clip, at)) }),
    "clip-analysis": async (need) => ({
      clips: page(need).map(({ clip, at }) => summaryOf(clip, at)),
    }),
    "clip-features": unmet,
    sheets: async ({ event, sheet, tiles }) => ({ event, sheet, tiles, b64: JPEG, missing: [] }),
    motion: async () => ({
      centre: 100,
      frames: [
        { frame: 99, subject: 0.01 },
        { frame: 102, subject: 0.3 },
      ],
    }),
    "song-features": unmet,
    "clip-audio": async () => ({ pcm: new Uint8Array(96_000), channels: 1 }),
    tracks: async () => ({ pcm: new Uint8Array(96_000), channels: 1 }),
    colour: unmet,
    "organise-card": async ({ phase }) =>
      phase === "offer" ? { shown: true } : { imported: false },
  };
}

/**
 * The angle brackets would break the XML of a project file if they were written as they are.
 */
const segments = [{ start_s: 0, end_s: 3, text: "Mind the <step>." }];
const HEARD = {
  language: "en",
  chunks: [{ offset_s: 0, duration_s: 3, language: "en", text: "", segments }],
};

async function storyJob(params: object = {}, needs: RunnerDeps["laneNeeds"] = {}) {
  // Needs given by a test replace the scripted ones of the same name; the rest still answer from
  // DAY.
  const jobs = jobsWithoutHttp({ heard: HEARD, laneNeeds: { ...needsFor(DAY), ...needs } });
  const { jobId } = await jobs.planned({
    kind: "story",
    story: "Sea & sun",
    clips: DAY.length,
    outDir: folder("out"),
    editor: "finalcut",
    target_s: 30,
    ...params,
  });
  const view = () => jobs.view(jobId);
  /** Says yes to the card that is shown, if there is one, and returns how the job goes on. */
  const yes = (credits = 0, plan_hash?: string) => jobs.agreed(jobId, credits, plan_hash);
  // The first yes brings the job to its price. The second has to name the credits and the hash of
  // that price, and leads to the storyboard. The credits are returned because the next yes needs
  // them.
  const toStoryboard = async () => {
    await yes();
    const { price } = await view();
    expect(await yes(price?.credits, price?.hash)).toMatchObject({ gate: "storyboard" });
    return price?.credits ?? 0;
  };
  const change = async (...ops: StoryboardOp[]): Promise<Storyboard> => {
    // A refused change fails the test here, so callers can rely on the storyboard they get.
    expect(await jobs.runner.storyOps({ jobId, ops, via: "click" })).toMatchObject({ ok: true });
    return (await view()).storyboard ?? expect.fail("no storyboard");
  };
  return { ...jobs, jobId, view, yes, toStoryboard, change };
}

const shotsOf = ({ rows }: Storyboard) => rows.flatMap(({ tiles }) => tiles);

test("a lost answer costs nothing, and what can't be done fails only its own stage", async () => {
  const job = await storyJob();
  const credits = await job.toStoryboard();
  const { organise, storyboard } = await job.view();
  expect(organise?.skipped).toEqual({ dark: 1, shaky: 1, duplicate: 1 });
  expect(storyboard?.footage?.ratio).toBe(4); // shown as "1:4"
  expect(await job.yes(credits, storyboard?.hash)).toMatchObject({ type: "job-done" });
  const { stages, spent, files } = await job.view();
  // Each credit is one charge. An answer that was lost and asked for again must not add another.
  expect(job.charges).toHaveLength(credits);
  expect(spent).toBe(credits);
  const failed = stages.filter(({ status }) => status === "failed").map(({ id }) => id);
  // Colour can't be measured here, yet the job is done. The camera sounds are unavailable too, but
  // with no overlapping clips nobody asks for them.
  expect(failed).toEqual(["colour"]);
  expect(files).toHaveLength(3);
});

test.each([
  { words: "make a film from my clips with music", isTold: true },
  { words: "make a film from my clips with no music", no_music: true, isTold: false },
  { words: "make a film from my clips", isTold: false },
])(
  "says why there is no music only when it was asked for: $words",
  async ({ isTold, ...params }) => {
    // `isTold` is only the expected result. Everything else in the row goes into the job's params.
    const job = await storyJob(params);
    await job.toStoryboard();
    const { storyboard } = await job.view();
    const asks = storyboard?.blocked?.map(({ ask }) => ask);
    expect(asks).toEqual(isTold ? ["Music"] : []);
  },
);

describe("a change to the storyboard", () => {
  test("gives a new one each time, and stays until it is taken back", async () => {
    const job = await storyJob();
    await job.toStoryboard();
    const first = (await job.view()).storyboard ?? expect.fail("no storyboard");
    const [a = "", b = ""] = shotsOf(first).map(({ shot }) => shot);
    const [other = ""] = shotsOf(first).flatMap(({ alternates = [] }) => alternates);
    // The slot is read from the first storyboard but used after a shot was dropped, so its name
    // has to outlast that change.
    const { slot = "" } =
      shotsOf(first).find(({ alternates }) => alternates?.includes(other)) ?? {};
    const hashes = new Set([first.hash]);
    const changed = async (op: StoryboardOp) => {
      const board = await job.change(op);
      // Compared with all earlier storyboards, not just the last. Taking a change back must not
      // bring back an old hash, as a yes given to it would count again.
      expect(hashes).not.toContain(board.hash);
      hashes.add(board.hash);
      return board;
    };
    const shown = (board: Storyboard) => shotsOf(board).map(({ shot }) => shot);

    expect(shown(await changed({ op: "drop_shot", shot: a }))).not.toContain(a);
    const swapped = await changed({ op: "swap_shot", slot, shot: other });
    expect(shown(swapped)).toContain(other);
    // The shot dropped before is still out after another change. It returns only with
    // restore_skipped.
    expect(shown(swapped)).not.toContain(a);
    expect(shown(await changed({ op: "restore_skipped", shot: a }))).toContain(a);
    expect(shown(await changed({ op: "set_hook", shot: b }))[0]).toBe(b);
    const kept = await changed({ op: "must_have", shot: b });
    expect(shotsOf(kept).find(({ must_have }) => must_have)?.shot).toBe(b);
    const short = await changed({ op: "set_length", seconds: 15 });
    expect(short.clock.length_s).toBeLessThan(20);
    expect(short.clock.length_s).toBeGreaterThan(10);
    expect((await changed({ op: "set_aspect", aspect: "both" })).settings.aspect).toBe("both");
  });

  test.each<[StoryboardOp, unknown]>([
    [{ op: "drop_shot", shot: "c099.1" }, "that shot is not in these clips"],
    [{ op: "set_music", ref: "song-000000000000", attest: true }, "that song is not one of yours"],
    [
      { op: "set_music", ref: "loops" },
      expect.stringContaining("ask for a film “with my own song”"),
    ],
    [{ op: "explode" } as unknown as StoryboardOp, "a film has nothing of that kind"],
  ])("%j is refused", async (op, error) => {
    const job = await storyJob();
    await job.toStoryboard();
    const { storyboard } = await job.view();
    const { runner, jobId } = job;
    expect(await runner.storyOps({ jobId, ops: [op], via: "click" })).toMatchObject({ error });
    // The same hash shows that a refused change left nothing behind.
    expect((await job.view()).storyboard?.hash).toBe(storyboard?.hash);
  });

  test.each([
    ["Add some music", expect.stringContaining("no music bed")],
    ["Tell another story", "these clips gave one storyline"],
  ])("%s: refused when there is none", async (request, error) => {
    const job = await storyJob();
    await job.toStoryboard();
    const { storyboard } = await job.view();
    const { shot = "" } = storyboard?.rows[0]?.tiles[0] ?? {};
    await job.change({ op: "set_hook", shot }); // every storyline begins with it
    const { runner, jobId } = job;
    expect(await runner.storyOps({ jobId, request, via: "voice" })).toMatchObject({ error });
  });

  test("in words is paid for with the film", async () => {
    const job = await storyJob();
    const credits = await job.toStoryboard();
    const { runner, jobId } = job;
    const before = (await job.view()).storyboard ?? expect.fail("no storyboard");
    const words = { jobId, request: "Leave out the first shot", via: "voice" } as const;
    // The request itself costs one message. It is added to the credits already agreed, and is
    // charged only after the new yes.
    expect(await runner.storyOps(words)).toMatchObject({ gate: { credits: credits + 1 } });
    const { storyboard } = await job.view();
    expect(storyboard?.change).toEqual({ credits: 1 });
    expect(storyboard?.skipped).toContainEqual(
      expect.objectContaining({ shot: shotsOf(before)[0]?.shot }),
    );
    expect(await job.yes(credits + 1, storyboard?.hash)).toMatchObject({ type: "job-done" });
    expect(job.charges).toHaveLength(credits + 1);
  });
});

test("a finished film is changed as its next version, in both shapes", async () => {
  const job = await storyJob({ aspect: "both" });
  const credits = await job.toStoryboard();
  await job.yes(credits, (await job.view()).storyboard?.hash);
  const { runner, jobId } = job;
  const revise = { request: "make it shorter", via: "click" } as const;
  const priced = await runner.revise({ jobId, revise });
  if (!priced.ok) throw new Error(priced.error);
  // The yes takes the whole budget of the estimate, and the job then runs through to the new film
  // without another card.
  expect(await job.yes(priced.estimate.budget)).toMatchObject({ type: "job-done" });
  const { story } = await job.view();
  expect(story).toMatchObject({
    revision: 2,
    file: folder("out", "Sea & sun (Ottervale r2).fcpxml"),
  });
  // The first version's file is still there under its old name, so the two can be compared.
  const [first, second] = ["Sea & sun (Ottervale).fcpxml", basename(story?.file ?? "")].map(
    (name) => readProjects(readFileSync(folder("out", name), "utf8")),
  );
  const secondsOf = ({ length }: { length: { num: number; den: number } }) =>
    length.num / length.den;
  expect(second?.map(({ name }) => name)).toEqual(Object.values(story?.projects ?? {}));
  const lengths = [first, second].map((projects = []) => projects.map(secondsOf));
  expect(lengths[1]?.[0]).toBeLessThan(lengths[0]?.[0] ?? 0);

  const { spec } = await job.timeline(jobId);
  // The last picture has to end exactly where the film does, with no gap after it.
  expect(readSpec(JSON.stringify(spec)).video.at(-1)?.seq.end).toBe(spec.duration);
});

test("Premiere gets the sorted clips in bins, with the film's sequence", async () => {
  const job = await storyJob({ editor: "premiere" });
  const credits = await job.toStoryboard();
  await job.yes(credits, (await job.view()).storyboard?.hash);
  const text = readFileSync((await job.view()).story?.file ?? "", "utf8");
  // Needs xmllint on the computer. It exits with an error on text that is not well-formed, and
  // execFileSync then throws.
  execFileSync("xmllint", ["--noout", "-"], { input: text });
  expect(text.match(/<bin>/g)).toHaveLength(3);
  expect(sequenceFacts(text)).toMatchObject({ timebase: 25, ntsc: false });
});

test("a job that could not read its clips goes on once they are there", async () => {
  const scripted = needsFor(DAY)["clip-facts"];
  let isThere = false;
  const job = await storyJob(
    {},
    {
      async "clip-facts"(need, context) {
        // Fails until the flag is set, then answers like the scripted need. This way the same job
        // meets both cases.
        if (!isThere) throw new Error("this job has no pile of clips");
        return scripted?.(need, context);
      },
    },
  );
  expect(await job.yes()).toMatchObject({ reason: "this job has no pile of clips" });
  isThere = true;
  const { runner, events, jobId } = job;
  expect(await runner.resume({ jobId, via: "click" })).toMatchObject({ ok: true });
  // resume returns before the job has reached its next card, so the check is repeated until the
  // event arrives.
  await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ gate: "price" }));
});

test("a file that was half written when the app quit is sent again from its start", async () => {
  // So many clips make the event file longer than one piece. All are from one camera, so no sounds
  // are asked for.
  const clips = Array.from({ length: 1500 }, (_, at): Scripted => ({ at: at % 977, seconds: 2 }));
  const needs = needsFor(clips);
  const engine = createVideoEngine({ newId: () => "job", charge: () => {} });
  const params = { kind: "organise", story: "Big", clips: clips.length, outDir: "/out" };
  const planned = engine.plan(ACCOUNT, { params });
  if (!("state" in planned)) throw new Error("no plan");
  const step = (more: object) =>
    engine.step(ACCOUNT, { caps: ["story"], ...more }) as unknown as Asked;
  let answer = step({ state: planned.state });
  // The state goes back and forth with every step, so each answer must be used for the next one.
  // The loop meets needs until the first write is asked for.
  for (;;) {
    const { state } = answer;
    const [need] = answer.needs;
    if (!need || need.kind === "write") break;
    const { kind, id } = need as LaneNeed;
    const fact = await needs[kind]?.({ ...need }, CONTEXT);
    answer = step({ state, facts: { [FACT_GROUPS[kind]]: { [id]: fact } } });
  }
  const placeOf = ({ needs: [need] }: Asked) =>
    need?.kind === "write" ? need.pieces[0]?.at : null;
  expect(placeOf(answer)).toBe(0);
  // Reports the first piece as written up to 49,152. The next piece begins there, but the same
  // state with `restart` begins at 0 again.
  const written = { id: "event", of: 1, files: [], next: { i: 0, at: 49_152 } };
  const { state } = (answer = step({ state: answer.state, facts: { written } }));
  expect(placeOf(answer)).toBe(49_152);
  expect(placeOf(step({ state, restart: true }))).toBe(0);
});

test("two cameras are lined up by what both heard", () => {
  // A fixed seed gives the same sound in each run: 60 s at 100 values a second, with a peak at
  // about one value in 97.
  let seed = 3;
  const sound = Uint8Array.from({ length: 6000 }, () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % 97 === 0 ? 255 : 40;
  });
  const from = (second: number) => Buffer.from(sound.subarray(second * 100)).toString("base64");
  // The second sound starts 12 s into the first. The clocks say 14.5 s, so the result must come
  // from the sound and not from them.
  expect(lagBetween(from(0), from(12), 14.5)).toBeCloseTo(12, 1);
  // A level sound has no rises to compare. All its values equal their mean, so nothing matches.
  expect(lagBetween(from(0), Buffer.alloc(6000, 9).toString("base64"), 0)).toBeNull();
});
