/**
 * NAME     kept-panes: the thoughts that the main process kept from last time
 * PURPOSE  They return to the page, unless a saved discussion already holds them.
 * SCOPE    startKeptPanes, readKeptPanes, dropKeptPanes, readPanesOfAccount
 */
import { createLog } from "#page/lib/common/log.ts";
import { field } from "../../elements.ts";
import { notes } from "../state.ts";
import { ntPaintThoughts, ntSyncThoughts } from "../thoughts.ts";

const log = createLog("notes");

/** Incremented by a change of account, which ends a read or a check on its way. */
let ntKeptGen = 0;
/** The stored thoughts may be read once this has settled. */
let ntKeptReady: Promise<void> = Promise.resolve();
let reading: Promise<void> | null = null;

/** `id`: of the discussion that the page held before it was loaded. */
export function startKeptPanes(id: string | null): Promise<void> {
  if (id !== null)
    ntKeptReady = ntCheckKept(id).catch((error: unknown) =>
      log.warn("the stored notes were not checked:", error),
    );
  return readKeptPanes();
}

/** Does nothing once they have been read. A read that failed is tried again. */
export function readKeptPanes(): Promise<void> {
  if (notes.notesLoaded) return Promise.resolve();
  const mine = (reading ??= read(ntKeptGen).finally(() => {
    if (reading === mine) reading = null;
  }));
  return mine;
}

export function dropKeptPanes(): void {
  ntKeptGen += 1;
  reading = null;
  notes.notesLoaded = false;
}

/** Call it after `dropKeptPanes`, when another account is signed in. */
export function readPanesOfAccount(): Promise<void> {
  ntKeptReady = checkLatestRecording().catch((error: unknown) =>
    log.warn("the stored notes were not checked:", error),
  );
  return readKeptPanes();
}

/** No marker names the last discussion of this account. Thoughts without a recording wait for the next one. */
async function checkLatestRecording(): Promise<void> {
  const saved = await window.ov.sessionList();
  const latest = saved.find(({ turnCount }) => turnCount > 0);
  if (latest) await ntCheckKept(latest.id);
}

async function read(generation: number): Promise<void> {
  const { ov } = window;
  await ntKeptReady;
  const before = field("notes-body").value;
  try {
    const thoughts = await ov.notesGet();
    if (generation !== ntKeptGen || notes.notesLoaded) return;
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

/** Clears the stored thoughts if the record holds them, so that they do not show twice. */
async function ntCheckKept(id: string): Promise<void> {
  const { ov } = window;
  const generation = ntKeptGen;
  const capture = await ov.captureState();
  if (capture.id === id) return; // the page crashed, and shows that discussion again
  const [epoch, record, thoughts] = await Promise.all([
    ov.sessionEpoch(),
    ov.sessionLoad(id),
    ov.notesGet(),
  ]);
  const isHeld = thoughts.trim() !== "" && record?.notes.trim() === thoughts.trim();
  if (isHeld && generation === ntKeptGen) await ov.notesSet("", epoch ?? NaN);
}
