/**
 * NAME     listening: starts and stops taking notes, and shows whether they are being taken
 * PURPOSE  The controls follow the main process's state, never a press, so they cannot claim a recording that is not there.
 * SCOPE    startListening; toggleCapture for every button and shortcut; beginCaptureGraph and setListening for the
 *          capture-state listener; capture, the page's one capture; tellCapture, what its devices report
 */
import type { ListenState, SpeechEnd } from "#bridge/types/speech.ts";
import { type Capture, type CaptureStarted, createCapture } from "#page/capture/index.ts";
import { DEVICE_STOPPED, type LostSides } from "#page/capture/lines.ts";
import { type CaptureToggle, createCaptureToggle } from "#page/lib/capture/capture-start.ts";
import { ONE_SIDED } from "#page/lib/capture/one-sided.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { nextFrame } from "#page/lib/dom/next-frame.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { whileBusy } from "../controls/busy.ts";
import { byId } from "../elements.ts";
import { notesOnScreen } from "../notes/screen.ts";
import { ntPaintSummary } from "../notes/summary.ts";
import { pageState } from "../page-state.ts";
import { clearNotice, type NoticeAction, showStatus } from "../status.ts";
import { createWave, type Wave } from "./wave.ts";

const log = createLog("capture");

const CAPTURE_NOTICE = "capture";
/** Says that an answer was not spoken because notes are on. Its key is the reason that speech playback gives. */
const UNSPOKEN_NOTICE: SpeechEnd = "meeting-live";
/** The key of a notice that asks the user to stop taking notes. */
export const STOP_NOTES_NOTICE = "stop-notes";
/** What the user hears of a start, by who transcribes. */
const TIER_MSG: ReadonlyMap<string, string> = new Map([
  ["hosted", "Started taking notes."],
  ["local", "Started taking notes on this computer."],
]);
const START_FAILED =
  "Capturing couldn’t start. Check that Ottervale can use the microphone, then try again.";
/** A stop shows for at least this long, so that an impatient second click on Stop does not record again. */
const STOP_SHOWN_MS = 1000;
/** How long a busy computer may take to draw it. */
const STOP_DRAWN_MS = 3000;

interface Parts {
  capture: Capture;
  toggle: CaptureToggle;
  wave: Wave;
}

let parts: Parts | null = null;
let listenStart = 0;
let lost: LostSides = {};
/** The stop that the button shows. A start from elsewhere ends that early. */
let shownStop: { over: Promise<void>; end: () => void } | null = null;
/** Since when the button says "Start notes". A press that began before was meant for what it said then. */
let startShownAt = 0;
/** Called when the user takes back the start that is waiting. */
let onTakenBack = () => {};

export function capture(): Capture {
  return made().capture;
}

export function startListening(): void {
  const button = byId("nt-start");
  let downAt = 0;
  button.addEventListener("pointerdown", ({ timeStamp }) => (downAt = timeStamp));
  // The second click of a double-click would take the start back.
  onSinglePress(button, ({ detail: clicks, timeStamp }) => {
    const pressedAt = (clicks > 0 && downAt) || timeStamp; // a key has no click count
    const isStart = !pageState.listening && !made().toggle.busy();
    if (shownStop || (isStart && pressedAt < startShownAt)) return;
    void toggleCapture();
  });
}

/** Every way to start or stop notes comes through here. */
export async function toggleCapture(): Promise<void> {
  const { toggle } = made();
  if (shownStop) {
    if (toggle.busy()) return;
    shownStop.end();
    await shownStop.over;
  }
  if (pageState.listening) return showStop(toggle.toggle());
  const isStart = !toggle.busy();
  const pressed = toggle.toggle();
  if (isStart) {
    await showStart(pressed);
    await pressed;
  } else if ((await pressed) === "cancelled") onTakenBack();
}

/** The microphone can take seconds to open, also after the user has taken the start back. */
async function showStart(start: Promise<unknown>): Promise<void> {
  const button = byId("nt-start");
  const takenBack = new Promise<void>((resolve) => (onTakenBack = resolve));
  try {
    button.setAttribute("aria-label", "Starting notes");
    await whileBusy(button, "Starting", () => Promise.race([start, takenBack]));
    if (!made().toggle.pending()) return;
    button.setAttribute("aria-label", "Stopping");
    await whileBusy(button, "Stopping", () => start);
  } finally {
    paintButtons(pageState.listening);
  }
}

async function showStop(stop: Promise<unknown>): Promise<void> {
  const button = byId("nt-start");
  let end = () => {};
  const isEnded = new Promise<void>((resolve) => (end = resolve));
  const seen = nextFrame(STOP_DRAWN_MS).then(() => sleep(STOP_SHOWN_MS));
  button.setAttribute("aria-label", "Stopping");
  const over = whileBusy(button, "Stopping", () =>
    Promise.all([stop, Promise.race([seen, isEnded])]),
  );
  shownStop = { over, end };
  try {
    await over;
  } finally {
    shownStop = null;
    paintButtons(pageState.listening);
  }
}

