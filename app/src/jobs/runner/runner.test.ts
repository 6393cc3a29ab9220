import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { describe, expect, test, vi } from "vitest";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { VideoEngine } from "#main/services/gateway/video-engine.ts";
import { deferred } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";
import type { Need, StepRequest } from "#main/shared/video-wire.ts";
import { bufferSource } from "../listener/pcm-source.ts";
import { keepDelivered } from "./changes/delivered-form.ts";
import { createJobRunner } from "./index.ts";
import type { Backend, JobEvent, JobRecord, RunnerDeps } from "./types.ts";

const folder = testFolder();
const PLAN_HASH = "a".repeat(64);
const FILES = [
  { name: "Edit.fcpxml", role: "project", text: "<fcpxml/>".repeat(50) },
  { name: "Edit.srt", role: "captions", text: "1\n" },
];

/** Its whole memory travels in the sealed state, as with the real one. */
interface Memory {
  at: number;
  approved: number;
  spent: number;
  hasRun: boolean;
  heard: boolean;
  hasChoice?: boolean;
  /** The next file, and where its next piece begins. */
  file: { i: number; at: number };
}

/** An engine that hears the recording, spends three messages and writes two files in small pieces. */
function createEngine({ price = 2, needs = [] as Need[] } = {}) {
  const charges = new Map<string, number>();
  const seen: StepRequest[] = [];
  const packed = FILES.map(({ text }) => gzipSync(text));
  const summaryOf = (memory: Memory) => ({
    title: "Boats",
    stages: [
      { id: "listen", status: memory.heard ? "done" : "running", attempts: 1, cost: 0 },
      {
        id: "export",
        status: memory.file.i >= FILES.length ? "done" : "pending",
        attempts: 1,
        cost: 0,
      },
    ],
    done: Number(memory.heard),
    spent: memory.spent,
    budget: memory.approved,
  });
  const answer = (memory: Memory, more: object) => ({
    state: JSON.stringify({ ...memory, at: memory.at + 1 }),
    summary: summaryOf(memory),
    ...more,
  });

  const engine: VideoEngine = {
    plan: async () => {
      const memory: Memory = {
        at: 0,
        approved: 0,
        spent: 0,
        hasRun: false,
        heard: false,
        file: { i: 0, at: 0 },
      };
      return {
        state: JSON.stringify(memory),
        summary: summaryOf(memory),
        estimate: { budget: price },
      };
    },
    async step(given) {
      const body = given as StepRequest;
      seen.push(structuredClone(body));
      const memory: Memory = JSON.parse(body.state);
      if (body.approve) memory.approved = body.approve.credits;
      if (body.restart) memory.file.at = 0;
      if (body.facts?.transcript && body.facts.features) memory.heard = true;
      const [extra] = needs;
      if (body.facts?.broll_choices) memory.hasChoice = true;
      const isOpen = extra?.kind === "broll-choice" ? !memory.hasChoice : memory.at === 0;
      if (extra && isOpen) return answer(memory, { status: "need", needs });
      if (!memory.heard) {
        const sound = { key: "main", file: folder("talk.mov") };
        return answer(memory, {
          status: "need",
          needs: [
            { kind: "transcript", ...sound },
            { kind: "features", ...sound },
          ],
        });
      }
      if (memory.spent === 0) {
        if (!body.run_id) return answer(memory, { status: "need", needs: [{ kind: "run" }] });
        if (memory.approved < 3) {
          return answer(memory, {
            status: "stopped",
            reason: "budget",
            needs: [{ kind: "approve", credits: 3 }],
          });
        }
        memory.spent = 3;
        charges.set(createHash("sha256").update(body.state).digest("hex"), 3);
        return answer(memory, { status: "working", calls: 2, messages: 3 });
      }
      if (body.facts?.written) memory.file = body.facts.written.next;
      const { i, at } = memory.file;
      const [file, whole] = [FILES[i], packed[i]];
      if (!file || !whole) return answer(memory, { status: "done" });
      const piece = whole.subarray(at, at + 30);
      const { name, role } = file;
      const pieces = [{ i, name, role, at, size: whole.length, gz: piece.toString("base64") }];
      return answer(memory, {
        status: "need",
        needs: [{ kind: "write", id: "page", of: FILES.length, pieces }],
      });
    },
    audio: async (_wav, { key, index }) => ({ key, index, duration_s: 60, levels: [-20] }),
    style: async () => ({}),
  };
  return { engine, seen, spent: () => [...charges.values()].reduce((sum, it) => sum + it, 0) };
}

