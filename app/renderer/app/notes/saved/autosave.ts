/**
 * NAME     autosave: saves the discussion a few seconds after a change
 * PURPOSE  A crash or a quit costs the last seconds, not the meeting.
 * SCOPE    noteChange for every change; hasChanges, startAutosave, saveChanges
 */
const AUTOSAVE_MS = 5_000;

let save: () => Promise<unknown> = async () => {};
let timer = 0;

export function startAutosave(task: () => Promise<unknown>): void {
  save = task;
}

/** Later changes do not put the save off: in a lively meeting it would never come. */
export function noteChange(): void {
  timer ||= window.setTimeout(() => void saveChanges(), AUTOSAVE_MS);
}

export const hasChanges = (): boolean => timer !== 0;

/** Saves now if anything has changed since the last save. */
export async function saveChanges(): Promise<void> {
  if (!hasChanges()) return;
  dropChanges();
  await save();
}

export function dropChanges(): void {
  window.clearTimeout(timer);
  timer = 0;
}
