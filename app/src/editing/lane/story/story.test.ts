import { gzipSync } from "node:zlib";
import { mkdirSync, writeFileSync } from "node:fs";
import { basename } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { partOf, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptStory } from "#dev/test-kit/video/story-services.ts";
import type { FinalCutInventory } from "#main/editing/fcp/inventory/index.ts";
import { deferred } from "#main/shared/async.ts";
import type { LaneOperator, OfferAnswer, OperatorHooks, OperatorNeed } from "../operator.ts";
import type { StoryReadResult } from "#main/editing/story/clip-read/index.ts";
import type { StorySong } from "#main/editing/story/services.ts";
import { createAttestations } from "#main/editing/story/song-source/index.ts";
import { createEditingLane } from "../index.ts";

const folder = testFolder();
const hashOf = (digit: string) => `sha256:${digit.repeat(64)}`;
const PRICE = { hash: hashOf("a"), credits: 12, clips: 3, raw_s: 90, skipped: { dark: 1 } };
const BOARD = {
  hash: hashOf("b"),
  rows: [{ tiles: [{ shot: "s1" }, { shot: "s2" }] }],
  clock: { kind: "loops", length_s: 60 },
  candidates: [{ id: "p1" }, { id: "p2" }],
  plan: "p2",
  thumbs: { s1: ["S1", "T5"], s2: ["S9", "T1"] },
};
const ASKED = { entry: "voice", text: "make a film from these clips" } as const;

function setUp({
  text = ASKED.text,
  stories = ["p1", "p2"],
}: { text?: string; stories?: string[] } = {}) {
  const { script, services, endRead } = scriptStory(folder);
  const kit = scriptLane(folder, { story: services });
  const { lane, answers, stateOf } = kit;
  const until = (runId: string, state: string) =>
    vi.waitFor(() => expect(stateOf(runId)).toBe(state));
  const gate = (name: "price" | "storyboard", job: object) => {
    answers["status"] = { ok: true, job };
    lane.onJobEvent({ type: "job-gate", jobId: "job-1", gate: name });
  };
  const ask = async () => {
    const entered = await lane.enter({ ...ASKED, text });
    if (!entered.ok) throw new Error(entered.why);
    await vi.waitFor(() => expect(script.reads).toHaveLength(1));
    return entered.runId;
  };
  const priced = async () => {
    const runId = await ask();
    endRead();
    await until(runId, "running");
    await vi.waitFor(() => expect(kit.namesOf("start")).toHaveLength(1));
    gate("price", { price: PRICE, stages: [] });
    await until(runId, "awaiting-price");
    return runId;
  };
  const boarded = async () => {
    const runId = await priced();
    await lane.cardAction("video-story-approve");
    const candidates = stories.map((id) => ({ id }));
    gate("storyboard", { storyboard: { ...BOARD, candidates }, budget: 12 });
    await until(runId, "awaiting-storyboard");
    return runId;
  };
  /** The job wrote its files. */
  const written = (name: string, job: object, text = "<fcpxml/>") => {
    const run = kit.saved.values().next().value;
    const file = `${String(run?.["outDir"])}/${name}`;
    writeFileSync(file, text);
    answers["status"] = { ok: true, job: { files: [file], ...job } };
    lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 12 });
    return file;
  };
  return { ...kit, script, services, endRead, until, gate, ask, priced, boarded, written };
}

test("a film is paid for by a yes to its price, made after a yes to its storyboard, and then imported", async () => {
  const kit = setUp();
  const { lane, script, namesOf, said, shown, until, gate, priced, stateOf, written } = kit;
  const runId = await priced();
  expect(said[0]).toContain("Reading your 3 clips on your Mac. It's free");
  expect(namesOf("plan")).toEqual([
    expect.objectContaining({ kind: "story", story: "Oslo", clips: 3, existing_events: ["Old"] }),
  ]);
  expect(namesOf("start")).toEqual([{ jobId: "job-1", approve: { via: "voice", credits: 0 } }]);
  expect(shown.at(-1)?.text).toContain("Make a film from these 3 clips?");
  const stale = await lane.storyApprove({ runId, via: "click", plan_hash: hashOf("f") });
  expect(stale).toEqual({ ok: false, error: "other-plan" });
  const cutOff = { runId, via: "voice", plan_hash: PRICE.hash, heard: false } as const;
  expect(await lane.storyApprove(cutOff)).toEqual({ ok: false, error: "not-heard" });
  expect(namesOf("start")).toHaveLength(1);

  await lane.cardAction("video-story-approve");
  const paid = { via: "click", credits: 12, plan_hash: PRICE.hash };
  expect(namesOf("start").at(-1)).toEqual({ jobId: "job-1", approve: paid });
  gate("storyboard", { storyboard: BOARD, budget: 12 });
  await until(runId, "awaiting-storyboard");
  await lane.cardAction("video-story-approve");
  expect(stateOf(runId)).toBe("running");

  const projects = { film: "Oslo film" };
  const file = written("Oslo (Ottervale).fcpxml", { story: { projects, event: "Oslo" } });
  await until(runId, "waiting-for-you");
  expect(script.imports).toEqual([]);
  await lane.cardAction("video-import-yes");
  await until(runId, "delivered");
  expect(script.imports).toMatchObject([{ file, event: "Oslo", projects: ["Oslo film"] }]);
  expect(said.at(-1)).toContain("Your film is in Final Cut Pro: “Oslo film”.");
  expect(lane.list()).toMatchObject([{ hasWords: false }]);
});

