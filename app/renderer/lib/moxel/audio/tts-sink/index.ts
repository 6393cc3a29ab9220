/**
 * NAME     index: where his voice comes out
 * PURPOSE  the main window plays every line he says, while hidden too, and tells when it is really heard
 * SCOPE    createTtsSink, once a page
 * NOTES    a new line ends the one before it; who wants a line heard out waits before asking for the next
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { SpeakResult, SpeechEnd } from "#bridge/types/speech.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import { explain } from "./explain.ts";
import { createStopPill } from "./stop-pill.ts";
import { createWholeFileLane, type SpokenLine } from "./whole-file-lane.ts";

export interface TtsSink {
  /** Has a text spoken; `turnId` is the answer's own. Never rejects. */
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
  /** A line was not spoken, and there is something to know about it. */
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
    halt();
    moxel.ttsStop().catch(() => undefined); // he is silent here already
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
