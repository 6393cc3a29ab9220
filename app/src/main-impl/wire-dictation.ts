/**
 * NAME     wire-dictation: the main window's door to dictation
 * PURPOSE  a window starts and stops what the dictation chord does, and sees how long each step takes
 * SCOPE    services.dictationPerf, into which every run records; services.dictation, which does the dictating
 */
import { registerDictationIpc } from "#main/dictation/ipc/dictation.ts";
import { PerfTelemetry } from "#main/dictation/perf-telemetry.ts";
import type { Root } from "./root.ts";

declare module "./state.ts" {
  interface Services {
    /** Absent while there is no recogniser: nothing starts. */
    dictation: {
      /** What it answers goes to the window as it is. */
      startDictation: () => Promise<unknown>;
      /** With `discard`, what is still being said is dropped. */
      stopDictation: (options?: { discard?: boolean }) => unknown;
    };
    dictationPerf: PerfTelemetry;
  }
}

export function onReady({ channels, fromTrustedFrame, services }: Root): void {
  const perf = new PerfTelemetry();
  services.dictationPerf = perf;
  registerDictationIpc({
    channels,
    fromTrustedFrame,
    startDictation: () =>
      services.dictation?.startDictation() ?? { ok: false, reason: "unavailable" },
    stopDictation: () => services.dictation?.stopDictation(),
    perf,
  });
}
