/**
 * NAME     listen: the main window's channels for taking notes
 * PURPOSE  The page captures audio; the main process owns whether notes are taken and who transcribes them.
 * SCOPE    Exports registerListenIpc, for the Notetaker's wire.
 */
import type { DecoderStatus, ListenState, SpeechStatus } from "#bridge/types/speech.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Channel, EngineMode } from "../engine/types.ts";

export interface ListenDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  capturing: () => boolean;
  /** The engine that the route choice names for the meeting lane now. */
  meetingEngine: () => string;
  /** Absent in a packaged build. */
  localWhisperStatus?: () => DecoderStatus;
  /** Starts or stops the Notetaker's capture. Returns whether notes are being taken. */
  applyListenState: (on: boolean) => boolean | Promise<boolean>;
  /**
   * Resolves to true once the words of all ended recordings are transcribed and saved, or to false if that takes too long or
   * they can't be saved.
   */
  lastWords: () => Promise<boolean>;
  pushAudio: (channel: Channel, frame: unknown) => void;
  speechMode: () => EngineMode;
  /** The current one. Its id is empty if it has no record. */
  discussion: () => { id: string };
  getNativeSystemActive: () => boolean;
  /** Who captures the far side: the main window by loopback, or the main process. */
  farSideCapture: () => "loopback" | "native";
  armFarSide: () => void;
}

const NO_ENGINE: SpeechStatus = { tier: "idle", local: {} };
const NOT_LISTENING: ListenState = { active: false, tier: "idle" };

export function registerListenIpc(deps: ListenDeps): void {
  const { channels, fromTrustedFrame, capturing, pushAudio } = deps;
  const farSide = () => attempt(deps.farSideCapture) ?? "native";

  function speechStatus(): SpeechStatus {
    const engine = deps.meetingEngine();
    if (engine === "hosted-batch") return { tier: "hosted", local: {} };
    if (engine === "unavailable") return { tier: "sign-in", local: {} };
    const local = deps.localWhisperStatus?.();
    return local ? { tier: local.ready ? "local" : "idle", local } : NO_ENGINE;
  }

  /** The page names the state that it wants, so a Stop that crosses the end of a call cannot start a new recording. */
  function toggle(wanted: unknown): boolean | Promise<boolean> {
    const on = wanted === true;
    return on === capturing() ? on : deps.applyListenState(on);
  }

  function arm(): boolean {
    if (farSide() !== "loopback") return false;
    deps.armFarSide();
    return true;
  }

  channels.handle("speech:status", fromTrustedFrame, speechStatus, NO_ENGINE);
  channels.handle("listen:toggle", fromTrustedFrame, (_event, wanted) => toggle(wanted), false);
  channels.handle("listen:last-words", fromTrustedFrame, deps.lastWords, false);
  channels.handle(
    "listen:state",
    fromTrustedFrame,
    () => {
      const { id } = deps.discussion();
      const state = capturing() ? { active: true, tier: deps.speechMode() } : NOT_LISTENING;
      return { ...state, ...(id && { id }) };
    },
    NOT_LISTENING,
  );
  channels.handle("audio:far-side", fromTrustedFrame, farSide, "native");
  channels.handle("audio:far-side-arm", fromTrustedFrame, () => attempt(arm) ?? false, false);
  channels.listen("audio:mic", fromTrustedFrame, (_event, frame) => pushAudio("you", frame));
  channels.listen("audio:system", fromTrustedFrame, (_event, frame) => {
    // One feeder for the far side: the page's silence would interleave with the real audio.
    if (!deps.getNativeSystemActive()) pushAudio("them", frame);
  });
}