test("clips that are left out of a film are told of", async () => {
  const { script, ask, said } = setUp();
  const why = "this Mac cannot open this kind of video";
  script.dropped = ["1.mts", "2.mts"].map((file) => ({ file, reason: "unsupported", why }));
  await ask();
  expect(said[0]).toMatch(/^Reading your 3 clips.* I left out 2 clips that I can't use\.$/);
});

test("a film of the folder “24/12 Oslo” has a name that its movie can have, too", async () => {
  const { script, priced, namesOf } = setUp();
  script.source.label = "24:12 Oslo";
  await priced();
  expect(namesOf("plan")).toMatchObject([{ story: "24-12 Oslo" }]);
});

test.each(["DCIM", "Holiday.app"])("a film can be made of the folder “%s”", async (label) => {
  const { script, priced, saved } = setUp();
  script.source.label = label;
  const runId = await priced();
  expect(saved.get(runId)).toMatchObject({
    name: label,
    outDir: expect.stringContaining(`${label} clips`),
  });
});

test("a further film of the same clips has a folder of its own, where its movie's name is free", async () => {
  const { lane, saved, ask } = setUp();
  const first = await ask();
  const second = await lane.enter(ASKED);
  expect(second.ok && second.runId).toBeTruthy();
  const folders = [...saved.values()].map((run) => basename(String(run["outDir"])));
  expect([first !== "", folders]).toEqual([true, ["Oslo", "Oslo 2"]]);
});

test("each movie of a film is exported on a tap of its own, and held to its project", async () => {
  const kit = setUp();
  const offers: { need: OperatorNeed; end: (answer: OfferAnswer) => void }[] = [];
  kit.deps.operator = {
    offer: (need) => new Promise((end) => void offers.push({ need, end })),
    check: async () => ({ ok: true }),
    isBusy: () => false,
    renderWatch: async ({ dir, name }) => ({
      status: "verified",
      file: `${dir}/${name}.mov`,
      evidence: {},
    }),
  } as Partial<LaneOperator> as LaneOperator;
  const runId = await kit.boarded();
  await kit.lane.cardAction("video-story-approve");
  const projects = { film: "Oslo wide", vertical: "Oslo & friends" };
  const text = `<fcpxml><resources><format id="r1" frameDuration="1/25s"/></resources><library><event name="Oslo">
    <project name="Oslo wide"><sequence format="r1" duration="60s"/></project>
    <project name="Oslo &amp; friends"><sequence format="r1" duration="20s"/></project></event></library></fcpxml>`;
  kit.written("Oslo (Ottervale).fcpxml", { story: { projects, event: "Oslo" } }, text);
  await kit.until(runId, "waiting-for-you");
  await kit.lane.cardAction("video-import-yes");
  for (const [at, name, duration] of [
    [0, "Oslo wide", "60/1"],
    [1, "Oslo & friends", "20/1"],
  ] as const) {
    await vi.waitFor(() => expect(offers).toHaveLength(at + 1));
    const held = { frameDuration: "1/25", duration };
    expect(offers[at]?.need).toMatchObject({ args: { project: name }, expect: held });
    offers[at]?.end({ status: "ok", why: null, consent: { via: "click" } });
  }
  await kit.until(runId, "delivered");
  const ready = "Its movies are ready: Oslo wide.mov and Oslo & friends.mov, in Oslo.";
  expect(kit.said.at(-1)).toContain(ready);
});

test.each<[OfferAnswer, string, string | RegExp]>([
  [
    { status: "ok", why: null, consent: { via: "click" } },
    "delivered",
    "Your film is in Premiere Pro: “Oslo”.",
  ],
  [
    { status: "declined", why: null, consent: null },
    "delivered",
    "Your film is in the Oslo folder: “Oslo”.",
  ],
  [
    {
      status: "blocked",
      why: "language",
      consent: null,
      line: "I can only do that in English for now.",
    },
    "delivered-with-gaps",
    /^I can only do that in English for now\. .*Still open:/,
  ],
])("a film for Premiere Pro is brought in by steps that end as %j", async (end, state, line) => {
  const kit = setUp({ text: "make a film from these clips in Premiere Pro" });
  const offered: OperatorNeed[] = [];
  kit.deps.operator = {
    offer: async (need) => (offered.push(need), end),
    isBusy: () => false,
  } as Partial<LaneOperator> as LaneOperator;
  const runId = await kit.boarded();
  expect(kit.namesOf("plan")).toMatchObject([{ editor: "premiere" }]);
  await kit.lane.cardAction("video-story-approve");
  const dir = String(kit.saved.get(runId)?.["outDir"]);
  const project = `${dir}/Oslo (Ottervale).xml`;
  const captions = `${dir}/Oslo (Ottervale).srt`;
  const ofAnother = `${dir}/Oslo (Ottervale r2).srt`;
  const story = { projects: { film: "Oslo" } };
  kit.written("Oslo (Ottervale).xml", { story, files: [project, ofAnother, captions] });
  await kit.until(runId, state);
  expect(offered).toMatchObject([
    { recipe: "premiere.import-files", args: { project, captions: [captions], sequence: "Oslo" } },
  ]);
  expect(kit.said.slice(-2).join(" ")).toMatch(line);
});

test.each([
  { tapped: false, offered: 2 },
  { tapped: true, offered: 1 },
])("after a quit, a film's import that began ($tapped) is not made twice", async (expected) => {
  const kit = setUp({ text: "make a film from these clips in Premiere Pro" });
  const offers: OperatorHooks[] = [];
  kit.deps.operator = {
    offer: (_, hooks) => new Promise(() => void offers.push(hooks)),
    check: async () => ({ ok: true }),
    isBusy: () => false,
  } as Partial<LaneOperator> as LaneOperator;
  const runId = await kit.boarded();
  await kit.lane.cardAction("video-story-approve");
  kit.written("Oslo (Ottervale).xml", { story: { projects: { film: "Oslo" } } });
  await vi.waitFor(() => expect(offers).toHaveLength(1));
  if (expected.tapped) offers[0]?.onSession?.("s1");
  await new Promise(setImmediate); // the last save
  const lane = createEditingLane(kit.deps);
  await lane.recoverOnLaunch();
  await lane.resume(runId, { via: "click" });
  const state = expected.tapped ? "delivered-with-gaps" : "awaiting-operator";
  await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state }));
  await vi.waitFor(() => expect(offers).toHaveLength(expected.offered));
});