function createRig({
  engine = createEngine(),
  saved = new Map<string, string>(),
  deps = {} as Partial<RunnerDeps>,
} = {}) {
  const events: JobEvent[] = [];
  const transcribe = vi.fn(async () => ({ language: "en", chunks: [] }));
  const backend: Backend = {
    kind: "gateway",
    engine: engine.engine,
    runs: {
      open: async () => "run-1",
      start: async () => {},
      extend: async () => {},
      settle: async () => {},
    },
    transcribe,
  };
  const runner = createJobRunner({
    backendNow: () => backend,
    store: {
      save: async (id, record) => void saved.set(id, JSON.stringify(record)),
      load: async (id): Promise<JobRecord | null> => JSON.parse(saved.get(id) ?? "null"),
      list: async () => [...saved.keys()],
    },
    clock: systemClock,
    isWindows: false,
    renderSpec: 3,
    emit: (event) => events.push(event),
    decode: async () => bufferSource(new Uint8Array(125 * 32_000)),
    probe: null,
    probeSound: null,
    savedStyle: null,
    resolveAsks: null,
    laneNeeds: {},
    ...deps,
  });
  const ended = () =>
    vi.waitFor(() => {
      const end = events.find(({ type }) => /^job-(?:done|failed|stopped|gate)$/.test(type));
      if (!end) throw new Error("still running");
      return end;
    });
  return { runner, events, ended, saved, engine, transcribe };
}

async function planned(rig: ReturnType<typeof createRig>, more = {}): Promise<string> {
  mkdirSync(folder("out"), { recursive: true });
  const answer = await rig.runner.planVideo({
    file: folder("talk.mov"),
    outDir: folder("out"),
    ...more,
  });
  const { plan } = answer as { plan: { jobId: string } };
  return plan.jobId;
}

const results = () => readdirSync(folder("out")).toSorted();

test("a plan names the song and the cameras that were chosen for it, since only its own files may be exported", async () => {
  mkdirSync(folder("out"), { recursive: true });
  const { runner } = createRig({
    deps: {
      async resolveAsks(params) {
        params["music"] = { file: "/songs/mine.mp3", duration_s: 60 };
        params["angles"] = [{ file: "/side.mov", duration_s: 60, width: 1, height: 1 }];
        return { notDone: [] };
      },
    },
  });
  const given = { file: folder("talk.mov"), outDir: folder("out"), asks: { music: {} } };
  expect(await runner.planVideo(given)).toMatchObject({
    song: "/songs/mine.mp3",
    cameras: ["/side.mov"],
  });
});

test.each([
  {
    name: "the newest style leaves out what the words left open",
    styleId: null,
    aspect: undefined,
  },
  {
    name: "a style that the request names leaves the request as it is",
    styleId: "s1",
    aspect: "1:1",
  },
])("$name", async ({ styleId, aspect }) => {
  const engine = createEngine();
  const plan = vi.spyOn(engine.engine, "plan");
  const rig = createRig({
    engine,
    deps: {
      savedStyle: async () => ({ aspect: "9:16" }),
      async resolveAsks(params) {
        params["styleId"] ??= "newest";
        return { notDone: [] };
      },
    },
  });
  const asks = { style: "mine", styleSaid: {} };
  await planned(rig, { aspect: "1:1", asks, ...(styleId && { styleId }) });
  expect(plan.mock.calls[0]?.[0]).toMatchObject({ style: { aspect: "9:16" } });
  expect(Object(plan.mock.calls[0]?.[0]).aspect).toBe(aspect);
});

test.each([
  { said: {}, captions: { burn: true }, byStyle: ["captionLook"] },
  { said: { captions: true }, captions: { burn: true, style: "clean" } },
])("a video to match sets the captions' look, unless the words did: $said", async (wanted) => {
  const engine = createEngine();
  const plan = vi.spyOn(engine.engine, "plan");
  const rig = createRig({
    engine,
    deps: {
      async resolveAsks(params) {
        params["reference"] = { use: "style", style: { captions: { style: "neon" } } };
        return { notDone: [] };
      },
    },
  });
  const asks = { reference: "style", styleSaid: wanted.said };
  const params = { captions: { burn: true, style: "clean" }, asks };
  mkdirSync(folder("out"), { recursive: true });
  const place = { file: folder("talk.mov"), outDir: folder("out") };
  const answer = await rig.runner.planVideo({ ...place, ...params });
  expect(Object(plan.mock.calls[0]?.[0]).captions).toEqual(wanted.captions);
  expect(Object(answer).byStyle).toEqual(wanted.byStyle);
});

