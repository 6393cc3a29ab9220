/*
 * Runs scripted jobs whose engine asks for a choice of cutaways, and follows that choice from the
 * gate to the facts sent back. propose starts a job with one such need and waits for its first
 * end: a gate when the cutaways can be shown, job-done when they can't. told picks the choices out
 * of the steps the engine has seen, which shows what was really sent.
 */
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs } from "#dev/test-kit/video/scripted-jobs.ts";
import type { Need, StepRequest } from "#main/shared/video-wire.ts";

const folder = testFolder();

describe("proposed cutaways", () => {
  const id = "f".repeat(32);
  const set_hash = `sha256:${"c".repeat(64)}`;
  // The line break in said comes out as a space in the job's status, as "the boat" in the first
  // test.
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
    const rig = createTestJobs(folder, { price: 3, needs: [choice] });
    const jobId = await rig.started(3, { broll: { roots: [], clips: [] } });
    return { ...rig, jobId, end: await rig.ended() };
  };
  const told = (seen: readonly StepRequest[]) =>
    seen.flatMap(({ facts }) => (facts?.broll_choices ? [facts.broll_choices] : []));

  test("wait for the user's answer to that very set, and none is an answer", async () => {
    const { runner, seen, events, jobId, end } = await propose([cutaway]);
    expect(end).toMatchObject({ type: "job-gate", gate: "broll" });
    expect(await runner.status(jobId)).toMatchObject({
      job: { status: "waiting", broll: { set_hash, proposals: [{ said: "the boat" }] } },
    });
    const answer = { jobId, set_hash, accept: [], via: "click" } as const;
    // The first names another set, the second a cutaway that was not proposed. The rest of the
    // answer is valid, so the changed field alone causes the refusal.
    for (const wrong of [{ set_hash: "other" }, { accept: ["B2"] }]) {
      expect(await runner.brollAnswer({ ...answer, ...wrong })).toMatchObject({ ok: false });
    }
    expect(told(seen)).toEqual([]);
    expect(await runner.brollAnswer(answer)).toEqual({ ok: true, jobId, accepted: 0 });
    await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ type: "job-done" }));
    expect(told(seen)).toEqual([{ [id]: { set_hash, accept: [] } }]);
    // noBroll tells that there was nothing to choose from, so accepting none of a shown set must
    // not set it.
    expect(await runner.status(jobId)).not.toMatchObject({ job: { noBroll: true } });
  });

  test("are asked about again when the engine proposes others under the same id", async () => {
    const { runner, engine, events, jobId } = await propose([cutaway]);
    const step = engine.step.bind(engine);
    const others = `sha256:${"d".repeat(64)}`;
    engine.step = async (given, ...rest) => {
      const answer = await step(given, ...rest);
      const [choice] = Object.values((given as StepRequest).facts?.broll_choices ?? {});
      // Only a step that carries the first set's answer gets new proposals. Other steps pass
      // through, so the job isn't asked in a loop.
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
    // Leaves out the first gate, which came before the answer, and then job-start and the stage
    // events. A lone gate means that the job waits again and has not ended.
    const gates = () => events.slice(before).filter(({ type }) => /^job-(?!start)/.test(type));
    await vi.waitFor(() => expect(gates()).toMatchObject([{ type: "job-gate", gate: "broll" }]));
    expect(await runner.status(jobId)).toMatchObject({ job: { broll: { set_hash: others } } });
  });

  test("that can't be shown don't hold the job up", async () => {
    // With this id the engine gets an empty accept without a gate, and the job ends with noBroll.
    const { runner, jobId, seen, end } = await propose([{ ...cutaway, id: "../1" }]);
    expect(end).toMatchObject({ type: "job-done" });
    expect(await runner.status(jobId)).toMatchObject({ job: { noBroll: true } });
    expect(told(seen)).toEqual([{ [id]: { set_hash, accept: [] } }]);
  });
});
