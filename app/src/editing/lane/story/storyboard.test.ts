import { mkdirSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { partOf } from "#dev/test-kit/video/editing-lane.ts";
import { BOARD, hashOf, scriptFilm } from "#dev/test-kit/video/story-services.ts";
import { deferred } from "#main/shared/async.ts";

const folder = testFolder();

describe("a storyboard", () => {
  test("that was changed needs a yes of its own", async () => {
    const { lane, answers, boarded, namesOf, said } = scriptFilm(folder);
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
    const { lane, boarded, namesOf } = scriptFilm(folder);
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
    const { lane, saved, clock, boarded, namesOf } = scriptFilm(folder);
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
    const { lane, saved, clock, boarded, namesOf } = scriptFilm(folder);
    const project = "Talk (Ottervale r1)";
    const edit = { state: "delivered", jobId: "job-0", deliveredAt: clock.now(), lang: "en" };
    saved.set("edit-1-1", { id: "edit-1-1", ...edit, delivery: { gaps: [], project } });
    await lane.recoverOnLaunch();
    await boarded();
    await lane.typedChange("remove the captions", { front: project, finalCutFront: true });
    expect([namesOf("storyOps"), namesOf("revise")]).toMatchObject([[], [{ jobId: "job-0" }]]);
  });

  test("is neither changed nor approved while the other is being answered", async () => {
    const { lane, deps, boarded } = scriptFilm(folder);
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
    const { lane, deps, said, boarded, namesOf } = scriptFilm(folder);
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
    const { lane, clock, said, boarded, stateOf } = scriptFilm(folder);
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
    const { lane, deps, boarded, stateOf } = scriptFilm(folder);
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
    const { lane, said, shown, boarded, stateOf } = scriptFilm(folder);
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
    const { lane, said, boarded, stateOf } = scriptFilm(folder);
    const runId = await boarded();
    expect(await lane.answer("Okay, not now.", {})).toEqual({ handled: true });
    expect(stateOf(runId)).toBe("awaiting-storyboard");
    expect(said.at(-1)).toBe("The storyboard for “Oslo” is ready on screen.");
    await lane.cardAction("video-story-approve");
    expect(stateOf(runId)).toBe("running");
  });

  test("offers the next story after the last one again", async () => {
    const { lane, boarded, namesOf } = scriptFilm(folder);
    await boarded();
    await lane.cardAction("video-story-another");
    const ops = [{ op: "use_candidate", id: "p1" }];
    expect(namesOf("storyOps")).toEqual([{ jobId: "job-1", ops, via: "click" }]);
  });

  test.each([
    { stories: ["p1", "p2"], isOffered: true },
    { stories: ["p2"], isOffered: false },
  ])("offers another story only when the clips gave one: $stories", async (given) => {
    const { boarded, shown } = scriptFilm(folder, given);
    await boarded();
    const ids = shown.at(-1)?.ids;
    expect(ids).toContain("video-story-approve");
    expect(ids?.includes("video-story-another")).toBe(given.isOffered);
  });

  test("shows the pictures that were drawn on this computer, and not those of another film of the clips", async () => {
    const { lane, services, saved, boarded } = scriptFilm(folder);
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
