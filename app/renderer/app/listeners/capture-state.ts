/**
 * NAME     capture-state: keeps this page in step with the main process's recording
 * PURPOSE  The main process decides whether notes are taken. The microphone is open exactly while they are, and each
 *          recording is one discussion on the Notes page.
 * SCOPE    startCaptureState
 */
import type { ListenPush, ListenState } from "#bridge/types/speech.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { byId } from "../elements.ts";
import { beginCaptureGraph, capture, setListening } from "../listening/index.ts";
import {
  ntDiscussionStarted,
  ntDiscussionStopped,
  ntDiscussionUndone,
  showSaved,
} from "../notes/discussion.ts";
import { readKeptPanes } from "../notes/saved/kept-panes.ts";
import { ntHideConsent } from "../notes/screen.ts";
import { pageState } from "../page-state.ts";
import { showRecording } from "../team-moxel/team-page.ts";

const log = createLog("capture");

const NOT_TAKING: ListenState = { active: false, tier: "idle" };

/** A graph start that began here is under way. */
let listenBusy = false;
/** As the last push said. A push that repeats the state starts and ends nothing. */
let ntCaptureOn = false;

export async function startCaptureState(): Promise<void> {
  const { ov } = window;
  ov.on("listen:state", (state) => {
    attempt(() => followState(state.active, state.active ? state.tier : undefined));
    attempt(() => followDiscussion(state));
  });
  const { active, id } = await ov.captureState().catch(() => NOT_TAKING);
  if (id === undefined) return;
  // The page was loaded again during a meeting or after it, and has missed the beginning.
  if (active) {
    followState(active);
    followDiscussion({ active, tier: "idle", fresh: true, id });
  }
  await readKeptPanes(); // they are newer than those in the record
  await showSaved(id, { isRunning: active });
}

function followState(active: boolean, tier?: Extract<ListenPush, { active: true }>["tier"]): void {
  if (active) ntHideConsent();
  byId("nt-rec").hidden = !active;
  setListening(active, tier);
  void followCapture(active).catch((error: unknown) => log.error("did not follow:", error));
}

function followDiscussion(state: ListenPush): void {
  const wasOn = ntCaptureOn;
  ntCaptureOn = state.active;
  if (state.active !== wasOn)
    showRecording(state).catch((error: unknown) => log.warn("the meeting has no name:", error));
  if (state.active && !wasOn) ntDiscussionStarted(state);
  if (state.active || !wasOn) return;
  if (state.wipe) ntDiscussionUndone(state);
  else ntDiscussionStopped();
}

/** Never toggles notes in the main process. */
async function followCapture(active: boolean): Promise<void> {
  if (!active) {
    if (capture().isActive()) await capture().stop();
    return;
  }
  if (capture().isActive() || listenBusy) return;
  listenBusy = true;
  try {
    await beginCaptureGraph();
    if (!pageState.listening && capture().isActive()) await capture().stop();
  } finally {
    listenBusy = false;
  }
}
