/**
 * NAME     saving: saves each Settings change at once
 * PURPOSE  Saves run one after another. "Saved" shows only when the store holds what was sent.
 * SCOPE    queueCommit and flushCommits for fields, commitControl for other controls, their state, and alsoFlush
 * NOTES    The pending set, not the timers, decides what is sent.
 */
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { adoptSettings } from "../appearance.ts";
import { byId, glyph } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { clearNotice, showStatus } from "../status.ts";
import { type Patch, patchFor } from "./patch.ts";

export const COMMIT_DEBOUNCE_MS = 400;
const REFUSAL_NOTICE_WINDOW_MS = 2_000;
const SAVED_MS = 1_600;

/** "done" includes text that was dropped because it was typed for another account. */
type SaveOutcome = "done" | "refused" | "failed";

const log = createLog("saving");
/** Maps each field whose edit is not stored to its timer. After a failed save that timer has already run. */
const commitPending = new Map<string, number>();
/** Those of them whose text the store refused. */
const refusedFields = new Set<string>();
/** The ids of the controls in each save that is waiting or under way. */
const commitsOpen = new Set<{ ids: readonly string[] }>();
const otherFlushes: { task: () => Promise<void>; isUnsaved: () => boolean }[] = [];
let commitChain: Promise<void> = Promise.resolve();
let keysInFlight: readonly string[] = [];
let refusedReported = { keys: [] as readonly string[], at: -Infinity };
let savedTimer = 0;

export function queueCommit(id: string, delay = 0): void {
  refusedFields.delete(id);
  window.clearTimeout(commitPending.get(id));
  commitPending.set(
    id,
    window.setTimeout(() => void commitFields([id]), delay),
  );
}

/** Resolves once every edit made so far has been sent and answered. */
export function flushCommits(): Promise<void> {
  // A refusal is only repeated to a user who can see it.
  const ids = [...commitPending.keys()].filter(
    (id) => !refusedFields.has(id) || document.hasFocus(),
  );
  const settings = commitFields(ids);
  return otherFlushes.reduce(
    (all, { task }) => Promise.all([all, task()]).then(() => {}),
    settings,
  );
}

/** For edits that are not settings. The task must not reject. `isUnsaved`: after it, something could not be saved. */
export function alsoFlush(task: () => Promise<void>, isUnsaved = () => false): void {
  otherFlushes.push({ task, isUnsaved });
}

/** Sends the unsent edits of these fields now. */
export function commitFields(wanted: readonly string[]): Promise<void> {
  const ids = wanted.filter((id) => commitPending.has(id));
  if (ids.length === 0) return commitChain;
  for (const id of ids) {
    window.clearTimeout(commitPending.get(id));
    commitPending.delete(id);
    refusedFields.delete(id);
  }
  return enqueue(ids, () => commitSettings(ids));
}

/**
 * Resolves to the fields that were not stored. One refused field takes its whole family with it, so fields that were
 * refused together are sent again one by one.
 */
async function commitSettings(ids: readonly string[]): Promise<readonly string[]> {
  const outcome = await sendPatch(patchFor(ids));
  if (outcome === "done") return [];
  if (outcome === "refused" && ids.length === 1) refusedFields.add(ids[0] ?? "");
  if (outcome === "failed" || ids.length === 1) return ids;
  const unsaved: string[] = [];
  for (const id of ids) unsaved.push(...(await commitSettings([id])));
  return unsaved;
}

/** `failure` is shown if the save throws. */
export function commitControl(
  id: string,
  save: () => Promise<unknown>,
  failure?: string,
): Promise<void> {
  return enqueue([id], () => save().then(() => []), failure);
}

/** Drops every edit that has not been sent. It was typed for an account that is no longer in use. */
export function discardCommits(): void {
  for (const timer of commitPending.values()) window.clearTimeout(timer);
  commitPending.clear();
  refusedFields.clear();
  commitsOpen.clear();
}

/** After a flush: true if something could not be saved. */
export const hasUnsaved = (): boolean =>
  commitPending.size > 0 || otherFlushes.some(({ isUnsaved }) => isUnsaved());

/** True while the control shows something newer than the stored value. */
export function isBeingSaved(id: string): boolean {
  return commitPending.has(id) || [...commitsOpen].some(({ ids }) => ids.includes(id));
}

/** The main process's own refusal notice can arrive before or after the save's answer. */
export function refusalAlreadySaid(keys: readonly string[]): boolean {
  const isRecent = performance.now() - refusedReported.at < REFUSAL_NOTICE_WINDOW_MS;
  const said = [...keysInFlight, ...(isRecent ? refusedReported.keys : [])];
  return keys.length > 0 && keys.every((key) => said.includes(key));
}

/** Call it only from a save passed to `commitControl`. `refusal` replaces the usual words for a refused value. */
export async function sendPatch(patch: Patch, refusal?: string): Promise<SaveOutcome> {
  const epoch = pageState.settings?.accountEpoch;
  keysInFlight = Object.keys(patch);
  const answer = await window.ov.settingsSet(patch, epoch).finally(() => (keysInFlight = []));
  // The account changed. The controls show the previous one, and its epoch, until they are filled again.
  if (epoch !== answer.accountEpoch) return "done";
  adoptSettings(answer);
  const refused = answer._rejected ?? SettingsNav.unsavedKeys(patch, answer);
  if (refused.length === 0) {
    clearNotice(refusalKey(patch));
    flashSaved();
    return "done";
  }
  hideSaved();
  // After a failed write the main process explains why.
  if (answer._writeError && !answer._rejected) return "failed";
  refusedReported = { keys: refused, at: performance.now() };
  const message = refusal ?? SettingsNav.rejectionText(refused, patch);
  showStatus(message, { sticky: true, kind: "warning", key: refusalKey(patch) });
  return "refused";
}

/** True until the page's own save is answered. */
export const isSaving = (): boolean => keysInFlight.length > 0;

export function flashSaved(): void {
  hideSaved();
  byId("set-saved").append(glyph("check"), "Saved");
  savedTimer = window.setTimeout(hideSaved, SAVED_MS);
}

function hideSaved(): void {
  window.clearTimeout(savedTimer);
  byId("set-saved").replaceChildren();
}

/** Names the fields that were sent: "First name" must not clear the refusal of "Role". */
function refusalKey(patch: Patch): string {
  const fields = Object.entries(patch).map(([key, value]) =>
    typeof value === "object" ? [key, ...Object.keys(value ?? {})] : key,
  );
  return `refused ${fields.join()}`;
}

/** `save` resolves to the fields that were not stored. */
function enqueue(
  ids: readonly string[],
  save: () => Promise<readonly string[]>,
  failure = "Couldn’t save that change. Try again.",
): Promise<void> {
  const commit = { ids };
  commitsOpen.add(commit);
  commitChain = commitChain
    .then(() => (commitsOpen.has(commit) ? save() : []))
    .catch((error: unknown) => {
      log.error("save failed:", error);
      hideSaved();
      showStatus(failure, { sticky: true, kind: "error" });
      return ids;
    })
    .then((unsaved) => {
      // Unless the account has changed, the text stays in its field and is sent again with the next flush.
      if (commitsOpen.delete(commit)) keepUnsaved(unsaved);
    });
  return commitChain;
}

function keepUnsaved(ids: readonly string[]): void {
  for (const id of ids)
    if (SettingsNav.savesOnInput(id) && !commitPending.has(id)) commitPending.set(id, 0);
}
