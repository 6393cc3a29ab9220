/**
 * NAME     speak-fields: what a voice is asked with, besides the text and the abort signal
 * PURPOSE  A live line and one rendered ahead use the same voice, language and turn.
 * SCOPE    createSpeakFields; VoiceChoice
 */
import { createLog } from "#main/shared/log.ts";
import type { LineVoice } from "../gates/tts-settings.ts";
import type { SpeakRequest, TtsHandle } from "../index.ts";
import { speakTimingOpts } from "../timing.ts";
import { parseVoiceTable, type VoiceTable } from "../voice-table.ts";

const log = createLog("voice-table");

/** Identifies how a line sounds. */
export interface VoiceChoice {
  handle: TtsHandle;
  settings: { tts?: LineVoice };
  language: string;
}

export interface LineMetering {
  /** Null makes the line a turn of its own; undefined uses the talk turn in flight. */
  turnId?: string | null | undefined;
  lane: NonNullable<SpeakRequest["timingLane"]>;
  onRev?: SpeakRequest["onMeta"];
}

export interface SpeakFields {
  readonly speakFields: (
    voice: VoiceChoice,
    metering: LineMetering,
  ) => Omit<SpeakRequest, "text" | "signal">;
  /** The vendor voice for this language, in a development run whose table names one. */
  readonly devVoice: (voice: VoiceChoice) => { voiceId?: string };
  /** Null in a packaged build. */
  readonly devVoiceTable: () => VoiceTable | null;
}

interface Deps {
  packaged: boolean;
  env: Readonly<Record<string, string | undefined>>;
  gateway: () => SpeakRequest["gateway"];
  talkTurnId: () => string | null;
  /** Receives the revision of every gateway line, so that a new voice retires cached audio. */
  noteLineRev: (voice: VoiceChoice, rev: string | null) => void;
}

export function createSpeakFields(deps: Deps): SpeakFields {
  let table: VoiceTable | null = null;

  function devVoiceTable(): VoiceTable | null {
    if (deps.packaged || table) return table;
    const parsed = parseVoiceTable(deps.env["CARTESIA_VOICE_TABLE"]);
    if (parsed.problems.length > 0) log.info(`dropped ${parsed.problems.length} entries`);
    table = parsed.table;
    return table;
  }

  function devVoice({ handle, language }: VoiceChoice): { voiceId?: string } {
    const voiceId = handle.name === "cartesia" && devVoiceTable()?.get(language);
    return voiceId ? { voiceId } : {};
  }

  return {
    devVoice,
    devVoiceTable,
    speakFields(voice, { turnId, lane, onRev }) {
      const { handle, language } = voice;
      if (handle.name !== "managed")
        return { language, ...devVoice(voice), ...speakTimingOpts(handle.name, lane) };
      return {
        language,
        gateway: deps.gateway(),
        turnId: turnId === undefined ? deps.talkTurnId() : turnId,
        onMeta(meta) {
          deps.noteLineRev(voice, meta.voiceRev);
          onRev?.(meta);
        },
      };
    },
  };
}