/**
 * Opens the sound sources and tells the user what did not open, unless the start is no longer wanted by then. It tells the
 * main process nothing.
 */
export async function beginCaptureGraph(isWanted = () => true): Promise<CaptureStarted> {
  const started = await capture().start();
  if (!isWanted()) return started;
  const { active, micError, sysError, farSide } = started;
  // Without a reason, another start or stop was under way, and reports for itself.
  if (!active && micError) {
    log.error(`mic ${micError}, call audio ${sysError ?? "ok"}`);
    const options = { sticky: true, kind: "error", key: CAPTURE_NOTICE } as const;
    showStatus(START_FAILED, { ...options, action: await captureFixAction() });
  } else if (active && sysError) {
    log.error(`call audio ${sysError}`);
    tell(ONE_SIDED.onlyYou, "warning");
  } else if (active && micError) {
    log.error(`mic ${micError}`);
    // The main process says so itself, once it hears the call.
    if (farSide === "loopback") tell(ONE_SIDED.onlyThem, "warning");
  }
  return started;
}

/** Offers the system's settings if the microphone is blocked there, else another attempt. */
async function captureFixAction(): Promise<NoticeAction> {
  const { ov } = window;
  const grants = await ov.permStatus().catch(() => null);
  if (grants?.microphone === "denied" || grants?.microphone === "restricted") {
    const label = SettingsNav.permissionButtonLabel("open") || "Open System Settings";
    return { label, run: () => ov.permOpenSettings("microphone") };
  }
  return { label: "Try Again", run: () => pageState.listening || toggleCapture() };
}

/** Takes over the main process's state. Without a tier, nothing is said about a start. */
export function setListening(active: boolean, tier: ListenState["tier"] = "idle"): void {
  if (active && !pageState.listening) listenStart = performance.now();
  pageState.listening = active;
  paintButtons(active);
  attempt(ntPaintSummary);
  if (!active) {
    lost = {};
    clearNotice(UNSPOKEN_NOTICE);
    return clearNotice(STOP_NOTES_NOTICE);
  }
  clearNotice(CAPTURE_NOTICE);
  // On the Notes page the recording chip says it.
  if (tier !== "idle" && !notesOnScreen()) showStatus(TIER_MSG.get(tier) ?? "Transcription on.");
  resumeWave();
}

/** Draws the level bars as long as notes are taken and the Notes page is on screen. */
export function resumeWave(): void {
  made().wave.run();
}

/** While the window is hidden, the main process shows the line as a notice. */
function tell(message: string, kind = "info"): void {
  const show = () => showStatus(message, { kind });
  if (pageState.windowOpen) show();
  else window.ov.agentTell({ message, kind }).catch(show);
}

/**
 * Someone in a call looks at the call, so the main process shows the line there, and in the window if that is open. They may
 * look up minutes later, so a missing side stands in the window until it is back.
 */
export async function tellCapture(line: string, change: LostSides = {}): Promise<void> {
  lost = { ...lost, ...change };
  const isLost = () => lost.mic === true || lost.call === true;
  if (!isLost()) clearNotice(STOP_NOTES_NOTICE);
  const notice = { message: line, kind: "warning" };
  await window.ov.agentTell(notice).catch(() => showStatus(line, notice));
  if (!isLost()) return;
  const run = () => pageState.listening && toggleCapture();
  const action = { label: "Stop notes", run };
  const standing = change.mic || change.call ? line : DEVICE_STOPPED;
  showStatus(standing, { kind: "warning", key: STOP_NOTES_NOTICE, action });
}

function paintButtons(active: boolean): void {
  const start = document.querySelector("#nt-start");
  if (start && !shownStop) {
    if (!active) startShownAt = performance.now();
    start.textContent = active ? "Stop" : "Start notes";
    start.setAttribute("aria-label", active ? "Stop taking notes" : "Start notes");
    start.classList.toggle("is-primary", !active);
  }
  const settingsStart = document.querySelector("#nt-settings-start");
  if (settingsStart) settingsStart.textContent = active ? "Open notes" : "Start notes";
}

function made(): Parts {
  if (parts) return parts;
  const { ov } = window;
  const recorder = createCapture({
    ov,
    settings: () => pageState.settings,
    reportStatus: (line, change) => void tellCapture(line, change),
  });
  const toggle = createCaptureToggle({
    async mayAsk() {
      if (!PlatformFace.shows("notice.notes-mac-asked")) return false;
      const grants = await ov.permStatus().catch(() => null);
      return grants?.microphone !== "granted";
    },
    startGraph: beginCaptureGraph,
    stopGraph: () => recorder.stop(),
    captureToggle: (wanted) => ov.listenToggle(wanted),
    isListening: () => pageState.listening,
    say: tell,
  });
  const wave = createWave({
    getLevel: (channel) => recorder.getLevel(channel),
    isShown: () => pageState.listening && notesOnScreen(),
    elapsedMs: () => performance.now() - listenStart,
  });
  return (parts = { capture: recorder, toggle, wave });
}
