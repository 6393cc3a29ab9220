/**
 * NAME     kept-panes: the thoughts and the summary that the main process kept from last time
 * PURPOSE  They return to the page, unless a saved discussion already holds them.
 * SCOPE    startKeptPanes, readKeptPanes, dropKeptPanes, readPanesOfAccount
 */
import { createLog } from "#page/lib/common/log.ts";
import { NotesDiscussion } from "#page/lib/notetaker/discussion/index.ts";
import type { PageDiscussion } from "#page/lib/notetaker/discussion/rules.ts";
import { field } from "../../elements.ts";
import { notes } from "../state.ts";
import { ntPaintSummary, setSummary } from "../summary.ts";
import { ntPaintThoughts, ntSyncThoughts } from "../thoughts.ts";

const log = createLog("notes");

/** Incremented by a change of account, which ends a read or a check on its way. */
let ntKeptGen = 0;
/** The stored texts may be read once this has settled. */
let ntKeptReady: Promise<void> = Promise.resolve();
let reading: Promise<void> | null = null;

/** `mark`: the discussion that the page held before it was loaded. */
export function startKeptPanes(mark: PageDiscussion | null): Promise<void> {
  if (mark && mark.id !== null)
    ntKeptReady = ntCheckKept(mark.id, mark.startedAt).catch((error: unknown) =>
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
  if (latest) await ntCheckKept(latest.id, Date.parse(latest.createdAt));
}

async function read(generation: number): Promise<void> {
  const { ov } = window;
  await ntKeptReady;
  const before = field("notes-body").value;
  try {
    const [thoughts, summary] = await Promise.all([ov.notesGet(), ov.autoRecapGet()]);
    if (generation !== ntKeptGen || notes.notesLoaded) return;
    notes.notesLoaded = true;
    if (field("notes-body").value !== before) ntSyncThoughts();
    else if (notes.notesText === "") {
      notes.notesText = thoughts;
      ntPaintThoughts();
    }
    if (notes.aiNotesText !== "" || summary.trim() === "") return;
    setSummary(summary);
    notes.storedSummary = summary;
    ntPaintSummary();
  } catch (error) {
    log.warn("the stored notes were not read:", error);
  }
}

/** Clears the stored texts that the record holds, so that they do not show twice. */
async function ntCheckKept(id: string, startedAt: number): Promise<void> {
  const { ov } = window;
  const generation = ntKeptGen;
  const capture = await ov.captureState();
  // The page crashed in mid-recording. The texts belong to what is still being recorded.
  if (capture.active && capture.startedAt === startedAt) return;
  const [epoch, record, thoughts, summary] = await Promise.all([
    ov.sessionEpoch(),
    ov.sessionLoad(id),
    ov.notesGet(),
    ov.autoRecapGet(),
  ]);
  const isHeld = NotesDiscussion.keptPanesHeld(record, { thoughts, summary });
  const mayClear = (text: string) => generation === ntKeptGen && text.trim() !== "";
  if (isHeld.thoughts && mayClear(thoughts)) await ov.notesSet("", epoch ?? NaN);
  if (isHeld.summary && mayClear(summary)) await ov.autoRecapClear(epoch ?? NaN);
}