test("a change to a delivered film works from the film's own clips", async () => {
  const kit = setUp();
  const { lane, answers, script, until, written } = kit;
  const runId = await kit.boarded();
  await lane.cardAction("video-story-approve");
  const story = { projects: { film: "Oslo film" }, event: "Oslo" };
  written("Oslo (Ottervale).fcpxml", { story });
  await until(runId, "waiting-for-you");
  await lane.cardAction("video-import-yes");
  await until(runId, "delivered");

  answers["revise"] = { ok: true, plan: { changes: ["film"], budget: 3 } };
  const change = await lane.revise(runId, "make it shorter", { via: "voice" });
  if (!change.ok) throw new Error(change.why);
  await lane.cardAction("video-revise-yes");
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  kit.saved.delete(runId); // as once it is old
  const later = createEditingLane(kit.deps);
  await later.recoverOnLaunch();
  for (const asked of [lane, later]) {
    const facts = await asked.answerStoryNeed("clip-facts", { first: 0, count: 3 }, context);
    expect(facts).toMatchObject({ clips: [{ id: "c001" }, {}, {}] });
  }
  const file = written("Oslo (Ottervale r2).fcpxml", { story: { ...story, revision: 2 } });
  await until(change.runId, "waiting-for-you");
  await lane.cardAction("video-import-yes");
  await until(change.runId, "delivered");
  expect(script.imports.at(-1)).toMatchObject({ file, event: "Oslo" });
});

test("a song that the user chose is kept as theirs, and named beside the finished film", async () => {
  const { lane, answers, services, shown, boarded, until, written } = setUp();
  const [ref, print] = ["song-0123456789ab", "ba9876543210"];
  const song = { ref, file: folder("Rain.mp3"), duration_s: 60, features: { print } };
  services.songs = async () => [song] as StorySong[];
  services.attestations = createAttestations({ file: folder("attested.json") });
  const runId = await boarded();
  const storyboard = { ...BOARD, clock: { kind: "song", length_s: 60 }, music: { ref } };
  answers["status"] = { ok: true, job: { storyboard } };
  await lane.storyChange(runId, { ops: [{ op: "set_music", ref, attest: true }], via: "click" });
  expect(services.attestations.get(ref)).toMatchObject({ ref, print });

  await lane.cardAction("video-story-approve");
  written("Oslo (Ottervale).fcpxml", { story: { projects: {}, event: "Oslo" } });
  await until(runId, "waiting-for-you");
  await lane.cardAction("video-import-yes");
  await until(runId, "delivered");
  const note = "This film uses “Rain”, which you told me you own or license.";
  expect(shown.at(-1)?.text).toContain(note);

  answers["revise"] = { ok: true, plan: { changes: ["film"], budget: 3 } };
  const change = await lane.revise(runId, "make it shorter", { via: "voice" });
  if (!change.ok) throw new Error(change.why);
  await lane.cardAction("video-revise-yes");
  written("Oslo (Ottervale r2).fcpxml", { story: { projects: {}, event: "Oslo" }, storyboard });
  await until(change.runId, "waiting-for-you");
  await lane.cardAction("video-import-yes");
  await until(change.runId, "delivered");
  expect(shown.at(-1)?.text).toContain(note);
});

