/*
 * Checks where status messages appear, how long they stay and that they get in the way of nothing,
 * by showing them in a real page and measuring its boxes. The window set up by `useSettingsWindow`
 * is shared, so tests that reveal an element or switch pages undo it at their end.
 */
import { expect, test, vi } from "vitest";
import { notice, useSettingsWindow } from "#dev/test-kit/page/settings-window.chromium.ts";
import { type Box, boxesOverlap } from "#page/lib/common/geometry.ts";
import { byId } from "./elements.ts";
import { showSettingsPage } from "./settings-window/pages.ts";
import { clearNotice, showStatus, STATUS_DWELL_MS, STATUS_STICKY_MS } from "./status.ts";

useSettingsWindow();

test("a message fades from the line, moves to the row if too wide, and stays if it has an action", async () => {
  const width = (value: string) => (byId("settings").style.width = value);
  width("900px");
  showStatus("<b>Done</b>");
  expect([byId("set-status").textContent, notice()]).toEqual(["<b>Done</b>", ""]);
  // The fake clock jumps the whole dwell time, after which the line has to be empty.
  await vi.advanceTimersByTimeAsync(STATUS_DWELL_MS);
  expect(byId("set-status").textContent).toBe("");
  width("480px");
  // Too wide for the line at 480 px, so the text goes to the notice row and the line stays empty.
  showStatus("W".repeat(40));
  expect([byId("set-status").textContent, notice()]).toEqual(["", "W".repeat(40)]);
  showStatus("Offline.", { action: { label: "Retry", run() {} } });
  // Names a different notice, so the one with the action must survive this and the longest wait
  // below.
  clearNotice("another");
  await vi.advanceTimersByTimeAsync(STATUS_STICKY_MS);
  expect(notice()).toBe("Offline.");
});

test("a notice that goes by itself does not move the page under the pointer", () => {
  const top = () => byId("set-body").getBoundingClientRect().top;
  const before = top();
  showStatus("Couldn’t open the file.", { kind: "error" });
  expect([notice(), top()]).toEqual(["Couldn’t open the file.", before]);
});

/** The notice, the page, its title and the close button have their own places inside the window. */
function coversNothing(): boolean {
  const box = (id: string): Box => {
    const { x, y, width: w, height: h } = byId(id).getBoundingClientRect();
    return { x, y, w, h };
  };
  const [notice, page, all] = [box("notice"), box("set-body"), box("settings")];
  const others = [page, box("set-title"), box("settings-close")];
  // Compares lower edges: a notice that pushed the page past the window's end would fail here.
  const isInside = [notice, page].every(({ y, h }) => y + h <= all.y + all.h);
  return isInside && !others.some((other) => boxesOverlap(notice, other));
}

test.each([
  ["ask", 6],
  ["notes", 6],
  ["general", 6],
  ["team", 2],
])("a notice covers nothing on the page %s", (page, sentences) => {
  // A narrow window makes the six sentences, 144 characters, wrap.
  byId("settings").style.width = "760px";
  showSettingsPage(page);
  showStatus("Couldn’t open the file. ".repeat(sentences), { kind: "error" });
  expect(coversNothing()).toBe(true);
  showSettingsPage("general");
  byId("settings").style.width = "";
});

test("a notice neither covers nor moves the saved discussions, whose × deletes at once", () => {
  showSettingsPage("notes");
  byId("nt-sessions").hidden = false;
  const top = () => byId("set-body").getBoundingClientRect().top;
  const before = top();
  showStatus("Couldn’t open the file.", { kind: "error" });
  // An unchanged top means a click already aimed at an × still hits the same discussion.
  expect([top(), coversNothing()]).toEqual([before, true]);
  byId("nt-sessions").hidden = true;
  showSettingsPage("general");
});
