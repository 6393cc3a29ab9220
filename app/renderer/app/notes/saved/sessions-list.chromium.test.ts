import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { byId } from "../../elements.ts";
import { blankDiscussion, notes } from "../state.ts";
import { renderNtSessions } from "./sessions-list.ts";
import { forgetDeleted } from "./undo-delete.ts";

const speakers = ["Speaker 2", "Speaker 3"];
const records = ["Budget", "Harbour", "Sails"].map((title) => ({
  id: title,
  title,
  createdAt: "2026-12-29T09:00:00.000Z",
  aiNotes: "",
  notes: "",
  exchanges: [],
  transcript: speakers.map((speaker) => ({ channel: "them", speaker, text: "Hello." })),
}));

test("the keyboard keeps its place in the list, and in a discussion whose speaker gets a name", async () => {
  const ov = {
    sessionList: async () => records,
    sessionLoad: async (id: string) => structuredClone(records.find((it) => it.id === id)),
    async ntRenameSpeaker(id: string, from: string, to: string) {
      for (const turn of records.find((it) => it.id === id)?.transcript ?? [])
        if (turn.speaker === from) turn.speaker = to;
      return true;
    },
    sessionDelete: async (id: string) =>
      records.splice(
        records.findIndex((it) => it.id === id),
        1,
      ).length > 0,
  };
  openMainWindow({ ov });
  for (const id of ["page-notes", "nt-sessions"]) byId(id).hidden = false;
  onTestFinished(forgetDeleted); // or its timer outlives the page
  notes.held = blankDiscussion();
  await renderNtSessions();
  const focused = () => {
    const { activeElement: it } = document;
    return it === document.body ? "" : (it?.getAttribute("aria-label") ?? it?.textContent);
  };
  const press = (keys: string, next: string) =>
    userEvent.keyboard(keys).then(() => vi.waitFor(() => expect(focused()).toContain(next)));

  const rows = byId("nt-sessions").querySelectorAll<HTMLElement>(".nt-open");
  rows[1]?.focus();
  await press("{Enter}", "All discussions");
  await press("{Tab}{Tab}{Tab}{Tab}", "Rename Speaker 3");
  await press("{Enter}", "New name for Speaker 3");
  await press("Ben{Enter}", "Rename Ben");
  await press("{Enter}{Escape}", "Rename Ben");
  await press("{Shift>}{Tab}{Tab}{Tab}{Tab}{/Shift}{Enter}", "Harbour");
  await press("{Tab}{Tab}{Enter}", "Sails"); // its title: another Return deletes nothing
  expect(records.map(({ title }) => title)).toEqual(["Budget", "Sails"]);
});
