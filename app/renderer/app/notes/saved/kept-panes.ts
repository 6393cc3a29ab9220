/**
 * NAME     kept-panes: the thoughts that the main process kept from last time
 * PURPOSE  What was typed for the next recording returns to the page.
 * SCOPE    readKeptPanes, dropKeptPanes
 */
import { createLog } from "#page/lib/common/log.ts";
import { field } from "../../elements.ts";
import { notes } from "../state.ts";
import { ntPaintThoughts, ntSyncThoughts } from "../thoughts.ts";

const log = createLog("notes");

/** Incremented by a change of account, which ends a read on its way. */
let generation = 0;
let reading: Promise<void> | null = null;

/** Does nothing once they have been read. A read that failed is tried again. */
export function readKeptPanes(): Promise<void> {
  if (notes.notesLoaded) return Promise.resolve();
  const current = generation;
  return (reading ??= read(current).finally(() => {
    if (current === generation) reading = null;
  }));
}

/** Call it when another account is signed in. */
export function dropKeptPanes(): void {
  generation += 1;
  reading = null;
  notes.notesLoaded = false;
}

async function read(current: number): Promise<void> {
  const before = field("notes-body").value;
  try {
    const thoughts = await window.ov.notesGet();
    if (current !== generation || notes.notesLoaded) return;
    notes.notesLoaded = true;
    if (field("notes-body").value !== before) ntSyncThoughts();
    else if (notes.notesText === "") {
      notes.notesText = thoughts;
      ntPaintThoughts();
    }
  } catch (error) {
    log.warn("the stored notes were not read:", error);
  }
}
