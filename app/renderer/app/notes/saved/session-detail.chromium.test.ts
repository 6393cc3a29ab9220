import { expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "../../settings.css";
import "../notes.css";
import { byId } from "../../elements.ts";
import { ntSessionDetail } from "./session-detail.ts";

const record = {
  id: "budget",
  title: "Budget",
  createdAt: "2026-12-29T09:00:00.000Z",
  aiNotes: "",
  notes: "",
  exchanges: [],
  transcript: Array.from({ length: 200 }, (_, at) => ({
    channel: "them",
    speaker: "Speaker 2",
    text: `Line ${at}.`,
  })),
};

test.each(["Enter", "Escape"])(
  "a reader keeps their place in a saved discussion: %s",
  async (key) => {
    document.body.className = "ot";
    openMainWindow({
      ov: { sessionLoad: async () => structuredClone(record), ntRenameSpeaker: async () => true },
    });
    byId("settings").style.height = "640px";
    byId("set-body").parentElement?.setAttribute("data-shown", "notes");
    for (const id of ["page-notes", "nt-sessions"]) byId(id).hidden = false;
    byId("nt-thoughts").hidden = true;
    await ntSessionDetail("budget", () => {});
    const pane = byId("nt-sessions");
    const line = () =>
      [...pane.querySelectorAll(".tx")].find(({ textContent }) =>
        textContent.includes("Line 100."),
      );
    const read = line();
    read?.scrollIntoView({ block: "center" });
    read?.querySelector(".who")?.dispatchEvent(new MouseEvent("dblclick"));
    const input = pane.querySelector<HTMLInputElement>(".nt-rename");
    if (input) input.value = "Ana";
    input?.dispatchEvent(new KeyboardEvent("keydown", { key }));
    await vi.waitUntil(() => pane.querySelector(".nt-rename") === null);
    const [{ top = 0, bottom = 0 } = {}, view] = [
      line()?.getBoundingClientRect(),
      pane.getBoundingClientRect(),
    ];
    expect(top >= view.top && bottom <= view.bottom).toBe(true);
  },
);
