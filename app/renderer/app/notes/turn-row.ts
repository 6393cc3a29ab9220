/**
 * NAME     turn-row: one line of a transcript, with its speaker's name
 * PURPOSE  A double-click on another person's name gives that speaker a new one everywhere.
 * SCOPE    ntTurnRow for the live transcript and for a saved one; ntMarkRow; appendRow; nameField, shared with the
 *          speakers' chips
 */
import type { LiveTurn, TranscriptTurn } from "#bridge/types/notes.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";

export interface TurnActions {
  rename: (from: string, to: string) => Promise<unknown>;
  /** Draws the transcript again. */
  repaint: () => unknown;
}

const log = createLog("notes");

const BLOCK_ROWS = 100;
const MICROPHONE =
  "M8 1.8a2.2 2.2 0 0 1 2.2 2.2v3.6a2.2 2.2 0 0 1-4.4 0V4A2.2 2.2 0 0 1 8 1.8zM3.3 7.8a4.7 4.7 0 0 0 9.4 0M8 12.5v1.8";

/** Shows the name that the call's window gave, if there is one. A new name starts from the stored label. */
export function ntTurnRow(
  turn: Pick<TranscriptTurn, "channel" | "speaker" | "text"> & Pick<LiveTurn, "screenName">,
  { rename, repaint }: TurnActions,
): HTMLElement {
  const { channel, speaker, text, screenName } = turn;
  const isOwn = channel === "you" || SpeakerRename.isOwnLabel(speaker);
  const shown = isOwn ? SpeakerRename.OWN_LABEL : screenName || speaker || "Speaker";
  const who = make(document, "span", { class: "who" }, shown);
  const row = make(
    document,
    "div",
    { class: `tx ${channel === "you" ? "you" : "them"}` },
    who,
    make(document, "span", {}, text),
  );
  if (isOwn) return row;
  who.dataset["tip"] = "Double-click to rename this speaker everywhere";
  who.addEventListener("dblclick", () => {
    const input = nameField({ class: "who nt-rename", value: shown, name: shown }, async (name) => {
      if (name && name !== shown)
        await rename(speaker, name).catch((error: unknown) =>
          log.warn("a speaker was not renamed:", error),
        );
      repaint();
    });
    who.replaceWith(input);
    input.focus();
    input.select();
  });
  return row;
}

export function ntMarkRow(): HTMLElement {
  const icon = makeSvg(
    document,
    "svg",
    { class: "set-glyph", width: 13, height: 13, viewBox: "0 0 16 16", "aria-hidden": "true" },
    makeSvg(document, "path", { d: MICROPHONE }),
  );
  return make(document, "div", { class: "nt-mark" }, icon, "You dictated here");
}

/** Rows stand in blocks, because the browser lays out only the blocks that are in view. */
export function appendRow(pane: HTMLElement, row: HTMLElement): void {
  let block = pane.lastElementChild;
  if (!block?.matches(".nt-block") || block.childElementCount >= BLOCK_ROWS)
    block = pane.appendChild(make(document, "div", { class: "nt-block" }));
  block.append(row);
}

/** `done` gets the new name once, or null if the user left the field or pressed Escape. */
export function nameField(
  { class: classes, value, name }: { class: string; value: string; name: string },
  done: (name: string | null) => void | Promise<void>,
): HTMLInputElement {
  const input = make(document, "input", {
    class: classes,
    type: "text",
    maxlength: SpeakerRename.MAX_NAME,
    "aria-label": `New name for ${name}`,
  });
  input.value = value;
  let isDone = false;
  const finish = (result: string | null) => {
    if (isDone) return;
    isDone = true; // first, since removing the field blurs it
    input.readOnly = true;
    void done(result);
  };
  input.addEventListener("keydown", (event) => {
    const { key, isComposing } = event;
    if (isComposing || (key !== "Enter" && key !== "Escape")) return;
    event.preventDefault(); // Escape would also close the window
    event.stopPropagation();
    finish(key === "Enter" ? SpeakerRename.cleanName(input.value) : null);
  });
  input.addEventListener("blur", () => {
    // It stays the active element while the user looks something up in another window.
    if (document.activeElement !== input) finish(null);
  });
  return input;
}