test("is planned at a price, asks before it spends more, and leaves its files", async () => {
  const rig = createRig();
  const jobId = await planned(rig);
  expect(await rig.runner.resume({ jobId, via: "click" })).toMatchObject({ ok: false });
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } })).toEqual({
    ok: false,
    error: "approve at least the credits shown",
  });
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 2.9 } })).toEqual({
    ok: true,
    jobId,
  });
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } })).toMatchObject({
    error: "no plan with that id",
  });

  await vi.waitFor(() =>
    expect(rig.events.at(-1)).toMatchObject({ type: "budget-question", spent: 0, needed: 3 }),
  );
  expect(
    rig.runner.budgetAnswer({ jobId, approved: true, via: "voice", credits: 2 }),
  ).toMatchObject({ ok: false });
  expect(rig.runner.budgetAnswer({ jobId, approved: true, via: "voice", credits: 3 })).toEqual({
    ok: true,
  });
  expect(await rig.ended()).toMatchObject({ type: "job-done", spent: 3 });
  expect(results()).toEqual(["Edit.fcpxml", "Edit.srt"]);
  expect(readFileSync(folder("out", "Edit.fcpxml"), "utf8")).toBe(FILES[0]?.text);
  expect(await rig.runner.status(jobId)).toMatchObject({
    job: {
      status: "done",
      title: "Boats",
      files: [folder("out", "Edit.fcpxml"), folder("out", "Edit.srt")],
    },
  });
  expect(rig.events.map(({ type }) => type)).toEqual([
    "job-start",
    "stage-done",
    "budget-question",
    "stage-done",
    "job-done",
  ]);
  const features = rig.engine.seen.find(({ facts }) => facts?.features)?.facts?.features;
  expect(features?.["main"]?.windows).toHaveLength(3);
});

test("an unanswered question about money ends the job without spending", async () => {
  const rig = createRig();
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } });
  await vi.waitFor(() => expect(rig.events.at(-1)?.type).toBe("budget-question"));
  rig.runner.budgetAnswer({ jobId, approved: false });
  expect(await rig.ended()).toMatchObject({ type: "job-stopped", reason: "budget" });
  expect([rig.engine.spent(), results()]).toEqual([0, []]);
});

test("a question about money can be answered as soon as it is told", async () => {
  const answers: unknown[] = [];
  const rig = createRig({
    deps: {
      emit(event) {
        rig.events.push(event);
        if (event.type !== "budget-question") return;
        answers.push(rig.runner.budgetAnswer({ jobId: event.jobId, approved: false }));
      },
    },
  });
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } });
  expect(await rig.ended()).toMatchObject({ type: "job-stopped", reason: "budget" });
  expect(answers).toEqual([{ ok: true }]);
});

