import { gzipSync } from "node:zlib";
import { basename } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import { ASKED, BOARD, hashOf, PRICE, scriptFilm } from "#dev/test-kit/video/story-services.ts";
import type { FinalCutInventory } from "#main/editing/fcp/inventory/index.ts";
import type { StorySong } from "#main/editing/story/services.ts";
import { createAttestations } from "#main/editing/story/song-source/index.ts";

const folder = testFolder();

test("a film is paid for by a yes to its price, made after a yes to its storyboard, and then imported", async () => {
  const kit = scriptFilm(folder);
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

test("a film of the folder “24/12 Oslo” has a name that its movie can have, too", async () => {
  const { script, priced, namesOf } = scriptFilm(folder);
  script.source.label = "24:12 Oslo";
  await priced();
  expect(namesOf("plan")).toMatchObject([{ story: "24-12 Oslo" }]);
});

test.each(["DCIM", "Holiday.app"])("a film can be made of the folder “%s”", async (label) => {
  const { script, priced, saved } = scriptFilm(folder);
  script.source.label = label;
  const runId = await priced();
  expect(saved.get(runId)).toMatchObject({
    name: label,
    outDir: expect.stringContaining(`${label} clips`),
  });
});

test("a further film of the same clips has a folder of its own, where its movie's name is free", async () => {
  const { lane, saved, ask } = scriptFilm(folder);
  const first = await ask();
  const second = await lane.enter(ASKED);
  expect(second.ok && second.runId).toBeTruthy();
  const folders = [...saved.values()].map((run) => basename(String(run["outDir"])));
  expect([first !== "", folders]).toEqual([true, ["Oslo", "Oslo 2"]]);
});

test("a change to a delivered film works from the film's own clips", async () => {
  const kit = scriptFilm(folder);
  const { lane, answers, script, until, imported } = kit;
  const runId = await kit.boarded();
  await lane.cardAction("video-story-approve");
  const story = { projects: { film: "Oslo film" }, event: "Oslo" };
  await imported(runId, "Oslo (Ottervale).fcpxml", { story });
  await until(runId, "delivered");

  answers["revise"] = { ok: true, plan: { changes: ["film"], budget: 3 } };
  const change = await kit.changed(runId, "make it shorter");
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  kit.saved.delete(runId); // as once it is old
  const { lane: later } = await kit.restart();
  for (const asked of [lane, later]) {
    const facts = await asked.answerStoryNeed("clip-facts", { first: 0, count: 3 }, context);
    expect(facts).toMatchObject({ clips: [{ id: "c001" }, {}, {}] });
  }
  const file = await imported(change, "Oslo (Ottervale r2).fcpxml", {
    story: { ...story, revision: 2 },
  });
  await until(change, "delivered");
  expect(script.imports.at(-1)).toMatchObject({ file, event: "Oslo" });
});

test("a song that the user chose is kept as theirs, and named beside the finished film", async () => {
  const { lane, answers, services, shown, boarded, until, changed, imported } = scriptFilm(folder);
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
  await imported(runId, "Oslo (Ottervale).fcpxml", { story: { projects: {}, event: "Oslo" } });
  await until(runId, "delivered");
  const note = "This film uses “Rain”, which you told me you own or license.";
  expect(shown.at(-1)?.text).toContain(note);

  answers["revise"] = { ok: true, plan: { changes: ["film"], budget: 3 } };
  const change = await changed(runId, "make it shorter");
  await imported(change, "Oslo (Ottervale r2).fcpxml", {
    story: { projects: {}, event: "Oslo" },
    storyboard,
  });
  await until(change, "delivered");
  expect(shown.at(-1)?.text).toContain(note);
});

test("clips are only sorted, for nothing, when the film costs too much", async () => {
  const kit = scriptFilm(folder);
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
  const { lane, clock, services, boarded, until, said, imported } = scriptFilm(folder);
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
  await imported(runId, "Oslo (Ottervale).fcpxml", {
    story: { projects: { film: "Oslo film" }, event: "Oslo" },
  });
  await until(runId, "delivered");
  await clock.advance(0);
  expect(said.join(" ")).toContain("Custom LUT");
});

test.each(["its job failed", "its storyboard's yes could not start it"])(
  "what was paid for a film is kept when %s",
  async (trouble) => {
    const { lane, deps, answers, script, boarded, until, stateOf, namesOf } = scriptFilm(folder);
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
  const { lane, deps, boarded, shown, namesOf } = scriptFilm(folder);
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
  test.each([
    ["its clips are being read", "ask", "Carry on reading your 3 clips?", "reading"],
    ["its price waits", "priced", "Oslo", "running"],
    ["its storyboard waits", "boarded", "Oslo", "running"],
  ] as const)("a film is offered again while %s", async (_, stage, card, state) => {
    const kit = scriptFilm(folder);
    const runId = await kit[stage]();
    const { lane, interrupted } = await kit.restart();
    expect(interrupted).toEqual([runId]);
    expect(kit.shown.at(-1)?.text).toContain(card);
    expect(await lane.resume(runId, { via: "click" })).toEqual({ ok: true, state });
    expect(kit.namesOf("start")).toHaveLength(stage === "ask" ? 0 : stage === "priced" ? 1 : 2);
  });

  test("a read that switching video editing off has stopped is not offered while it is off", async () => {
    const kit = scriptFilm(folder);
    await kit.ask();
    await kit.lane.disable();
    await new Promise(setImmediate);
    const flags = kit.deps.flags();
    const cards = kit.shown.length;
    kit.deps.flags = () => ({ ...flags, enabled: false });
    await kit.restart();
    expect(kit.shown).toHaveLength(cards);
    kit.deps.flags = () => flags;
    await kit.restart();
    expect(kit.shown.at(-1)?.text).toContain("Carry on reading your 3 clips?");
  });

  test("clips whose disk is not connected yet can be read once it is", async () => {
    const kit = scriptFilm(folder);
    const runId = await kit.ask();
    const { lane } = await kit.restart();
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
    const kit = scriptFilm(folder);
    const { operator, offers, offered } = scriptOperator();
    kit.deps.operator = {
      ...operator,
      renderWatch: async (ask) =>
        ask.timeoutMs === 0 && !(isThere && ask.name === "Oslo film")
          ? { status: "unverified" }
          : operator.renderWatch(ask),
    };
    const runId = await kit.boarded();
    await kit.lane.cardAction("video-story-approve");
    const projects = { film: "Oslo film", vertical: "Oslo vertical" };
    await kit.imported(runId, "Oslo.fcpxml", { story: { projects, event: "Oslo" } });
    await offered(1);

    const { lane } = await kit.restart();
    await lane.resume(runId, { via: "click" });
    for (const at of exported.keys())
      (await offered(at + 2)).end({ status: "ok", consent: { via: "click" } });
    await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state: "delivered" }));
    expect(offers.slice(1).map(({ need }) => need.args.project)).toEqual(exported);
    expect(kit.said.at(-1)).toContain("Oslo film.mov and Oslo vertical.mov");
  });

  test("the engine's ids still name the same clips", async () => {
    const kit = scriptFilm(folder);
    const runId = await kit.priced();
    kit.script.files.unshift(folder("Oslo", "0 new.mov"));
    const { lane } = await kit.restart();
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
    const kit = scriptFilm(folder);
    const runId = await kit.boarded();
    await kit.lane.cardAction("video-story-approve");
    kit.services.importEvent = (request) => {
      kit.script.imports.push(request);
      return new Promise(() => {});
    };
    const story = { projects: { film: "Oslo film" }, event: "Oslo" };
    await kit.imported(runId, "Oslo (Ottervale).fcpxml", { story });
    await vi.waitFor(() => expect(kit.script.imports).toHaveLength(1));
    const isClosed = projects === "closed";
    const event = { name: "Oslo", projects: isClosed ? [] : projects?.map((name) => ({ name })) };
    const library = { name: "Trips", path: "/Trips.fcpbundle", events: projects ? [event] : [] };
    kit.deps.inventory = async () =>
      ({ ok: true, libraries: isClosed ? [] : [library] }) as unknown as FinalCutInventory;
    const { lane } = await kit.restart();
    await lane.resume(runId, { via: "click" });
    await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state }));
    expect(kit.script.imports).toHaveLength(1);
  });
});
