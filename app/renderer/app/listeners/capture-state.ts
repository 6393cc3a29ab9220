/**
 * NAME     capture-state: keeps this page's capture in step with the main process
 * PURPOSE  The main process decides whether notes are taken. The microphone is open exactly while they are.
 * SCOPE    startCaptureState
 */
import type { ListenState } from "#bridge/types/speech.ts";
import { createLog } from "#page/lib/common/log.ts";
import { beginCaptureGraph, capture, setListening } from "../listening/index.ts";
import { pageState } from "../page-state.ts";

const log = createLog("capture");

/** A graph start that began here is under way. */
let listenBusy = false;

export async function startCaptureState(): Promise<void> {
  const { ov } = window;
  ov.on("listen:state", (state) => applyState(state.active, state.active ? state.tier : undefined));
  const { active } = await ov.captureState().catch(() => ({ active: false }));
  if (active) applyState(active); // the page was reloaded during a meeting
}

function applyState(active: boolean, tier?: ListenState["tier"]): void {
  const chip = document.getElementById("nt-rec");
  if (chip) chip.hidden = !active;
  setListening(active, tier);
  void followCapture(active).catch((error: unknown) => log.error("did not follow:", error));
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