test("a job killed at any step ends with the same files, paid for once", async () => {
  const whole = createRig({ engine: createEngine({ price: 3 }) });
  const start = async (rig: ReturnType<typeof createRig>) => {
    const jobId = await planned(rig);
    await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
    return jobId;
  };
  await start(whole);
  await whole.ended();
  const steps = whole.engine.seen.length;
  expect(steps).toBeGreaterThan(6);

  for (let killedAt = 1; killedAt <= steps; killedAt++) {
    for (const file of results()) writeFileSync(folder("out", file), "the user's own");
    const before = results();
    const engine = createEngine({ price: 3 });
    const answering = { ...engine.engine };
    // From this step on, no answer arrives any more.
    let isKilled = false;
    engine.engine.step = async (body) => {
      isKilled ||= engine.seen.length + 1 === killedAt;
      return isKilled ? new Promise(() => {}) : answering.step(body);
    };
    const first = createRig({ engine });
    const jobId = await start(first);
    await vi.waitFor(() => expect(isKilled).toBe(true));

    engine.engine.step = (body) => answering.step(body);
    const second = createRig({ engine, saved: first.saved });
    await second.runner.reconciled();
    expect(await second.runner.status(jobId)).toMatchObject({
      job: { status: "stopped", reason: "quit" },
    });
    expect(await second.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
    expect(await second.ended()).toMatchObject({ type: "job-done" });
    const added = results().filter((file) => !before.includes(file));
    expect(added, `killed at step ${killedAt}`).toHaveLength(2);
    expect(engine.spent()).toBe(3);
  }
});

test("what was made before a quit reaches the engine, and is not made again", async () => {
  const main = { key: "main", file: folder("talk.mov") };
  const gz = gzipSync("early").toString("base64");
  const size = Buffer.from(gz, "base64").length;
  const piece = { i: 0, name: "Early.txt", role: null, at: 0, size, gz };
  const engine = createEngine({
    price: 3,
    needs: [
      { kind: "transcript", ...main },
      { kind: "write", id: "early", of: 1, pieces: [piece] },
      { kind: "features", ...main },
    ],
  });
  const answering = { ...engine.engine };
  const quit = vi.fn(() => new Promise<never>(() => {}));
  engine.engine.audio = quit;
  const first = createRig({ engine });
  const jobId = await planned(first);
  await first.runner.start({ jobId, approve: { via: "click", credits: 3 } });
  await vi.waitFor(() => expect(quit).toHaveBeenCalled());

  engine.engine = { ...answering };
  const second = createRig({ engine, saved: first.saved });
  await second.runner.reconciled();
  await second.runner.resume({ jobId, via: "click" });
  expect(await second.ended()).toMatchObject({ type: "job-done" });
  expect(first.transcribe).toHaveBeenCalledOnce();
  expect(second.transcribe).not.toHaveBeenCalled();
  const told = engine.seen.flatMap(({ facts }) => facts?.written?.files ?? []);
  expect(told[0]?.path).toBe(folder("out", "Early.txt"));
});

describe("a hostile engine", () => {
  const id = "0123456789abcdef";
  const gz = gzipSync("x").toString("base64");
  const piece = {
    i: 0,
    name: "a.txt",
    role: null,
    at: 0,
    size: Buffer.from(gz, "base64").length,
    gz,
  };
  const write = (change: object, of = 1): Need => ({
    kind: "write",
    id: "p",
    of,
    pieces: [{ ...piece, ...change }],
  });
  test.each<{ need: Need; why: string }>([
    { need: write({ name: "run.sh" }), why: "a kind of file this app does not write" },
    { need: write({ at: 5 }), why: "out of order" },
    { need: write({ i: 1 }), why: "cannot place" },
    { need: write({}, 0), why: "without saying how many files" },
    {
      need: write({ gz: Buffer.from("x".repeat(piece.size)).toString("base64") }),
      why: "could not be read",
    },
    {
      need: { kind: "transcript", key: "k", file: "/etc/passwd" },
      why: "a file this job was not given",
    },
    {
      need: { kind: "refine", id, file: "/etc/passwd", rate: { num: 25, den: 1 }, points: [] },
      why: "a file this job was not given",
    },
    {
      need: {
        kind: "broll-sheet",
        id,
        clip: "b1",
        file: "/a.mov",
        duration_s: 1,
        fps: "25/1",
        width: 1,
        height: 1,
        tiles: [],
      },
      why: "this job was not planned with",
    },
  ])("is refused: $why", async ({ need, why }) => {
    const rig = createRig({
      engine: createEngine({ price: 0, needs: [need] }),
      deps: { laneNeeds: { refine: async () => ({}) } },
    });
    const jobId = await planned(rig);
    await rig.runner.start({ jobId, approve: { via: "click", credits: 0 } });
    expect(await rig.ended()).toMatchObject({
      type: "job-failed",
      reason: expect.stringContaining(why),
    });
    expect(results()).toEqual([]);
  });
});

describe("proposed cutaways", () => {
  const id = "f".repeat(32);
  const set_hash = `sha256:${"c".repeat(64)}`;
  const cutaway = {
    id: "B1",
    said: "the\nboat",
    clip: "b1",
    name: "Boat.mov",
    at_s: 1,
    dur_s: 2,
    src_in_s: 0,
    confidence: 1,
    seen: "",
    why: "",
    sound: false,
  };
  const propose = async (proposals: (typeof cutaway)[]) => {
    const choice: Need = { kind: "broll-choice", id, set_hash, coverage: null, proposals };
    const rig = createRig({ engine: createEngine({ price: 3, needs: [choice] }) });
    const jobId = await planned(rig, { broll: { roots: [], clips: [] } });
    await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
    return { ...rig, jobId, end: await rig.ended() };
  };
  const told = ({ seen }: ReturnType<typeof createEngine>) =>
    seen.flatMap(({ facts }) => (facts?.broll_choices ? [facts.broll_choices] : []));

  test("wait for the user's answer to that very set, and none is an answer", async () => {
    const { runner, engine, events, jobId, end } = await propose([cutaway]);
    expect(end).toMatchObject({ type: "job-gate", gate: "broll" });
    expect(await runner.status(jobId)).toMatchObject({
      job: { status: "waiting", broll: { set_hash, proposals: [{ said: "the boat" }] } },
    });
    const answer = { jobId, set_hash, accept: [], via: "click" } as const;
    for (const wrong of [{ set_hash: "other" }, { accept: ["B2"] }]) {
      expect(await runner.brollAnswer({ ...answer, ...wrong })).toMatchObject({ ok: false });
    }
    expect(told(engine)).toEqual([]);
    expect(await runner.brollAnswer(answer)).toEqual({ ok: true, jobId, accepted: 0 });
    await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ type: "job-done" }));
    expect(told(engine)).toEqual([{ [id]: { set_hash, accept: [] } }]);
    expect(await runner.status(jobId)).not.toMatchObject({ job: { noBroll: true } });
  });

  test("are asked about again when the engine proposes others under the same id", async () => {
    const { runner, engine, events, jobId } = await propose([cutaway]);
    const step = engine.engine.step.bind(engine.engine);
    const others = `sha256:${"d".repeat(64)}`;
    engine.engine.step = async (given, ...rest) => {
      const answer = await step(given, ...rest);
      const [choice] = Object.values((given as StepRequest).facts?.broll_choices ?? {});
      if (choice?.["set_hash"] !== set_hash) return answer;
      const again: Need = {
        kind: "broll-choice",
        id,
        set_hash: others,
        coverage: null,
        proposals: [cutaway],
      };
      return { ...Object(answer), status: "need", needs: [again] };
    };
    const before = events.length;
    expect(await runner.brollAnswer({ jobId, set_hash, accept: ["B1"], via: "click" })).toEqual({
      ok: true,
      jobId,
      accepted: 1,
    });
    const gates = () => events.slice(before).filter(({ type }) => /^job-(?!start)/.test(type));
    await vi.waitFor(() => expect(gates()).toMatchObject([{ type: "job-gate", gate: "broll" }]));
    expect(await runner.status(jobId)).toMatchObject({ job: { broll: { set_hash: others } } });
  });

  test("that can't be shown don't hold the job up", async () => {
    const { runner, jobId, engine, end } = await propose([{ ...cutaway, id: "../1" }]);
    expect(end).toMatchObject({ type: "job-done" });
    expect(await runner.status(jobId)).toMatchObject({ job: { noBroll: true } });
    expect(told(engine)).toEqual([{ [id]: { set_hash, accept: [] } }]);
  });
});

