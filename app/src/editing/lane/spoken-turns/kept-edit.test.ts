import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { doneCard } from "#main/editing/cards/index.ts";
import { cardAction } from "../cards/card-action.ts";
import { createLaneState } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { editorTarget, showInEditor } from "./kept-edit.ts";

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
  const project = "Boats & tea (Ottervale r1)";
  deliver("boats", { jobId: "d", importStep: "editor", deliveredAt: now - 4000, project });
  expect(editorTarget(lane, "make my boats video shorter")).toEqual({
    runId: "boats",
    recent: true,
    named: true,
  });
});

test("a change goes to no kept edit when its words name one that was delivered elsewhere", () => {
  const lane = createLaneState({ ...scriptLane(folder).deps, openEditor: async () => true });
  const now = lane.deps.clock.now();
  const deliver = (id: string, ago: number, more: Partial<EditRun>) => {
    const project = `${id} (Ottervale r1)`;
    const run = { id, state: "delivered", jobId: id, deliveredAt: now - ago, project, ...more };
    lane.runs.set(id, run as EditRun);
  };
  deliver("Knots", 1000, { importStep: "editor" });
  deliver("Boats", 2000, { editor: "premiere" });
  expect(editorTarget(lane, "make it shorter")).toEqual({ runId: "Knots", recent: true });
  expect(editorTarget(lane, "make my boats video shorter")).toMatchObject({ overtaken: true });
  deliver("Boats at sea", 3000, { importStep: "editor" });
  expect(editorTarget(lane, "make my boats video shorter")).toMatchObject({ overtaken: true });
  expect(editorTarget(lane, "make my sea video shorter")).toEqual({
    runId: "Boats at sea",
    recent: true,
    named: true,
  });
});

test.each([
  { name: "the Edit Studio", flags: { studio: false }, error: "studio-off", line: "Edit Studio" },
  { name: "video editing", flags: { enabled: false }, error: "off", line: "Video editing" },
])("a tap on “Show the edit” tells that $name is switched off", async ({ flags, error, line }) => {
  const { deps, said } = scriptLane(folder);
  const all = { ...deps.flags(), studio: true, ...flags };
  const lane = createLaneState({ ...deps, openEditor: async () => false, flags: () => all });
  const kept = { id: "kept", jobId: "a", importStep: "editor", state: "delivered" } as EditRun;
  lane.runs.set("kept", kept);
  const card = doneCard({ project: "Talk", inEditor: true });
  lane.cards = [{ runId: "kept", kind: "done-editor", card, hash: null }];
  await cardAction(lane, "video-show-edit");
  expect(said).toEqual([expect.stringContaining(`${line} is switched off`)]);
  expect(await showInEditor(lane, "kept")).toEqual({ ok: false, error });
});

test("an edit that was changed meanwhile opens as it is now", async () => {
  const opened: string[] = [];
  const openEditor = async (id: string) => opened.push(id) > 0;
  const lane = createLaneState({ ...scriptLane(folder).deps, openEditor });
  for (const revision of [1, 2]) {
    const run = { id: `v${revision}`, jobId: "a", revision, importStep: "editor" };
    lane.runs.set(run.id, { ...run, state: "delivered" } as EditRun);
  }
  await showInEditor(lane, "v1");
  expect(opened).toEqual(["v2"]);
});
