/**
 * NAME     words: what the user is told about a recording
 * PURPOSE  Every start that fails and every stop that the user did not make has a sentence.
 * SCOPE    NOTES_LINES, CUE_LINES, endLine, micOffLine and refusedStart
 */
import type { AutoEndReason } from "#bridge/types/notes.ts";
import { HOLD_WORDS } from "#main/moxel/talk/hold/hold-words.ts";
import type { MediaGrant } from "#main/platform/types.ts";
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { Words } from "#page/lib/words/words.ts";
import { recapReady } from "./gates/recap-ready.ts";

export const NOTES_LINES = {
  taking: "Taking notes.",
  stopped: "Stopped taking notes.",
  already: "You’re already taking notes.",
  notTaking: "You’re not taking notes right now.",
  letThemKnow: "I’m taking notes. Let everyone on the call know.",
  noticeCopied: "Notice copied. Paste it into the meeting chat.",
  noticeNotCopied: "Couldn’t copy the notice. Let everyone on the call know yourself.",
  tooLittle: "No new summary. Too little has been said for one.",
  beforeQuit: "Ottervale quits once the last words are in your notes.",
  missedByQuit:
    "Ottervale quit before the last words of your call were written down, so your notes miss them.",
  missedBySignOut:
    "The account changed before the last words of your call were written down, so your notes miss them.",
  noMicrophone:
    "Notes didn’t start, because no sound came from your microphone. Check it and start notes again.",
  signIn: "Sign in to take notes.",
  allowSystemSound: "Turn on Ottervale under Screen & System Audio Recording in System Settings.",
  otherAccount:
    "Notes stopped, because the account on this computer changed. They may miss the last words of your call.",
  lateAsk:
    "Notes didn’t start, because the microphone wasn’t allowed in time. Start notes again when you’re ready.",
} as const;

const END_LINES: Readonly<Record<AutoEndReason, string>> = {
  silence: "No one spoke for 8 minutes, so the Notetaker stopped.",
  "max-length": "You reached the two-hour limit, so the Notetaker stopped.",
  "call-ended": "The call ended.",
};

/** `turns`: how many the recording has so far. With only a few, no summary comes. */
export function endLine(reason: AutoEndReason, turns: number): string {
  return recapReady(turns).ok
    ? `${END_LINES[reason]} Your notes are on the way.`
    : END_LINES[reason];
}

export const CUE_LINES = {
  rate: "Live cues are waiting, because I’ve been asked for too much at once. I’ll try again soon.",
  failed: "I couldn’t write a live cue. I’ll keep trying.",
  digestPaused: "The live summary is paused.",
  digestTimedOut: "The live summary is paused because it took longer than a minute.",
  roomMode: "I hear this meeting through the room, so I can’t always tell who is speaking.",
  wholeScreen:
    "I can’t read the call window on its own, so I’m reading speaker names from your whole main screen, as you set it up.",
  muted: "Live cues paused for 10 minutes.",
} as const;

const NOT_STARTED = "Notes didn’t start.";
const SPOKEN_DENIED = "I can’t use the microphone, so notes didn’t start.";
const MAC_RESTRICTED = "This Mac doesn’t let Ottervale use the microphone.";
const RESTRICTED = "notice.mic-restricted";

/** Returns the sentence for a refused microphone; null when it may be used or the system is still asking. */
export function micOffLine(grant: MediaGrant | null, platform: WordPlatform): string | null {
  if (grant === "denied") return HOLD_WORDS.micRefused;
  if (grant !== "restricted") return null;
  return Words.shown(RESTRICTED, platform) ? Words.say(RESTRICTED, platform) : MAC_RESTRICTED;
}

/** `spoken` leaves out where the switch is, except where that is the whole remedy. */
export function refusedStart(
  grant: MediaGrant | null,
  platform: WordPlatform,
): { spoken: string; shown: string } | null {
  const line = micOffLine(grant, platform);
  if (!line) return null;
  const shown = `${NOT_STARTED} ${line}`;
  const isTold = grant === "restricted" && Words.shown(RESTRICTED, platform);
  return { spoken: isTold ? shown : SPOKEN_DENIED, shown };
}