describe("a storyboard", () => {
  test("that was changed needs a yes of its own", async () => {
    const { lane, answers, boarded, namesOf, said } = setUp();
    const runId = await boarded();
    answers["status"] = { ok: true, job: { storyboard: { ...BOARD, hash: hashOf("c") } } };
    const ops = [{ op: "drop_shot", shot: "s2" }] as const;
    const changed = await lane.storyChange(runId, { ops, via: "click" });
    expect(changed).toEqual({ ok: true, hash: hashOf("c") });
    expect(said.at(-1)).toContain("I've changed the storyboard.");
    const old = await lane.storyApprove({ runId, via: "click", plan_hash: BOARD.hash });
    expect(old).toEqual({ ok: false, error: "other-plan" });
    expect(namesOf("start")).toHaveLength(2);
  });

  test("is changed by typed words, too, but not over another app", async () => {
    const { lane, boarded, namesOf } = setUp();
    await boarded();
    const typed = (finalCutFront: boolean) =>
      lane.typedChange("make it shorter", { finalCutFront });
    expect(await typed(false)).toEqual({ handled: false });
    expect(namesOf("storyOps")).toEqual([]);
    expect(await typed(true)).toMatchObject({ handled: true, ok: true, line: "" });
    const change = { jobId: "job-1", request: "make it shorter", via: "click" };
    expect(namesOf("storyOps")).toEqual([change]);
  });

  test("is left alone by words that are typed once an edit was delivered after it", async () => {
    const { lane, saved, clock, boarded, namesOf } = setUp();
    await boarded();
    await clock.advance(60_000);
    const times = { deliveredAt: clock.now(), updatedAt: clock.now() };
    const delivery = { gaps: [], project: "Talk (Ottervale r1)" };
    const edit = { state: "delivered", jobId: "job-0", lang: "en", ...times, delivery };
    saved.set("edit-1-1", { id: "edit-1-1", ...edit });
    await lane.recoverOnLaunch();
    await lane.typedChange("make it shorter", { front: "Final Cut Pro", finalCutFront: true });
    expect([namesOf("storyOps"), namesOf("revise")]).toMatchObject([[], [{ jobId: "job-0" }]]);
  });

  test("is left alone by words that are typed over an edit", async () => {
    const { lane, saved, clock, boarded, namesOf } = setUp();
    const project = "Talk (Ottervale r1)";
    const edit = { state: "delivered", jobId: "job-0", deliveredAt: clock.now(), lang: "en" };
    saved.set("edit-1-1", { id: "edit-1-1", ...edit, delivery: { gaps: [], project } });
    await lane.recoverOnLaunch();
    await boarded();
    await lane.typedChange("remove the captions", { front: project, finalCutFront: true });
    expect([namesOf("storyOps"), namesOf("revise")]).toMatchObject([[], [{ jobId: "job-0" }]]);
  });

  test("is neither changed nor approved while the other is being answered", async () => {
    const { lane, deps, boarded } = setUp();
    const runId = await boarded();
    const yes = { runId, via: "click", plan_hash: BOARD.hash } as const;
    deps.jobs.storyOps = async () => {
      expect(await lane.storyApprove(yes)).toEqual({ ok: false, error: "starting" });
      return { ok: false, error: "no other shot fits there" };
    };
    const change = { request: "use another opening", via: "voice" } as const;
    const why = "no other shot fits there";
    expect(await lane.storyChange(runId, change)).toEqual({ ok: false, error: "blocked", why });
    deps.jobs.start = async () => {
      expect(await lane.storyChange(runId, change)).toEqual({ ok: false, error: "starting" });
      await lane.stop(runId, { via: "click" });
      return { ok: true, jobId: "job-1" };
    };
    expect(await lane.storyApprove(yes)).toEqual({ ok: false, error: "stopped" });
    expect(lane.status(runId)).toMatchObject({ state: "stopped" });
  });

  test("says so when it can't take words, because a change is still being worked out", async () => {
    const { lane, deps, said, boarded, namesOf } = setUp();
    await boarded();
    const solved = deferred<Awaited<ReturnType<typeof deps.jobs.storyOps>>>();
    const asked: unknown[] = [];
    deps.jobs.storyOps = (change) => (asked.push(change), solved.promise);
    const first = lane.turn("make it shorter", {});
    for (const words of ["drop the last shot", "make it"]) {
      await lane.turn(words, {});
      expect(said.at(-1)).toContain("I'm still working on that film.");
    }
    solved.resolve(partOf({ ok: true }));
    await first;
    expect([asked.length, namesOf("start").length]).toEqual([1, 2]);
  });

  test("is asked about again by “make it” once its question no longer waits", async () => {
    const { lane, clock, said, boarded, stateOf } = setUp();
    const runId = await boarded();
    await clock.advance(180_000);
    const say = () => lane.turn("Make it.", { heldSince: clock.now() });
    await say();
    expect([said.at(-1), stateOf(runId)]).toEqual([
      "The storyboard for “Oslo” is ready. Say “make it”, or tell me what to change.",
      "awaiting-storyboard",
    ]);
    await clock.advance(1000);
    await say();
    expect(stateOf(runId)).toBe("running");
  });

  test("is pointed out by a spoken “make it” while the sound is off", async () => {
    const { lane, deps, boarded, stateOf } = setUp();
    const notices: string[] = [];
    deps.say = (line, { notice }) => {
      if (notice === undefined) notices.push(line); // the card asks the questions
      return { heard: false };
    };
    const runId = await boarded();
    await lane.turn("Make it.", {});
    expect([notices.at(-1), stateOf(runId)]).toEqual([
      "The storyboard for “Oslo” is ready on screen.",
      "awaiting-storyboard",
    ]);
  });

  test("is not made by a typed “make it”, but brought back on screen", async () => {
    const { lane, said, shown, boarded, stateOf } = setUp();
    const runId = await boarded();
    shown.length = 0;
    expect(await lane.typedCommand("make it")).toEqual({ handled: true });
    expect(shown.at(-1)?.ids).toContain("video-story-approve");
    expect([said.at(-1), stateOf(runId)]).toEqual([
      "The storyboard for “Oslo” is ready on screen.",
      "awaiting-storyboard",
    ]);
    expect(await lane.typedCommand("make it stop raining")).toEqual({ handled: false });
  });

  test("is not given up by an answer that puts it off", async () => {
    const { lane, said, boarded, stateOf } = setUp();
    const runId = await boarded();
    expect(await lane.answer("Okay, not now.", {})).toEqual({ handled: true });
    expect(stateOf(runId)).toBe("awaiting-storyboard");
    expect(said.at(-1)).toBe("The storyboard for “Oslo” is ready on screen.");
    await lane.cardAction("video-story-approve");
    expect(stateOf(runId)).toBe("running");
  });

  test("offers the next story after the last one again", async () => {
    const { lane, boarded, namesOf } = setUp();
    await boarded();
    await lane.cardAction("video-story-another");
    const ops = [{ op: "use_candidate", id: "p1" }];
    expect(namesOf("storyOps")).toEqual([{ jobId: "job-1", ops, via: "click" }]);
  });

  test.each([
    { stories: ["p1", "p2"], isOffered: true },
    { stories: ["p2"], isOffered: false },
  ])("offers another story only when the clips gave one: $stories", async (given) => {
    const { boarded, shown } = setUp(given);
    await boarded();
    const ids = shown.at(-1)?.ids;
    expect(ids).toContain("video-story-approve");
    expect(ids?.includes("video-story-another")).toBe(given.isOffered);
  });

  test("shows the pictures that were drawn on this computer, and not those of another film of the clips", async () => {
    const { lane, services, saved, boarded } = setUp();
    const runId = await boarded();
    const sheets = `${services.storyDir(String(saved.get(runId)?.["storyId"]))}/sheets`;
    const order = ["T1", "T2", "T3", "T4", "T5"];
    const layout = { columns: 6, rows: 1, tile: [320, 180], gutter: 4, order };
    for (const [film, jpeg] of [
      [runId, "jpeg"],
      ["edit-2", "other"],
    ]) {
      mkdirSync(`${sheets}/${film}`, { recursive: true });
      writeFileSync(
        `${sheets}/${film}/S1.json`,
        JSON.stringify({ layout, width: 1948, height: 188 }),
      );
      writeFileSync(`${sheets}/${film}/S1.jpg`, String(jpeg));
    }
    expect(await lane.storyThumbs(runId, ["s1", "s2", "__proto__"])).toMatchObject({
      ok: true,
      sheets: { S1: { src: "data:image/jpeg;base64,anBlZw==", width: 1948 } },
      tiles: { s1: { sheet: "S1", box: [1300, 4, 320, 180] } },
    });
  });
});

