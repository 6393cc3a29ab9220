/*
 * Checks the free read of the clips, from the request to the point where a job starts or the run
 * ends or is parked. scriptFilm supplies a lane with scripted services: a read stays open until
 * endRead ends it, so a test can stop, resume or ask in the middle of one. Most of the checks
 * compare what was told, the state of the run and the number of reads or plans.
 */
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ASKED, scriptFilm } from "#dev/test-kit/video/story-services.ts";
import type { StoryReadResult } from "#main/editing/story/clip-read/index.ts";

const folder = testFolder();

describe("reading clips", () => {
  test("is parked by a stop, and goes on without a second reading", async () => {
    const { lane, script, said, ask, endRead, until, stateOf } = scriptFilm(folder);
    const runId = await ask();
    await lane.stop(runId, { via: "voice" });
    expect(stateOf(runId)).toBe("interrupted");
    expect(said.at(-1)).toContain("What I read is kept");
    expect(await lane.resume(runId, { via: "voice" })).toEqual({ ok: true, state: "reading" });
    // The run says "reading" again at once, but the first reader is still registered until its
    // read is done. The new read waits for that, so there is still one entry here.
    expect(script.reads).toMatchObject([{ stopped: true }]); // the folder has one reader at a time
    endRead({ type: "end", state: "stopped", read: 1, cached: 0, failed: [] });
    await vi.waitFor(() => expect(script.reads).toHaveLength(2));
    expect(stateOf(runId)).toBe("reading");
    // Without an argument the read ends well, and the run goes on to its job.
    endRead();
    await until(runId, "running");
  });

  test("waits for a stopped read of the same folder, whose end removes the folder's temporary files", async () => {
    const { lane, script, ask, endRead } = scriptFilm(folder);
    await lane.stop(await ask(), { via: "voice" });
    const again = await lane.enter(ASKED);
    // Fails early with the reason, and tells TypeScript that runId is there.
    if (!again.ok) throw new Error(again.why);
    await vi.waitFor(() => expect(lane.status(again.runId)).toMatchObject({ state: "reading" }));
    // Lets the waiting promise callbacks run first. Without this turn, a second read that began
    // too soon could be missed by the count below.
    await new Promise(setImmediate);
    expect(script.reads).toHaveLength(1);
    endRead({ type: "end", state: "stopped", read: 1, cached: 0, failed: [] });
    await vi.waitFor(() => expect(script.reads).toHaveLength(2));
  });

  test.each(["How's it going?", "How is my edit going?"])("%j is answered", async (words) => {
    const { lane, ask, said } = scriptFilm(folder);
    await ask();
    expect(await lane.turn(words, {})).toEqual({ handled: true, kind: "status" });
    expect(said.at(-1)).toContain("Reading 1 of 3 clips on your Mac");
  });

  // Both ends park the run and offer to carry on. An "interrupted" read adds no reason of its own,
  // while one that stopped without the user is put down to a missing disk.
  test.each<[string, StoryReadResult, string]>([
    ["the computer has slept", { state: "interrupted" }, "Carry on?"],
    ["a disk went away", { type: "end", state: "stopped", read: 1, cached: 0, failed: [] }, "disk"],
  ])("is offered again once %s", async (_, end, line) => {
    const { lane, ask, endRead, until, shown, said, stateOf } = scriptFilm(folder);
    const runId = await ask();
    endRead(end);
    await until(runId, "interrupted");
    expect(said.join(" ")).toContain(line);
    expect(shown.at(-1)?.text).toContain("Carry on reading your 3 clips?");
    await lane.cardAction("video-carry-on");
    expect(stateOf(runId)).toBe("reading");
  });

  test("clips of which none could be read are never planned or priced", async () => {
    const { ask, endRead, until, namesOf, said } = scriptFilm(folder);
    const runId = await ask();
    // All three clips fail, as many as the pile holds. That makes the run fail although the read
    // itself ended as "done".
    const failed = ["c001", "c002", "c003"].map((id) => ({ id, why: "unreadable" }));
    endRead({ type: "end", state: "done", read: 0, cached: 0, failed });
    await until(runId, "failed");
    expect(namesOf("plan")).toEqual([]);
    expect(said.at(-1)).toBe("I couldn't sort those clips.");
  });

  test("that can't be planned without a connection names the reason", async () => {
    const { said, answers, ask, endRead, until } = scriptFilm(folder);
    // The reason already ends in a full stop, so the sentence expected below has just one.
    answers["plan"] = { ok: false, errors: ["The service could not be reached."] };
    const runId = await ask();
    endRead();
    await until(runId, "failed");
    expect(said.at(-1)).toBe("I couldn't make the film. The service could not be reached.");
  });

  test("says why there is nothing to read", async () => {
    const { lane, script, said, until } = scriptFilm(folder);
    // A pile over the cap is met at intake, before any read, so the run is blocked and the pile's
    // own line is told.
    Object.assign(script, { status: "over-cap", line: "That's 2,400 clips." });
    const entered = await lane.enter(ASKED);
    if (!entered.ok) throw new Error(entered.why);
    await until(entered.runId, "blocked");
    expect(said.at(-1)).toBe("That's 2,400 clips.");
  });

  test("asks whether a folder with one long recording is to be edited", async () => {
    const { lane, deps, script, namesOf } = scriptFilm(folder);
    Object.assign(script, { files: script.files.slice(0, 1), durationS: 1800 });
    // Stands for the user's choice to edit. The recording is then planned as a file of its own and
    // not as a pile to be sorted.
    deps.choose = async () => ({ id: "edit" });
    const entered = await lane.enter(ASKED);
    expect(entered).toMatchObject({ ok: true });
    expect(namesOf("plan")).toMatchObject([{ file: folder("Talk.mov") }]);
  });
});

test("clips that are left out of a film are told of", async () => {
  const { script, ask, said } = scriptFilm(folder);
  const why = "this Mac cannot open this kind of video";
  // The reason "unsupported" is what gets these two counted. They aren't among the 3 clips being
  // read, so both numbers stand in one sentence.
  script.dropped = ["1.mts", "2.mts"].map((file) => ({ file, reason: "unsupported", why }));
  await ask();
  expect(said[0]).toMatch(/^Reading your 3 clips.* I left out 2 clips that I can't use\.$/);
});

test("clips beyond the most that one pick takes are told of", async () => {
  const { ask, said, services, script } = scriptFilm(folder);
  // The pick gets a copy, because keepPile may change the kind of a picked source. The 3 stands
  // for files that the pick didn't take.
  services.pick = async () => ({ ok: true, source: structuredClone(script.source), left: 3 });
  await ask();
  expect(said[0]).toMatch(/^I took the first \d+ files\. .* choose their folder\.$/);
});
