import { expect, test } from "vitest";
import { preparePlanRequests, TASK } from "#dev/test-kit/agent/plan-requests.ts";
import { plansForAccount } from "./for-account.ts";
import { execStart } from "./plans/background-run.ts";

test("a task whose account changes while it is planned is neither shown nor run", async () => {
  const { deps, finish, cards, events, settled } = preparePlanRequests();
  let isCurrent = true;
  const provider = () => {
    isCurrent = false;
    return deps.provider();
  };
  const tied = plansForAccount({ ...deps, provider }, () => isCurrent);
  const takeRunItApproval = () => false;
  const answer = await finish(execStart(TASK, true, null, { ...tied, takeRunItApproval }));
  expect(answer).toEqual({ ok: false, reason: "not-approved" });
  expect(await finish(execStart(TASK, true, null, tied))).toMatchObject({ ok: false });
  expect([cards, events, settled]).toEqual([[], [], ["rejected 0", "rejected 0"]]);
});
