/*
 * Exercises the settings window in a real browser, because several checks need true layout, focus
 * and running animations. The kit's push plays an event from the main process, edit changes a
 * field, and settle lets pending work finish. The outcome is then read from the page, from the
 * saves in sent() and from the calls to ov.sideSet, where true opens and false closes. Tests that
 * show or add a pill put the page back at their end.
 */
import { expect, test } from "vitest";
import { push } from "#dev/test-kit/page/main-window.chromium.ts";
import {
  edit,
  holdNextSave,
  ov,
  sent,
  settle,
  useSettingsWindow,
} from "#dev/test-kit/page/settings-window.chromium.ts";
import { createStopPill } from "#page/lib/moxel/audio/tts-sink/stop-pill.ts";
import { byId, field, rowOf } from "../elements.ts";
import { applyVideoEditing } from "./build-gates.ts";
import { showSettingsPage } from "./pages.ts";

useSettingsWindow();

test("closing waits for the last edit, and a new open request cancels the close", async () => {
  // Keeps the save pending until release() is called, which holds the close at its flushCommits
  // step.
  const release = holdNextSave();
  edit("resume", "Beekeeper");
  push("settings:close");
  await settle();
  // The edit has been sent, but the window has not been told to close, since the save is still
  // unanswered.
  expect([sent(), ov.sideSet.mock.calls]).toEqual([[{ resume: "Beekeeper" }], []]);
  push("nativeBar:openSettings");
  // The close now resumes and finds that the opening counter has moved on, so it returns before
  // sideSet(false). Only the call from the open request remains.
  release();
  await settle();
  expect(ov.sideSet.mock.calls).toEqual([[true]]);
});

test("while Moxel speaks, the wave moves only in an open window", async () => {
  createStopPill(document, () => {}).show();
  const moves = () =>
    document.getAnimations().filter(({ playState, effect }) => {
      // Keeps only running animations inside the wave, so other motion on the page does not affect
      // the count.
      const target = effect instanceof KeyframeEffect ? effect.target : null;
      return playState === "running" && target?.closest(".tts-wave");
    }).length;
  push("nativeBar:openSettings");
  expect(moves()).toBe(3);
  push("settings:close");
  // closeSettingsWindow awaits its saves before it marks the window closed, so the wave stops only
  // after this wait.
  await settle();
  expect(moves()).toBe(0);
  byId("tts-pill").remove();
});

test("Escape stops a dictation together with the window", async () => {
  // The Escape handler stops a dictation only if this pill is visible.
  byId("dictation-pill").hidden = false;
  document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
  );
  await settle();
  expect([ov.dictationStop.mock.calls.length, ov.sideSet.mock.calls]).toEqual([1, [[false]]]);
  byId("dictation-pill").hidden = true;
});

test("the smallest window shows every colour, and the focused tab clear of the list's faded end", () => {
  Object.assign(byId("settings").style, { width: "760px", height: "520px" });
  showSettingsPage("moxel");
  const box = (element: Element | null) => element?.getBoundingClientRect() ?? new DOMRect();
  const colours = byId("moxel-skin");
  // The last colour must end within its own row of colours, and that row short of the surrounding
  // card's edge.
  expect(box(colours.lastElementChild).right).toBeLessThanOrEqual(box(colours).right);
  expect(box(colours).right).toBeLessThan(box(colours.closest(".ot-rows")).right);
  const fadePx = 16;
  byId("tab-agent").focus();
  // Being inside the list is not enough: the lowest 16 px fade out, so a tab ending there would be
  // hard to read.
  expect(box(byId("tab-agent")).bottom).toBeLessThanOrEqual(box(byId("set-tabs")).bottom - fadePx);
});

test("video editing shows only where this run has it, and its page is left when it does not", () => {
  const seen = () => [byId("tab-video").hidden, byId("persona-role").getAttribute("placeholder")];
  applyVideoEditing({ videoEditing: true });
  showSettingsPage("video");
  expect(seen()).toEqual([false, "For example: video editor"]);
  // An absent videoEditing counts as false. The Video tab is hidden while selected, which makes
  // applyVideoEditing show the opening page, here General.
  applyVideoEditing({});
  expect(seen()).toEqual([true, "For example: product manager"]);
  expect([byId("page-video").hidden, byId("set-title").textContent]).toEqual([true, "General"]);
});

test("a list box offers no hidden choice, and Escape closes it but not the window", async () => {
  showSettingsPage("voice");
  const [trigger, menu] = [
    rowOf("cleanup-level").querySelector("button"),
    byId("cleanup-level-listbox"),
  ];
  expect(trigger?.textContent).toBe("None");
  trigger?.click();
  // textContent joins the choices without spaces. None is the current value, yet it is not among
  // those offered.
  expect(menu.textContent).toBe("LightMediumHigh");
  // Looks up the focused element for every key, because opening and closing the list moves the
  // focus.
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
    );
  press("Escape");
  await settle();
  expect([menu.hidden, ov.sideSet.mock.calls]).toEqual([true, []]);
  // The first ArrowDown opens the list and End goes to High, the last choice. The next ArrowDown
  // has nowhere further to go, so Enter picks High.
  for (const key of ["ArrowDown", "End", "ArrowDown", "Enter"]) press(key);
  await settle();
  expect([sent(), trigger?.textContent]).toEqual([[{ dictationCleanupLevel: "high" }], "High"]);
  // Typing "me" finds Medium by its name. The trigger shows it at once, without waiting for the
  // save.
  for (const key of ["ArrowDown", "m", "e", "Enter"]) press(key);
  expect(trigger?.textContent).toBe("Medium");
});

test("a long list scrolls by itself, and stays in the window with the row that opened it", () => {
  Object.assign(byId("settings").style, { width: "760px", height: "520px" });
  showSettingsPage("voice");
  // Numbered from 0, so the last of the 42 is Language 41, which End must reach.
  const languages = Array.from({ length: 42 }, (_, i) => new Option(`Language ${i}`));
  field("moxel-language").append(...languages);
  const trigger = rowOf("moxel-language").querySelector("button") ?? expect.fail("No button");
  trigger.click();
  const press = new KeyboardEvent("keydown", { key: "End", bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(press);
  expect(document.activeElement?.textContent).toBe("Language 41");
  const page = byId("set-body").getBoundingClientRect();
  // The row's button, the list and the focused last option must all lie within the visible page at
  // the same time.
  for (const element of [trigger, byId("moxel-language-listbox"), document.activeElement]) {
    const { top, bottom } = element?.getBoundingClientRect() ?? expect.fail("No list");
    expect(top).toBeGreaterThanOrEqual(page.top);
    expect(bottom).toBeLessThanOrEqual(page.bottom);
  }
  // Closes the list again.
  trigger.click();
});

test.each(["skills-list", "prj-files"])(
  "a long #%s scrolls, so that what follows it stays near",
  (id) => {
    const list = byId(id);
    // A hidden ancestor would leave the list without layout and both heights at 0.
    for (let each: HTMLElement | null = list; each; each = each.parentElement) each.hidden = false;
    for (let row = 0; row < 60; row += 1) {
      const item = document.createElement("li");
      item.className = id === "skills-list" ? "ot-row" : "";
      item.innerHTML = `<div><b>Export a picture ${row}</b><small>Learned</small></div>`;
      list.append(item);
    }
    expect(list.scrollHeight).toBeGreaterThan(1000);
    // Sixty rows need over 1000 px, so a visible height under 600 shows that the list limits
    // itself and scrolls inside.
    expect(list.clientHeight).toBeLessThan(600);
  },
);
