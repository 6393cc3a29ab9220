/**
 * NAME     by-voice: starts and stops taking notes on a spoken order
 * PURPOSE  Moxel says what was done, and never speaks over a recording.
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

export function createNotesByVoice(deps: Deps): (command: "start" | "stop") => void {
  const { listening, neighbours, say, applyListenState } = deps;

  function start(): void {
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

  return function _notesByVoice(command) {
    if (command === "start") return start();
    const wasOn = listening.capturing();
    applyListenState(false);
    say(wasOn ? NOTES_LINES.stopped : NOTES_LINES.notTaking);
  };
}
