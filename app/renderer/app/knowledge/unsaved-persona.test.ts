import { expect, test, vi } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import markup from "../../index.html?raw";
import { byId, field } from "../elements.ts";
import { bindPersonaForm, refreshPersonaForm } from "./persona-form.ts";

const persona = { dir: "/p", fileCount: 1, bytes: 20, truncated: false, files: ["a.md"] };
const ov = {
  on: () => {},
  sessionEpoch: async () => 1,
  personaStatus: async () => persona,
  personaForm: async () => ({ form: { always: "Use metric units." }, inUse: true, styles: [] }),
  personaSaveForm: async () => ({ ok: true, empty: false }),
};

test("words that have not been saved are not said to be in use", async () => {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  Object.assign(window, { ov } as unknown as MainSurfaces);
  const type = (text: string) => {
    field("persona-never").value = text;
    byId("persona-never").dispatchEvent(new Event("input"));
  };
  const note = () => byId("persona-note").textContent;
  bindPersonaForm();
  await refreshPersonaForm();
  expect(note()).toBe("In use. Moxel reads this before every answer.");
  type("Make no jokes.");
  expect.soft(note()).not.toContain("Moxel reads this");
  byId("persona-save").click();
  await vi.waitFor(() => expect(note()).toContain("Saved. Moxel reads this"));
  type("Make no jokes, and no rhymes.");
  expect(note()).not.toContain("Saved.");
});
