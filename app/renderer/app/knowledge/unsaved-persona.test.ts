import { beforeEach, expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { byId, field } from "../elements.ts";
import { flushCommits, hasUnsaved } from "../saving/index.ts";
import { bindPersonaForm, refreshPersonaForm } from "./persona-form.ts";

const persona = { dir: "/p", fileCount: 1, bytes: 20, truncated: false, files: ["a.md"] };
const saved = { form: { always: "Use metric units." }, inUse: true, styles: [] };
const ov = {
  on: () => {},
  sessionEpoch: async () => 1,
  personaStatus: vi.fn(async () => persona),
  personaForm: vi.fn(async () => saved),
  personaSaveForm: vi.fn(async (_form: object) => ({ ok: true, empty: false })),
};
const note = () => byId("persona-note").textContent;

function type(text: string): void {
  field("persona-never").value = text;
  byId("persona-never").dispatchEvent(new Event("input"));
}

beforeEach(() => {
  vi.clearAllMocks();
  openMainWindow({ ov });
  bindPersonaForm();
});

test("words that have not been saved are not said to be in use", async () => {
  await refreshPersonaForm();
  expect(note()).toBe("In use. Moxel reads this before every answer.");
  type("Make no jokes.");
  expect.soft(note()).not.toContain("Moxel reads this");
  byId("persona-save").click();
  await vi.waitFor(() => expect(note()).toContain("Saved. Moxel reads this"));
  type("Make no jokes, and no rhymes.");
  expect(note()).not.toContain("Saved.");
});

test("leaving the window replaces a folder of notes only once Save has been pressed", async () => {
  ov.personaForm.mockResolvedValueOnce({ ...saved, inUse: false });
  await refreshPersonaForm();
  type("Make no jokes.");
  await flushCommits();
  expect(ov.personaSaveForm).not.toHaveBeenCalled();

  byId("persona-save").click();
  type("Make no jokes, and no rhymes."); // while the first text is being saved
  await flushCommits();
  expect(ov.personaSaveForm.mock.lastCall).toMatchObject([
    { never: "Make no jokes, and no rhymes." },
  ]);
  expect(hasUnsaved()).toBe(false);
});
