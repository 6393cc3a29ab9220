import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import markup from "../../index.html?raw";
import { byId, field } from "../elements.ts";
import { bindThoughts, dropThoughtsSave } from "./thoughts.ts";

test("one undo takes back what was typed at one go, not its last letter", async () => {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  byId("page-notes").hidden = false;
  Object.assign(window, { ov: { notesSet: async () => ({ ok: true }) } });
  bindThoughts();
  field("notes-body").addEventListener("input", dropThoughtsSave); // a slow computer would save in between
  field("notes-body").focus();
  await userEvent.keyboard("Ask Ravi");
  document.execCommand("undo");
  expect(field("notes-body").value).toBe("");
});
