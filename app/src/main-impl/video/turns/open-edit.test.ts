import { expect, test } from "vitest";
import { standInEditing } from "#dev/test-kit/routing-rig.ts";
import { openEdit } from "./open-edit.ts";

test("a typed turn gets the switched-off editor's line without hearing it", async () => {
  const editing = standInEditing({
    keptInEditor: () => true,
    editorTarget: () => ({ runId: "r1", recent: true }),
    showInEditor: async () => ({ ok: false }),
  });
  const deps = { editing, isStudioAllowed: () => false };
  for (const isTried of [false, true])
    expect(await openEdit("open my last edit", deps, { isTried })).toBe("editorOffOpen");
  expect(editing.calls).toEqual([]);
});
