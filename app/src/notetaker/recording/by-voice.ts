/**
 * NAME     by-voice: starts and stops taking notes on a spoken or typed order
 * PURPOSE  Moxel says what was done, and never speaks over a recording. A typed order is answered without a sound: the
 *          others in a call may not be meant to hear of it.
 * SCOPE    createNotesByVoice, for the Notetaker's wire.
 */
import type { Send } from "#main/app/channel-registry.ts";
import type { SayOrShow } from "#main/tts/playback/say-or-show.ts";
import type { Neighbours } from "../neighbours.ts";
import { NOTES_LINES } from "../words.ts";
import type { ListenState } from "./listen-state.ts";

interface Deps {
  send: Send;
  listening: Pick<ListenState, "capturing">;
  applyListenState: (on: boolean, call?: string | null) => boolean;
  neighbours: Pick<Neighbours, "consent" | "callWatch">;
  refusedBeforeStart: () => { spoken: string; shown: string } | null;
  say: SayOrShow;
}

export type NotesByVoice = (command: "start" | "stop", how?: { isTyped?: boolean }) => void;

export function createNotesByVoice(deps: Deps): NotesByVoice {
  const { listening, neighbours, applyListenState } = deps;

  const show: SayOrShow = (line, { notice = line } = {}) => {
    deps.send("notice", { message: notice });
    return { heard: false };
  };

  function start(say: SayOrShow): void {
    if (listening.capturing()) {
      say(NOTES_LINES.already);
      neighbours.consent?.noticeStillTaking();
      return;
    }
    const refused = deps.refusedBeforeStart();
    if (refused) {
      const told = say(refused.spoken, { notice: refused.shown });
      if (told.heard) deps.send("notice", { message: refused.shown, kind: "error" });
      return;
    }
    const told = say(NOTES_LINES.taking);
    if (told.heard) void told.done.then(begin);
    else begin();
  }

  function begin(): void {
    if (listening.capturing()) return; // started some other way while the line played
    // An offer that is up is answered by this, so the recording ends with that call.
    applyListenState(true, neighbours.callWatch?.takeOffer() ?? null);
  }

  return function _notesByVoice(command, { isTyped = false } = {}) {
    const say = isTyped ? show : deps.say;
    if (command === "start") return start(say);
    const wasOn = listening.capturing();
    applyListenState(false);
    say(wasOn ? NOTES_LINES.stopped : NOTES_LINES.notTaking);
  };
}