test("facts that wait for a later step can be asked for again until they are sent", async () => {
  const asked = Array.from({ length: 8 }, (_, at): Need => {
    const id = String(at).padStart(16, "0");
    return { kind: "clip-features", id, key: `clip:c${at}` };
  });
  const engine = createEngine({ price: 0 });
  const got = new Set<string>();
  engine.engine.step = async (given) => {
    const { state, facts } = given as StepRequest;
    for (const id of Object.keys(facts?.clip_features ?? {})) got.add(id);
    const needs = asked.filter((need) => "id" in need && !got.has(need.id));
    return { state, status: needs.length > 0 ? "need" : "done", needs };
  };
  const env = "x".repeat(700_000); // a step of a film holds one
  const laneNeeds = { "clip-features": async () => ({ rate: 100, env }) };
  const rig = createRig({ engine, deps: { laneNeeds } });
  const jobId = await planned(rig, { kind: "story" });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 0 } });
  expect(await rig.ended()).toMatchObject({ type: "job-done" });
});

test("a recording that can't be read costs only its own stages", async () => {
  const rig = createRig({ deps: { decode: async () => Promise.reject(new Error("damaged")) } });
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
  await vi.waitFor(() => expect(rig.engine.seen[1]?.facts?.unmet).toHaveLength(2));
  expect(rig.engine.seen[1]?.facts?.unmet?.[0]).toEqual({
    kind: "transcript",
    key: "main",
    error: "talk.mov could not be decoded: damaged",
  });
  rig.runner.stop(jobId);
  await rig.ended();
});

describe("a film's clip that could not be heard", () => {
  const id = "0123456789abcdef";
  const need: Need = { kind: "clip-audio", id, clip: "c1", spans: [[0, 4]] };
  const film = async (failure: Error) => {
    const engine = createEngine({ price: 0, needs: [need] });
    const pcm = new Uint8Array(96_000);
    const laneNeeds = { "clip-audio": async () => ({ pcm, channels: 1 as const }) };
    const rig = createRig({ engine, deps: { laneNeeds } });
    rig.transcribe.mockRejectedValueOnce(failure);
    const jobId = await planned(rig, { kind: "story" });
    await rig.runner.start({ jobId, approve: { via: "click", credits: 0 } });
    return { ...rig, jobId, unmet: () => engine.seen.flatMap(({ facts }) => facts?.unmet ?? []) };
  };

  test.each([
    [402, "meeting_hours_exhausted"],
    [0, "network_error"],
    [503, "http_503"],
  ])("stops the film when the service failed: %s %s", async (status, code) => {
    const { ended, unmet } = await film(new GatewayError(status, code));
    expect(await ended()).toMatchObject({ type: "job-failed", code, during: "speech" });
    expect(unmet()).toEqual([]);
  });

  test.each([
    [422, "audio_rejected"],
    [502, "upstream_refused"],
  ])("costs only its own words when its sound was refused: %s %s", async (status, code) => {
    const { runner, jobId, ended, unmet } = await film(new GatewayError(status, code));
    await vi.waitFor(() => expect(unmet()).toEqual([{ kind: "clip-audio", id, error: code }]));
    runner.stop(jobId);
    await ended();
  });
});

test("a page's plan may only name what the user chose, in a folder that can be written", async () => {
  const rig = createRig();
  const issued = { has: (path: unknown) => path === "/chosen.mov" };
  const plan = (params: object) => rig.runner.planForWindow(params, issued);
  expect(await plan({ file: "/other.mov", outDir: "/out" })).toMatchObject({
    refused: 2,
    errors: [expect.stringContaining("2 files were not chosen by you")],
  });
  expect(await plan({ music: { loops: [] } })).toMatchObject({
    errors: [expect.stringContaining("not a request")],
  });
  expect(await plan({ file: "/chosen.mov" })).toMatchObject({
    errors: ["the edit cannot be saved there: the folder is not a full path"],
  });
});

