import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs } from "#dev/test-kit/video/scripted-jobs.ts";
import type { StepRequest } from "#main/shared/video-wire.ts";

const folder = testFolder();

test("an unanswered question about money ends the job without spending", async () => {
  const rig = createTestJobs(folder);
  const jobId = await rig.started(2);
  await vi.waitFor(() => expect(rig.events.at(-1)?.type).toBe("budget-question"));
  rig.runner.budgetAnswer({ jobId, approved: false });
  expect(await rig.ended()).toMatchObject({ type: "job-stopped", reason: "budget" });
  expect([rig.spent(), rig.results()]).toEqual([0, []]);
});

test("a question about money can be answered as soon as it is told", async () => {
  const answers: unknown[] = [];
  const rig = createTestJobs(folder, {
    deps: {
      emit(event) {
        rig.events.push(event);
        if (event.type !== "budget-question") return;
        answers.push(rig.runner.budgetAnswer({ jobId: event.jobId, approved: false }));
      },
    },
  });
  await rig.started(2);
  expect(await rig.ended()).toMatchObject({ type: "job-stopped", reason: "budget" });
  expect(answers).toEqual([{ ok: true }]);
});

test("a yes to more allows that much, whatever the job spent before", async () => {
  const rig = createTestJobs(folder);
  const { engine } = rig;
  const jobId = await rig.planned();
  let spent = 10;
  engine.step = async (given) => {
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