test("clips beyond the most that one pick takes are told of", async () => {
  const { ask, said, services, script } = setUp();
  services.pick = async () => ({ ok: true, source: structuredClone(script.source), left: 3 });
  await ask();
  expect(said[0]).toMatch(/^I took the first \d+ files\. .* choose their folder\.$/);
});

test("clips are only sorted, for nothing, when the film costs too much", async () => {
  const kit = setUp();
  const { lane, namesOf, priced, until, stateOf, written, script, said } = kit;
  const runId = await priced();
  await lane.cardAction("video-story-sort");
  expect(namesOf("plan").at(-1)).toMatchObject({ kind: "organise" });
  expect(namesOf("start").at(-1)).toMatchObject({ approve: { credits: 0 } });
  expect(stateOf(runId)).toBe("running");
  written("Oslo sorted.fcpxml", { organise: { event: ["Oslo sorted"], clips: 3 } });
  await until(runId, "waiting-for-you");
  script.imported = { status: "unverified", why: "timeout", opened: true };
  await lane.cardAction("video-organise-yes");
  expect(stateOf(runId)).toBe("delivered-with-gaps");
  expect(said.at(-1)).toContain("I gave “Oslo sorted” to Final Cut Pro");
});

test("a film's colours are left to the user while its editor can't take them", async () => {
  const { lane, clock, services, boarded, written, until, said } = setUp();
  services.colourHarvest = async () => null;
  services.luts = async () => ({ luts: [], missing: [] });
  const runId = await boarded();
  await lane.cardAction("video-story-approve");
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  const cube = {
    name: "match-1.cube",
    gz: gzipSync(`LUT_3D_SIZE 33\n${"0 0 0\n".repeat(33 ** 3)}`).toString("base64"),
  };
  for (const need of [{ phase: "folder" }, { phase: "write", cubes: [cube] }])
    await lane.answerStoryNeed("colour", need, context);
  written("Oslo (Ottervale).fcpxml", { story: { projects: { film: "Oslo film" }, event: "Oslo" } });
  await until(runId, "waiting-for-you");
  await lane.cardAction("video-import-yes");
  await until(runId, "delivered");
  await clock.advance(0);
  expect(said.join(" ")).toContain("Custom LUT");
});

