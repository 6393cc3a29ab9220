import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createLaneState } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { editorTarget } from "./kept-edit.ts";

const folder = testFolder();

test("the kept edit is no longer the last one once another was delivered elsewhere", () => {
  const lane = createLaneState({ ...scriptLane(folder).deps, openEditor: async () => true });
  const now = lane.deps.clock.now();
  const deliver = (id: string, more: Partial<EditRun>) =>
    lane.runs.set(id, { id, state: "delivered", ...more } as EditRun);
  expect(editorTarget(lane)).toBeNull();
  deliver("kept", { jobId: "a", importStep: "editor", deliveredAt: now - 2000 });
  deliver("older", { jobId: "b", editor: "premiere", deliveredAt: now - 3000 });
  expect(editorTarget(lane)).toEqual({ runId: "kept", recent: true });
  deliver("newer", { jobId: "c", editor: "premiere", deliveredAt: now - 1000 });
  expect(editorTarget(lane)).toEqual({ runId: "kept", recent: true, overtaken: true });
});
