/*
 * Types with real key presses and undoes once, to show that repainting the status line does not
 * split the browser's undo step.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { byId, field } from "../elements.ts";
import { bindThoughts, dropThoughtsSave } from "./thoughts.ts";

test("one undo takes back what was typed at one go, not its last letter", async () => {
  openMainWindow({ ov: { notesSet: async () => ({ ok: true }) } });
  byId("page-notes").hidden = false;
  bindThoughts();
  // Added after bindThoughts, so it runs after takeBox and cancels the save just scheduled.
  field("notes-body").addEventListener("input", dropThoughtsSave); // a slow computer would save in between
  field("notes-body").focus();
  await userEvent.keyboard("Ask Ravi");
  document.execCommand("undo");
  expect(field("notes-body").value).toBe("");
});
