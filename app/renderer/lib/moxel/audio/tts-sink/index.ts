/**
 * NAME     index: plays Moxel's speech
 * PURPOSE  The main window plays every line, even while hidden, and reports when the audio really
 *          starts and ends.
 * SCOPE    createTtsSink, once per page
 * NOTES    A new line stops the previous one. A caller that wants a line finished must wait before
 *          requesting the next.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { SpeakResult, SpeechEnd } from "#bridge/types/speech.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import { explain } from "./explain.ts";
import { createStopPill } from "./stop-pill.ts";
import { createWholeFileLane, type SpokenLine } from "./whole-file-lane.ts";

export interface TtsSink {
  /** Requests speech for a text. `turnId` is the answer's turn. Never rejects. */
  speak(
    text: string,
    turnId?: string | null,
  ): Promise<SpeakResult | { ok: false; reason: "invoke-failed" }>;
  stop(): void;
}

interface Deps {
  doc: Document;
  ov: Pick<MainSurfaces["ov"], "on">;
  moxel: Pick<MainSurfaces["moxel"], "ttsSpeak" | "ttsStop" | "ttsPlayback">;
  /** Shows why a line was not spoken. */
  notice: (sentence: string) => void;
}

const CUT: ReadonlySet<SpeechEnd> = new Set(["stopped", "superseded", "meeting-live"]);
const UNSAID: ReadonlySet<SpeechEnd> = new Set(["empty-text", "tts-off"]);

export function createTtsSink({ doc, ov, moxel, notice }: Deps): TtsSink {
  let line: SpokenLine = { gen: 0, mime: "audio/mpeg", rate: 1 };
  let sound: Uint8Array<ArrayBuffer>[] = [];
  const pill = createStopPill(doc, stop);
  const lane = createWholeFileLane({
    playing: (gen) => moxel.ttsPlayback("playing", gen),
    ended(gen) {
      if (gen === line.gen) pill.hide();
      moxel.ttsPlayback("ended", gen);
    },
  });

  ov.on("moxel:tts:wake", lane.wake);
  ov.on("moxel:tts:playing", ({ gen, mime, rate = 1 }) => {
    halt();
    line = { gen, mime: mime || "audio/mpeg", rate: rate >= 0.5 && rate <= 2 ? rate : 1 };
    pill.show();
  });
  ov.on("moxel:tts:audio-chunk", ({ mp3 }) => {
    if (mp3 instanceof Uint8Array) sound.push(new Uint8Array(mp3));
  });
  ov.on("moxel:tts:done", end);

  function end({ ok, reason }: PayloadOf<"moxel:tts:done">): void {
    if (reason && CUT.has(reason)) halt();
    else if (ok && !(reason && UNSAID.has(reason)) && sound.length) {
      const whole = sound;
      sound = [];
      return lane.play(line, whole);
    }
    sound = [];
    pill.hide();
    const sentence = explain(reason);
    if (sentence) notice(sentence);
  }

  function halt(): void {
    sound = [];
    lane.halt();
    pill.hide();
  }

  function stop(): void {
    // Asked first: after the "ended" report, the main process would take the line as heard in full.
    moxel.ttsStop().catch(() => undefined);
    halt();
  }

  return {
    stop,
    async speak(text, turnId) {
      try {
        return await moxel.ttsSpeak(text, turnId ?? undefined);
      } catch {
        return { ok: false, reason: "invoke-failed" };
      }
    },
  };
}