describe("sorted clips, while their film is made,", () => {
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  const offered = async (kit: ReturnType<typeof setUp>) => {
    const runId = await kit.priced();
    await kit.lane.cardAction("video-story-approve");
    const file = `${String(kit.saved.get(runId)?.["outDir"])}/Oslo sorted.fcpxml`;
    const offer = { phase: "offer", event: "Oslo", file, eta_s: 300 };
    const answer = await kit.lane.answerStoryNeed("organise-card", offer, context);
    expect(answer).toEqual({ shown: true });
    const again = await kit.lane.answerStoryNeed("organise-card", offer, context);
    expect(again).toEqual({ shown: false });
    return runId;
  };
  const isThere = ({ lane }: Pick<ReturnType<typeof setUp>, "lane">) =>
    lane.answerStoryNeed("organise-card", { phase: "check" }, context);

  test("are added on a yes, and their event is not sent again", async () => {
    const kit = setUp();
    await offered(kit);
    kit.script.imported = { status: "unverified", why: "timeout", opened: true };
    await kit.lane.cardAction("video-organise-yes");
    expect(kit.said.at(-1)).toContain("The film will go into the same event.");
    expect(await isThere(kit)).toEqual({ imported: true });
  });

  test("come with the film once its storyboard is up", async () => {
    const kit = setUp();
    const runId = await offered(kit);
    kit.gate("storyboard", { storyboard: BOARD });
    await kit.until(runId, "awaiting-storyboard");
    expect(kit.lane.questions().map(({ kind }) => kind)).toEqual(["storyboard"]);
    expect(await isThere(kit)).toEqual({ imported: false });
    expect(kit.script.imports).toEqual([]);
  });

  test.each([
    ["Final Cut can't be read", null, true],
    ["they are there", { name: "Oslo", projects: [] }, true],
    ["they are not there", { name: "Old", projects: [] }, false],
  ])("are looked for after a quit during their import: %s", async (_, event, imported) => {
    const kit = setUp();
    const runId = await offered(kit);
    kit.services.importEvent = () => new Promise(() => {});
    void kit.lane.cardAction("video-organise-yes");
    await vi.waitFor(() =>
      expect(kit.saved.get(runId)).toMatchObject({ early: { state: "importing" } }),
    );
    const library = { name: "Trips", path: "/Trips.fcpbundle", events: [event] };
    kit.deps.inventory = async () =>
      event ? ({ ok: true, libraries: [library] } as unknown as FinalCutInventory) : null;
    const lane = createEditingLane(kit.deps);
    await lane.recoverOnLaunch();
    expect(await isThere({ lane })).toEqual({ imported });
  });
});

describe("reading clips", () => {
  test("is parked by a stop, and goes on without a second reading", async () => {
    const { lane, script, said, ask, endRead, until, stateOf } = setUp();
    const runId = await ask();
    await lane.stop(runId, { via: "voice" });
    expect(stateOf(runId)).toBe("interrupted");
    expect(said.at(-1)).toContain("What I read is kept");
    expect(await lane.resume(runId, { via: "voice" })).toEqual({ ok: true, state: "reading" });
    expect(script.reads).toMatchObject([{ stopped: true }]); // the folder has one reader at a time
    endRead({ type: "end", state: "stopped", read: 1, cached: 0, failed: [] });
    await vi.waitFor(() => expect(script.reads).toHaveLength(2));
    expect(stateOf(runId)).toBe("reading");
    endRead();
    await until(runId, "running");
  });

  test("waits for a stopped read of the same folder, whose end removes the folder's temporary files", async () => {
    const { lane, script, ask, endRead } = setUp();
    await lane.stop(await ask(), { via: "voice" });
    const again = await lane.enter(ASKED);
    if (!again.ok) throw new Error(again.why);
    await vi.waitFor(() => expect(lane.status(again.runId)).toMatchObject({ state: "reading" }));
    await new Promise(setImmediate);
    expect(script.reads).toHaveLength(1);
    endRead({ type: "end", state: "stopped", read: 1, cached: 0, failed: [] });
    await vi.waitFor(() => expect(script.reads).toHaveLength(2));
  });

  test.each(["How's it going?", "How is my edit going?"])("%j is answered", async (words) => {
    const { lane, ask, said } = setUp();
    await ask();
    expect(await lane.turn(words, {})).toEqual({ handled: true, kind: "status" });
    expect(said.at(-1)).toContain("Reading 1 of 3 clips on your Mac");
  });

  test.each<[string, StoryReadResult, string]>([
    ["the computer has slept", { state: "interrupted" }, "Carry on?"],
    ["a disk went away", { type: "end", state: "stopped", read: 1, cached: 0, failed: [] }, "disk"],
  ])("is offered again once %s", async (_, end, line) => {
    const { lane, ask, endRead, until, shown, said, stateOf } = setUp();
    const runId = await ask();
    endRead(end);
    await until(runId, "interrupted");
    expect(said.join(" ")).toContain(line);
    expect(shown.at(-1)?.text).toContain("Carry on reading your 3 clips?");
    await lane.cardAction("video-carry-on");
    expect(stateOf(runId)).toBe("reading");
  });

  test("clips of which none could be read are never planned or priced", async () => {
    const { ask, endRead, until, namesOf, said } = setUp();
    const runId = await ask();
    const failed = ["c001", "c002", "c003"].map((id) => ({ id, why: "unreadable" }));
    endRead({ type: "end", state: "done", read: 0, cached: 0, failed });
    await until(runId, "failed");
    expect(namesOf("plan")).toEqual([]);
    expect(said.at(-1)).toBe("I couldn't sort those clips.");
  });

  test("that can't be planned without a connection names the reason", async () => {
    const { said, stateOf, answers, ask, endRead } = setUp();
    answers["plan"] = { ok: false, errors: ["The service could not be reached."] };
    const runId = await ask();
    endRead();
    await vi.waitFor(() => expect(stateOf(runId)).toBe("failed"));
    expect(said.at(-1)).toBe("I couldn't make the film. The service could not be reached.");
  });

  test("says why there is nothing to read", async () => {
    const { lane, script, said, until } = setUp();
    Object.assign(script, { status: "over-cap", line: "That's 2,400 clips." });
    const entered = await lane.enter(ASKED);
    if (!entered.ok) throw new Error(entered.why);
    await until(entered.runId, "blocked");
    expect(said.at(-1)).toBe("That's 2,400 clips.");
  });

  test("asks whether a folder with one long recording is to be edited", async () => {
    const { lane, deps, script, namesOf } = setUp();
    Object.assign(script, { files: script.files.slice(0, 1), durationS: 1800 });
    deps.choose = async () => ({ id: "edit" });
    const entered = await lane.enter(ASKED);
    expect(entered).toMatchObject({ ok: true });
    expect(namesOf("plan")).toMatchObject([{ file: folder("Talk.mov") }]);
  });
});