test("a delivered edit is changed only after the change's own yes", async () => {
  const engine = createEngine({ price: 3 });
  const rig = createRig({ engine });
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3, plan_hash: PLAN_HASH } });
  await rig.ended();

  const answering = { ...engine.engine };
  const priced = { kind: "revision", plan_hash: "b".repeat(64), credits: 1.5, stages: ["draft"] };
  engine.engine.step = async (body) => {
    const { revise, state } = body as StepRequest;
    engine.seen.push(structuredClone(body as StepRequest));
    return revise
      ? { state, status: "need", needs: [priced], summary: { revision: { status: "priced" } } }
      : { state, status: "done" };
  };
  const revise = { request: "shorter", via: "typed" } as const;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({
    ok: true,
    plan: { changes: ["draft"], budget: 2 },
  });
  expect(engine.seen.at(-1)).toMatchObject({
    revise: { via: "click" },
    approve: { plan_hash: PLAN_HASH, credits: 3 },
  });
  expect(rig.events.filter(({ type }) => type === "job-done")).toHaveLength(1);
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } })).toMatchObject({
    ok: false,
  });
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } })).toMatchObject({
    ok: true,
  });
  await vi.waitFor(() =>
    expect(rig.events.filter(({ type }) => type === "job-done")).toHaveLength(2),
  );
  expect(engine.seen.at(-1)?.approve).toMatchObject({ plan_hash: priced.plan_hash, credits: 2 });

  engine.engine.step = async (body) => ({
    ...((await answering.step(body)) as object),
    status: "failed",
    reason: "no idea",
  });
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({
    ok: false,
    error: "no idea",
    why: "failed",
  });
  expect(await rig.runner.status(jobId)).toMatchObject({ job: { status: "done" } });

  engine.engine.step = () =>
    Promise.reject(Object.assign(new Error(), { code: "invalid_request" }));
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: false });
  expect(rig.saved.get(jobId)).not.toContain("replan");

  engine.engine.step = () => new Promise(() => {});
  void rig.runner.revise({ jobId, revise });
  await vi.waitFor(() => expect(rig.saved.get(jobId)).toContain('"status":"running"'));
  const afterQuit = createRig({ engine, saved: rig.saved });
  await afterQuit.runner.reconciled();
  expect(await afterQuit.runner.status(jobId)).toMatchObject({ job: { status: "done" } });
});

test("an edit can be read and changed again after a change to it was cut short", async () => {
  const engine = createEngine({ price: 3 });
  const rig = createRig({ engine });
  const jobId = await planned(rig);
  const unapproved = await rig.runner.resume({ jobId, via: "click" });
  expect(unapproved).toEqual({ ok: false, error: "no job with that id" });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
  await rig.ended();
  const stepsOf = (state: string) => engine.seen.filter((body) => body.state === state).length;

  const priced = { kind: "revision", plan_hash: "b".repeat(64), credits: 1, stages: ["draft"] };
  let isOffline = false;
  engine.engine.step = async (given) => {
    const body = given as StepRequest;
    engine.seen.push(structuredClone(body));
    if (body.snapshot) return { snapshot: { kind: "words", of: body.state } };
    if (isOffline) return { state: "unread", status: "failed", reason: "offline" };
    if (body.revise) return { state: "priced", status: "need", needs: [priced] };
    return { state: "half-made", status: "failed", reason: "no connection" };
  };
  const revise = { request: "shorter", via: "click" } as const;
  await rig.runner.revise({ jobId, revise });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-failed" }));

  const words = { ok: true, snapshot: { kind: "words", of: "priced" } };
  expect(await rig.runner.transcript(jobId)).toEqual(words);
  // While the next change can't be read, the one before can still be carried on.
  isOffline = true;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ error: "offline" });
  expect(await rig.runner.status(jobId)).toMatchObject({ job: { status: "failed" } });
  isOffline = false;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: true });
  expect(engine.seen.at(-1)?.state).toBe("priced");
  expect(stepsOf("half-made")).toBe(0);
});

test.each([
  { when: "was made in part", isTaken: true, expected: { credits: 3, plan_hash: PLAN_HASH } },
  { when: "had not begun", isTaken: false, expected: { credits: 1, plan_hash: "b".repeat(64) } },
])("a change that $when is carried on with an approval that the engine knows", async (it) => {
  const engine = createEngine({ price: 3 });
  const rig = createRig({ engine });
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3, plan_hash: PLAN_HASH } });
  await rig.ended();

  const priced = { kind: "revision", plan_hash: "b".repeat(64), credits: 1, stages: ["draft"] };
  const answers = [{ state: "priced", status: "need", needs: [priced] }];
  if (it.isTaken) answers.push({ state: "half-made", status: "working", needs: [] });
  engine.engine.step = async (body) => {
    engine.seen.push(structuredClone(body as StepRequest));
    return answers.shift() ?? new Promise(() => {});
  };
  await rig.runner.revise({ jobId, revise: { request: "shorter", via: "click" } });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  const state = it.isTaken ? "half-made" : "priced";
  await vi.waitFor(() => expect(engine.seen.at(-1)?.state).toBe(state));

  const afterQuit = createRig({ engine, saved: rig.saved });
  await afterQuit.runner.reconciled();
  await afterQuit.runner.resume({ jobId, via: "voice" });
  await vi.waitFor(() =>
    expect(engine.seen.at(-1)).toMatchObject({ restart: true, approve: { via: "voice" } }),
  );
  expect(engine.seen.at(-1)?.approve).toEqual({ via: "voice", ...it.expected });
});

