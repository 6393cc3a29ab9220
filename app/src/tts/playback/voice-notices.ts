/**
 * NAME     voice-notices: tells the user why a line was not heard
 * PURPOSE  One sentence on the surface that is visible, however many lines of a lesson fail.
 * SCOPE    createVoiceNotices; UNMUTE_ACTION
 */
import type { SpeechEnd } from "#bridge/types/speech.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { CardContent } from "#main/notch/notch-helper/card-rules.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { explain } from "#page/lib/moxel/audio/tts-sink/explain.ts";

export const UNMUTE_ACTION = "tts-unmute";

const MUTED = "Your speakers are muted, so you won’t hear me.";
const MUTED_AND_COPIED = "Your speakers are muted. The answer is on your clipboard.";
const STILL_MUTED = "Couldn’t unmute your speakers. Turn the sound on yourself.";
const AGAIN_AFTER_MS = 30_000;
const MUTED_CARD_MS = 12_000;

interface Deps {
  clock: Pick<Clock, "monotonic">;
  ask: CardDesk["ask"];
  /** The user works in the main window, which shows a failure itself. */
  isInWindow: () => boolean;
  send: Send;
}

export interface VoiceNotices {
  /** `copied`: the answer went to the clipboard. `isUrgent`: told even if the last notice is recent. */
  readonly noticeMuted: (copied: boolean, how?: { isUrgent: boolean }) => void;
  /** Reports a press on "Unmute" that the system refused. */
  readonly noticeUnmute: (answer: { ok: boolean }) => void;
  readonly noticeFailure: (reason: SpeechEnd) => void;
}

export function createVoiceNotices({ clock, ask, isInWindow, send }: Deps): VoiceNotices {
  const toldAt = { muted: -Infinity, failure: -Infinity };
  const tell = (rank: "offer" | "notice", card: CardContent) =>
    ask({ owner: "speech", rank, card: { icon: "speaker.slash", kind: "warning", ...card } });

  function isDue(what: keyof typeof toldAt): boolean {
    if (clock.monotonic() - toldAt[what] < AGAIN_AFTER_MS) return false;
    toldAt[what] = clock.monotonic();
    return true;
  }

  return {
    noticeMuted(copied, { isUrgent } = { isUrgent: false }) {
      if (!isDue("muted") && !isUrgent) return;
      const actions = [{ id: UNMUTE_ACTION, label: "Unmute" }];
      const text = copied ? MUTED_AND_COPIED : MUTED;
      tell("offer", { text, actions, timeoutMs: MUTED_CARD_MS });
    },
    noticeUnmute({ ok }) {
      if (!ok) send("notice", { message: STILL_MUTED, kind: "warning" });
    },
    noticeFailure(reason) {
      if (!isInWindow() && isDue("failure")) tell("notice", { text: explain(reason) });
    },
  };
}