test.each(["its job failed", "its storyboard's yes could not start it"])(
  "what was paid for a film is kept when %s",
  async (trouble) => {
    const { lane, deps, answers, script, boarded, until, stateOf, namesOf } = setUp();
    const runId = await boarded();
    const starts = trouble === "its job failed";
    if (!starts) answers["start"] = { ok: false, error: "the disk is full" };
    await lane.cardAction("video-story-approve");
    if (starts) lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "network" });
    await until(runId, "failed");
    script.status = "empty"; // their drive is not connected
    await lane.cardAction("video-carry-on");
    expect(stateOf(runId)).toBe("failed");
    script.status = "ok";
    const { resume } = deps.jobs;
    deps.jobs.resume = async () => Promise.reject(new Error("no space left on device"));
    await lane.cardAction("video-carry-on");
    deps.jobs.resume = resume;
    await lane.cardAction("video-carry-on");
    expect(stateOf(runId)).toBe("running");
    expect(namesOf("resume")).toHaveLength(1);
  },
);

test("a paid film whose storyboard waited at a sign-out is offered once its account is back", async () => {
  const { lane, deps, boarded, shown, namesOf } = setUp();
  const runId = await boarded();
  const own = deps.store.here();
  deps.store.here = () => ({ ...own, list: async () => [], load: async () => null });
  await lane.accountChanged();
  deps.store.here = () => own;
  await lane.accountChanged();
  expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
  expect(shown.at(-1)?.text).toContain("Oslo");
  expect(await lane.resume(runId, { via: "click" })).toEqual({ ok: true, state: "running" });
  expect(namesOf("start")).toHaveLength(2);
});

