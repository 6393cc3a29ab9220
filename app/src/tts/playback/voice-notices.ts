/**
 * NAME     voice-notices: tells the user why a line was not heard
 * PURPOSE  One sentence on the surface that is visible, however many lines of a lesson fail.
 * SCOPE    createVoiceNotices; UNMUTE_ACTION
 */
import type { ShowCard } from "#bridge/types/say.ts";
import type { SpeechEnd } from "#bridge/types/speech.ts";
import type { Send } from "#main/app/channel-registry.ts";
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
  /** True while the main window is hidden. */
  notchMode: () => boolean;
  card: ShowCard;
  send: Send;
}

export interface VoiceNotices {
  /** `copied`: the answer went to the clipboard. `isUrgent`: told even if the last notice is recent. */
  readonly noticeMuted: (copied: boolean, how?: { isUrgent: boolean }) => void;
  /** Reports a press on "Unmute" that the system refused. */
  readonly noticeUnmute: (answer: { ok: boolean }) => void;
  readonly noticeFailure: (reason: SpeechEnd) => void;
}

export function createVoiceNotices({ clock, notchMode, card, send }: Deps): VoiceNotices {
  const toldAt = { muted: -Infinity, failure: -Infinity };
  const look = { icon: "speaker.slash", kind: "warning" };

  function isDue(what: keyof typeof toldAt): boolean {
    if (clock.monotonic() - toldAt[what] < AGAIN_AFTER_MS) return false;
    toldAt[what] = clock.monotonic();
    return true;
  }

  return {
    noticeMuted(copied, { isUrgent } = { isUrgent: false }) {
      if (!isDue("muted") && !isUrgent) return;
      const text = copied ? MUTED_AND_COPIED : MUTED;
      if (!notchMode())
        return send("notice", { message: text, kind: "warning", keepsSubtitle: copied });
      const actions = [{ id: UNMUTE_ACTION, label: "Unmute" }];
      const isShown = card({ ...look, text, actions, timeoutMs: MUTED_CARD_MS });
      if (!isShown) card({ ...look, text }); // cards cannot be answered right now
    },
    noticeUnmute({ ok }) {
      if (!ok) send("notice", { message: STILL_MUTED, kind: "warning" });
    },
    noticeFailure(reason) {
      // The playback page shows the sentence itself, which only helps while its window is visible.
      if (notchMode() && isDue("failure")) card({ ...look, text: explain(reason) });
    },
  };
}
