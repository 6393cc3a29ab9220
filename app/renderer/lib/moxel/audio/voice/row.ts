/**
 * NAME     row: the toggle of the voice conversation, and the Settings row that shows it
 * PURPOSE  The row's button and the voice chord share one state, so that they never disagree.
 * SCOPE    createVoiceRow
 * NOTES    The toggle works without the row's elements, so the chord does not depend on Settings.
 */
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import type { Started, VoiceSession } from "./session.ts";
import { BUTTON_WORDS, type RowState, statusText } from "./words.ts";

export type Toggled =
  | { ok: true; captureOk: boolean; reason: string | null }
  | { ok: false; reason: string };

export interface VoiceRow {
  toggle(): Promise<Toggled>;
  isActive(): boolean;
  /**
   * Connects the elements under `root` whose `data-role` is `voice-session` (the button) and
   * `voice-session-status`. Call it again whenever they have been built anew.
   */
  wireRow(root: ParentNode): void;
}

export function createVoiceRow(session: VoiceSession): VoiceRow {
  let button: HTMLElement | null = null;
  let status: HTMLElement | null = null;
  let shown: { state: RowState; reason: string | null } = { state: "idle", reason: null };
  let transcript = "";
  let isBusy = false;
  const isActive = () => shown.state === "live" || shown.state === "mic-blocked";

  function draw(state = shown.state, reason = shown.reason): void {
    shown = { state, reason };
    const sentence = statusText(state, reason);
    if (status)
      status.textContent = state === "live" && transcript ? `Live. “${transcript}”` : sentence;
    if (!button) return;
    button.textContent = isActive() ? BUTTON_WORDS.stop : BUTTON_WORDS.start;
    button.setAttribute("aria-pressed", String(isActive()));
  }

  async function start(): Promise<Toggled> {
    draw("connecting", null);
    const started = await session
      .start({})
      .catch((): Started => ({ ok: false, reason: "start-failed" }));
    if (!started.ok) {
      draw("failed", started.reason);
      return started;
    }
    const { captureOk, captureReason: reason } = started;
    draw(captureOk ? "live" : "mic-blocked", reason);
    return { ok: true, captureOk, reason };
  }

  async function stop(): Promise<Toggled> {
    await session.stop();
    draw("stopped", null);
    return { ok: false, reason: "stopped" };
  }

  async function toggle(): Promise<Toggled> {
    if (isBusy) return { ok: false, reason: "busy" };
    isBusy = true;
    try {
      return await (isActive() ? stop() : start());
    } finally {
      isBusy = false;
    }
  }

  session.onEnded((reason) => draw("ended", reason));
  session.onMicrophoneLost((reason) => draw("mic-blocked", reason));
  session.onTranscript((text) => {
    transcript = text;
    draw();
  });

  return {
    toggle,
    isActive,
    wireRow(root) {
      const found = root.querySelector<HTMLElement>('[data-role="voice-session"]');
      if (!found || found.dataset["voiceWired"]) return;
      found.dataset["voiceWired"] = "1";
      // The second click of a double-click would undo the first.
      onSinglePress(found, () => void toggle());
      button = found;
      status = root.querySelector('[data-role="voice-session-status"]');
      draw();
    },
  };
}
