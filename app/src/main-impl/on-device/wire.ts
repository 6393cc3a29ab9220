/**
 * NAME     wire: connects the on-device decoder to the settings and to the talk hold
 * PURPOSE  Every decode reads the program, the model folder and the language of the moment.
 * SCOPE    The `onDevice` feature. Loaded in development runs only.
 */
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { createMeetingDevice } from "#main/speech/engine/local-tier.ts";
import { TrainingCollector } from "#main/speech/on-device/training-collector.ts";
import {
  decodeOptionsOf,
  INTERIM_MODEL,
  interimModelReady,
  status,
  transcribe,
} from "#main/speech/on-device/whisper.ts";
import { getSttProvider } from "#main/speech/provider.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";
import type { OnDevice } from "./contract.ts";

const log = createLog("on-device");

export const needs = ["stt"] as const;

export function wire(core: Core, { stt }: Needs<typeof needs>): OnDevice {
  const settings = () => core.settings.getSettings();
  const decoderStatus = () => status(decodeOptionsOf(settings()));

  stt.parts.contribute({
    deviceReady: () => settings().stt.provider === "cartesia" || decoderStatus().ready,
    openDevice: () =>
      getSttProvider(settings(), { packaged: false, onStatus: (line) => log.warn(line) }),
  });

  return {
    meetingDevice: createMeetingDevice({ clock: core.clock }),
    status: decoderStatus,
    transcribe: (audio, options) =>
      transcribe(audio, { ...decodeOptionsOf(settings()), ...options }),
    interimReady: () => interimModelReady(decodeOptionsOf(settings())),
    transcribeInterim: (audio) =>
      transcribe(audio, { ...decodeOptionsOf(settings()), preferModel: INTERIM_MODEL }),
    collect(pcm, transcript) {
      const { collectTraining: enabled, trainingDir: dir } = settings();
      attempt(() =>
        new TrainingCollector({ enabled, dir }).collect(pcm, transcript, { channel: "you" }),
      );
    },
  };
}