test("a quit while a change is read keeps what the unfinished one before it had made", async () => {
  const engine = createEngine({ price: 3 });
  const rig = createRig({ engine });
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
  await rig.ended();

  const priced = { kind: "revision", plan_hash: PLAN_HASH, credits: 1, stages: ["draft"] };
  const answers = [
    { state: "priced", status: "need", needs: [priced] },
    { state: "half-made", status: "failed", reason: "no connection" },
    { state: "reading", status: "working" },
  ];
  engine.engine.step = async (body) => {
    engine.seen.push(structuredClone(body as StepRequest));
    return answers.shift() ?? new Promise(() => {});
  };
  const revise = { request: "shorter", via: "click" } as const;
  await rig.runner.revise({ jobId, revise });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-failed" }));
  void rig.runner.revise({ jobId, revise });
  await vi.waitFor(() => expect(engine.seen.at(-1)?.state).toBe("reading"));

  const afterQuit = createRig({ engine, saved: rig.saved });
  await afterQuit.runner.reconciled();
  expect(await afterQuit.runner.resume({ jobId, via: "click" })).toMatchObject({ ok: true });
  await vi.waitFor(() => expect(engine.seen.at(-1)?.state).toBe("half-made"));
});

describe("when the disk is full", () => {
  const full = () => Promise.reject(Object.assign(new Error("no space"), { code: "ENOSPC" }));

  test("a job that can't be saved goes on where it ended, and writes nothing twice", async () => {
    const saved = new Map<string, string>();
    let isFull = false;
    const store: RunnerDeps["store"] = {
      save: async (id, record) => (isFull ? full() : void saved.set(id, JSON.stringify(record))),
      load: async (id) => JSON.parse(saved.get(id) ?? "null"),
      list: async () => [],
    };
    const engine = createEngine({ price: 3 });
    const rig = createRig({ engine, deps: { store } });
    const answering = { ...engine.engine };
    engine.engine.step = async (body) => {
      const answer = await answering.step(body);
      isFull ||= engine.seen.at(-1)?.facts?.written !== undefined;
      return answer;
    };
    const jobId = await planned(rig);
    await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
    expect(await rig.ended()).toMatchObject({ type: "job-failed", reason: "no space" });
    await expect(rig.runner.resume({ jobId, via: "click" })).rejects.toThrow("no space");
    expect(await rig.runner.status(jobId)).toMatchObject({ job: { status: "failed" } });

    isFull = false;
    engine.engine.step = (body) => answering.step(body);
    expect(await rig.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
    await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-done" }));
    expect([results(), engine.spent()]).toEqual([["Edit.fcpxml", "Edit.srt"], 3]);
  });

  test("an edit whose end can't be saved can be changed after a restart", async () => {
    const saved = new Map<string, string>();
    let isDone = false;
    const store: RunnerDeps["store"] = {
      async save(id, record) {
        if (isDone) return full();
        saved.set(id, JSON.stringify(record));
        isDone = record.state.includes('"file":{"i":2') && record.pending === null;
      },
      load: async (id) => JSON.parse(saved.get(id) ?? "null"),
      list: async () => [],
    };
    const rig = createRig({ engine: createEngine({ price: 3 }), deps: { store } });
    const jobId = await planned(rig);
    await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
    expect(await rig.ended()).toMatchObject({ type: "job-done" });

    const afterQuit = createRig({ engine: rig.engine, saved });
    await afterQuit.runner.reconciled();
    expect(await afterQuit.runner.status(jobId)).toMatchObject({ job: { status: "done" } });
  });

  test("a job whose results can't be written says so, and writes them when it is carried on", async () => {
    const rig = createRig({ engine: createEngine({ price: 3 }) });
    const jobId = await planned(rig);
    rmSync(folder("out"), { recursive: true });
    await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
    expect(await rig.ended()).toMatchObject({ type: "job-failed", code: "results_not_saved" });

    mkdirSync(folder("out"));
    await rig.runner.resume({ jobId, via: "click" });
    await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-done" }));
    expect(results()).toEqual(["Edit.fcpxml", "Edit.srt"]);
  });
});

test("a yes to more allows that much, whatever the job spent before", async () => {
  const engine = createEngine();
  const rig = createRig({ engine });
  const jobId = await planned(rig);
  let spent = 10;
  engine.engine.step = async (given) => {
    const { run_id, run_room = 0 } = given as StepRequest;
    if (!run_id || run_room < 1) return { state: "s", status: "need", needs: [{ kind: "run" }] };
    spent += 1;
    return { state: "s", status: "working", calls: 1, messages: 1, summary: { spent } };
  };
  await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } });
  const questions = () => rig.events.filter(({ type }) => type === "budget-question");
  await vi.waitFor(() => expect(questions()).toMatchObject([{ spent: 15, needed: 1 }]));
  rig.runner.budgetAnswer({ jobId, approved: true, via: "click", credits: 16 });
  await vi.waitFor(() => expect(questions()[1]).toMatchObject({ spent: 20, needed: 1 }));
  rig.runner.stop(jobId);
  await rig.ended();
});

