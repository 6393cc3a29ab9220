/**
 * NAME     keyboard: the keys that work anywhere in the Studio's window
 * NOTES    Escape never closes the window.
 */
import { keyLetter } from "#page/lib/common/key-letter.ts";
import { ASK_KEY } from "./ask/thread.ts";
import { travel } from "./ask/versions.ts";
import { sheetAction } from "./export-sheet.ts";
import { isMac } from "./shell/elements.ts";
import type { StudioPage } from "./shell/page-state.ts";
import { leaveItem } from "./timeline/hand-card.ts";
import { action } from "./toolbar.ts";

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  (target instanceof HTMLInputElement && target.type !== "range") ||
  target instanceof HTMLTextAreaElement;

/** Sends what was typed, as a click elsewhere does. */
export function leaveField(target: EventTarget | null): void {
  if (isField(target)) target.blur();
}

export function handlePageKey(page: StudioPage, event: KeyboardEvent): void {
  if (event.defaultPrevented || event.isComposing) return;
  if (event.key === "Escape") return escape(page, event);
  const hasCommand = isMac() ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
  if (!hasCommand || event.altKey) return;

  const { state } = page;
  const isMade = state.st?.mode === "editor";
  const isFree = !state.shown?.sheet;
  const take = (work: () => Promise<unknown>) => {
    event.preventDefault();
    void work();
  };
  const step = (way: "undo" | "redo") => {
    if (isMade && state.st?.history && isFree && !isField(event.target))
      take(() => travel(page, way));
  };
  switch (keyLetter(event)) {
    case "z":
      step(event.shiftKey ? "redo" : "undo");
      break;
    case "y":
      if (!isMac()) step("redo");
      break;
    case "e":
      if (isMade && state.st?.export) take(() => action(page, "export"));
      break;
    case "enter":
      if (state.st && !isMade && !isField(event.target)) take(() => action(page, "show-plan"));
      break;
    case "w":
      event.preventDefault();
      leaveField(event.target);
      setTimeout(() => void action(page, "cancel"));
  }
}

function escape(page: StudioPage, event: KeyboardEvent): void {
  const { state } = page;
  const { target } = event;
  if (isField(target)) {
    event.preventDefault();
    const key = target.dataset["key"] ?? "";
    // What was typed for Moxel stays. Any other field shows again what the main process holds.
    if (key !== ASK_KEY) state.typed.delete(key);
    if (key === "hand.words") state.hands.typed = null;
    state.holding = true;
    target.blur();
    page.render();
    page.focusKey(key, true);
  } else if (state.shown?.sheet) {
    if (state.shown.sheet.phase === "setup") void sheetAction(page, "close");
  } else if (state.hands.chosen) {
    const key = `tl.${state.hands.chosen}`;
    leaveItem(page);
    page.render();
    page.focusKey(key);
  } else if (state.saving) {
    state.saving = false;
    page.render();
    page.focusKey("preset.menu");
  }
}
