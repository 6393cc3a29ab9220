import { expect, test, vi } from "vitest";
import { createTaskRig, TASK } from "#dev/test-kit/task-rig.ts";
import { offerJobResume } from "./job-resume.ts";

test.each([true, false])(
  "an unfinished job is picked up once its app can be read, or ended for good (yes: %s)",
  async (yes) => {
    const it = createTaskRig();
    const decline = vi.fn();
    const job = {
      id: "j1",
      task: TASK,
      apps: [it.front.app],
      boxMs: 60_000,
      resumeCardText: "Pick up?",
    };
    it.agent.unfinishedJob = () => ({
      ...job,
      decline,
      inScope: (app) => job.apps.includes(app),
    });
    const readFront = vi.fn(it.deps.readFront).mockRejectedValueOnce(new Error("timeout"));
    const resumed = offerJobResume({ ...it.deps, readFront });
    expect(it.activated).toEqual([]);
    it.answer(yes);
    await it.clock.advance(1500);
    await it.clock.advance(1500);
    expect(it.activated).toEqual(yes ? job.apps : []);
    expect(await resumed).toBe(yes);
    expect([decline.mock.calls.length, it.running()]).toEqual([yes ? 0 : 1, []]);
    const run = { task: TASK, pid: 70, displayId: 2, boxMs: job.boxMs };
    const approval = yes && { ok: true, permits: ["type"] };
    expect(it.approvals.takeJobApproval(run)).toEqual(approval);
  },
);