test("a change starts without what was read for the one before, and can be carried on", async () => {
  const id = "0123456789abcdef";
  const engine = createEngine({ price: 3 });
  const rig = createRig({ engine, deps: { laneNeeds: { timeline: async () => ({ seen: 1 }) } } });
  const jobId = await planned(rig);
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
  await rig.ended();

  const bodies: StepRequest[] = [];
  const answers: (() => unknown)[] = [
    () => ({ state: "a", status: "need", needs: [{ kind: "timeline", id, project: "Edit" }] }),
    () => Promise.reject(Object.assign(new Error(), { code: "video_state_expired" })),
    () => ({
      state: "b",
      status: "need",
      needs: [{ kind: "revision", plan_hash: PLAN_HASH, credits: 1, stages: [] }],
    }),
    () => ({ state: "c", status: "failed", reason: "offline" }),
  ];
  engine.engine.step = async (body) => {
    bodies.push(structuredClone(body as StepRequest));
    return answers.shift()?.();
  };
  const revise = { request: "shorter", via: "click" } as const;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: false });
  expect(bodies[1]?.facts?.timelines).toEqual({ [id]: { seen: 1 } });
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: true });
  expect(bodies[2]?.facts).toBeUndefined();
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(rig.events.at(-1)?.type).toBe("job-failed"));
  expect(rig.events.at(-1)).not.toHaveProperty("replan");
  expect(await rig.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
});

test("a moment without a network ends no job, whichever call it meets", async () => {
  const engine = createEngine({ price: 0 });
  const offline = Object.assign(new Error("offline"), { status: 0 });
  const runs = {
    open: vi.fn(async () => "run-1").mockRejectedValueOnce(offline),
    start: vi.fn(async () => {}).mockRejectedValueOnce(offline),
    extend: vi.fn(async () => {}).mockRejectedValueOnce(offline),
    settle: async () => {},
  };
  const backend: Backend = { kind: "gateway", engine: engine.engine, runs, transcribe: null };
  const rig = createRig({ engine, deps: { backendNow: () => backend, clock: createHastyClock() } });
  const jobId = await planned(rig);
  let minutes = 0;
  engine.engine.step = async (body) => {
    if (!(body as StepRequest).run_id)
      return { state: "s", status: "need", needs: [{ kind: "run" }] };
    const busy = { status: "working", reason: "busy", retry_after_s: 60 };
    return { state: "s", ...(++minutes < 12 ? busy : { status: "done" }) };
  };
  await rig.runner.start({ jobId, approve: { via: "click", credits: 20 } });
  expect(await rig.ended()).toMatchObject({ type: "job-done" });
  expect(runs.extend).toHaveBeenCalledOnce();
});

test("a stopped job that was carried on while its run was settled isn't told as stopped", async () => {
  const engine = createEngine({ price: 0 });
  const isSettled = deferred<void>();
  const runs = {
    open: async () => "run-1",
    start: async () => {},
    extend: async () => {},
    settle: vi.fn(async () => {}).mockReturnValueOnce(isSettled.promise),
  };
  const backend: Backend = { kind: "gateway", engine: engine.engine, runs, transcribe: null };
  const rig = createRig({ engine, deps: { backendNow: () => backend } });
  const jobId = await planned(rig);
  engine.engine.step = async (body) => {
    if (!(body as StepRequest).run_id)
      return { state: "s", status: "need", needs: [{ kind: "run" }] };
    if (runs.settle.mock.calls.length > 0) return { state: "s", status: "done" };
    rig.runner.stop(jobId);
    return { state: "s", status: "working" };
  };
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(runs.settle).toHaveBeenCalledOnce());
  expect(await rig.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
  expect(await rig.ended()).toMatchObject({ type: "job-done" });
  isSettled.resolve();
  await new Promise(setImmediate);
  expect(rig.events.at(-1)?.type).toBe("job-done");
});

test("an edit that is too large to keep twice is never taken back to an earlier version", () => {
  const earlier = { state: "first", summary: {}, written: [] };
  const record = { state: "x".repeat(3e6), summary: {}, written: [], delivered: earlier };
  keepDelivered(record as unknown as JobRecord);
  expect(record.delivered).toBeUndefined();
});