describe("after a quit", () => {
  /** The lane of the next start, over the same saved runs. */
  const restart = async ({ deps }: ReturnType<typeof setUp>) => {
    const lane = createEditingLane(deps);
    return { lane, ...(await lane.recoverOnLaunch()) };
  };

  test.each([
    ["its clips are being read", "ask", "Carry on reading your 3 clips?", "reading"],
    ["its price waits", "priced", "Oslo", "running"],
    ["its storyboard waits", "boarded", "Oslo", "running"],
  ] as const)("a film is offered again while %s", async (_, stage, card, state) => {
    const kit = setUp();
    const runId = await kit[stage]();
    await new Promise(setImmediate); // the last save
    const { lane, interrupted } = await restart(kit);
    expect(interrupted).toEqual([runId]);
    expect(kit.shown.at(-1)?.text).toContain(card);
    expect(await lane.resume(runId, { via: "click" })).toEqual({ ok: true, state });
    expect(kit.namesOf("start")).toHaveLength(stage === "ask" ? 0 : stage === "priced" ? 1 : 2);
  });

  test("a read that switching video editing off has stopped is not offered while it is off", async () => {
    const kit = setUp();
    await kit.ask();
    await kit.lane.disable();
    await new Promise(setImmediate);
    const flags = kit.deps.flags();
    const cards = kit.shown.length;
    kit.deps.flags = () => ({ ...flags, enabled: false });
    await restart(kit);
    expect(kit.shown).toHaveLength(cards);
    kit.deps.flags = () => flags;
    await restart(kit);
    expect(kit.shown.at(-1)?.text).toContain("Carry on reading your 3 clips?");
  });

  test("clips whose disk is not connected yet can be read once it is", async () => {
    const kit = setUp();
    const runId = await kit.ask();
    await new Promise(setImmediate);
    const { lane } = await restart(kit);
    Object.assign(kit.script, { status: "stopped", line: "Please connect the disk." });
    await lane.cardAction("video-carry-on");
    await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state: "interrupted" }));
    expect(kit.said.join(" ")).toContain("Please connect the disk.");
    kit.script.status = "ok";
    await lane.cardAction("video-carry-on");
    await vi.waitFor(() => expect(kit.script.reads).toHaveLength(2));
  });

  test.each([
    ["its movie is there", true, ["Oslo vertical"]],
    ["its movie is not there", false, ["Oslo film", "Oslo vertical"]],
  ])("a film whose first export was under way, when %s", async (_, isThere, exported) => {
    const kit = setUp();
    const offered: string[] = [];
    const operator = (offer: LaneOperator["offer"]) =>
      ({
        offer,
        check: async () => ({ ok: true }),
        isBusy: () => false,
        renderWatch: async ({ dir, name, timeoutMs }) =>
          timeoutMs === 0 && !(isThere && name === "Oslo film")
            ? { status: "unverified" }
            : { status: "verified", file: `${dir}/${name}.mov`, evidence: {} },
      }) as Partial<LaneOperator> as LaneOperator;
    const begun = deferred<void>();
    kit.deps.operator = operator(() => {
      begun.resolve();
      return new Promise(() => {});
    });
    const runId = await kit.boarded();
    await kit.lane.cardAction("video-story-approve");
    const projects = { film: "Oslo film", vertical: "Oslo vertical" };
    kit.written("Oslo (Ottervale).fcpxml", { story: { projects, event: "Oslo" } });
    await kit.until(runId, "waiting-for-you");
    await kit.lane.cardAction("video-import-yes");
    await begun.promise;

    kit.deps.operator = operator(async ({ args }) => {
      offered.push(String(args.project));
      return { status: "ok", why: null, consent: { via: "click" } };
    });
    const { lane } = await restart(kit);
    await lane.resume(runId, { via: "click" });
    await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state: "delivered" }));
    expect(offered).toEqual(exported);
    expect(kit.said.at(-1)).toContain("Oslo film.mov and Oslo vertical.mov");
  });

  test("a film's movies that Final Cut begins late are taken once they are there", async () => {
    const kit = setUp();
    let isThere = false;
    kit.deps.operator = {
      offer: async () => ({ status: "blocked", why: "no-file", consent: { via: "click" } }),
      check: async () => ({ ok: true }),
      isBusy: () => false,
      renderWatch: async ({ dir, name }) =>
        isThere
          ? { status: "verified", file: `${dir}/${name}.mov`, evidence: {} }
          : { status: "unverified" },
    } as Partial<LaneOperator> as LaneOperator;
    const runId = await kit.boarded();
    await kit.lane.cardAction("video-story-approve");
    const projects = { film: "Oslo film", vertical: "Oslo vertical" };
    kit.written("Oslo (Ottervale).fcpxml", { story: { projects, event: "Oslo" } });
    await kit.until(runId, "waiting-for-you");
    await kit.lane.cardAction("video-import-yes");
    await kit.until(runId, "delivered-with-gaps");
    isThere = true;
    await kit.clock.advance(60_000);
    expect(kit.said.slice(-2).join(" ")).toMatch(/Oslo film\.mov.*Oslo vertical\.mov/);
    expect(kit.lane.status(runId)).toMatchObject({ delivery: { gaps: [] } });
  });

  test("the engine's ids still name the same clips", async () => {
    const kit = setUp();
    const runId = await kit.priced();
    await new Promise(setImmediate);
    kit.script.files.unshift(folder("Oslo", "0 new.mov"));
    const { lane } = await restart(kit);
    await lane.resume(runId, { via: "click" });
    const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
    const need = { first: 0, count: 3 };
    const facts = await lane.answerStoryNeed("clip-facts", need, context);
    expect(facts).toMatchObject({ clips: [{ id: "c001", file: folder("Oslo", "a.mov") }, {}, {}] });
  });

  test.each([
    ["is there", ["Oslo film"], "delivered"],
    ["is not in the event of its clips", [], "waiting-for-you"],
    ["is not there", null, "waiting-for-you"],
    ["may be in a library that is closed now", "closed", "delivered-with-gaps"],
  ] as const)("a film that was on its way into Final Cut %s", async (_, projects, state) => {
    const kit = setUp();
    const runId = await kit.boarded();
    await kit.lane.cardAction("video-story-approve");
    kit.services.importEvent = (request) => {
      kit.script.imports.push(request);
      return new Promise(() => {});
    };
    const story = { projects: { film: "Oslo film" }, event: "Oslo" };
    kit.written("Oslo (Ottervale).fcpxml", { story });
    await kit.until(runId, "waiting-for-you");
    await kit.lane.cardAction("video-import-yes");
    await vi.waitFor(() => expect(kit.script.imports).toHaveLength(1));
    const isClosed = projects === "closed";
    const event = { name: "Oslo", projects: isClosed ? [] : projects?.map((name) => ({ name })) };
    const library = { name: "Trips", path: "/Trips.fcpbundle", events: projects ? [event] : [] };
    kit.deps.inventory = async () =>
      ({ ok: true, libraries: isClosed ? [] : [library] }) as unknown as FinalCutInventory;
    const { lane } = await restart(kit);
    await lane.resume(runId, { via: "click" });
    await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state }));
    expect(kit.script.imports).toHaveLength(1);
  });
});
