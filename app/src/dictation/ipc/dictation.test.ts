import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { PerfTelemetry } from "../perf-telemetry.ts";
import { registerDictationIpc } from "./dictation.ts";

test("only the main window may start dictation and read its timings", async () => {
  const channels = createTestChannels();
  const perf = new PerfTelemetry();
  const startDictation = vi.fn(async () => ({ ok: true, mic: "native" }));
  const stopDictation = vi.fn();
  registerDictationIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    startDictation,
    stopDictation,
    perf,
  });
  perf.recordCleanup(30, 12);
  perf.recordCleanup(10, 12);
  for (let i = 0; i < 101; i++) perf.recordDecode(i, 1000, "small");

  for (const channel of ["dictation:start", "dictation:stop", "dictation:perf-stats"] as const)
    expect(await channels.as("overlay").ask(channel)).toEqual({ ok: false });
  expect([startDictation, stopDictation].map((one) => one.mock.calls)).toEqual([[], []]);

  expect(await channels.ask("dictation:start")).toEqual({ ok: true, mic: "native" });
  expect(await channels.ask("dictation:stop")).toEqual({ ok: true });
  expect(await channels.ask("dictation:perf-stats")).toMatchObject({
    ok: true,
    stats: {
      cleanup: { count: 2, avg: 20, p50: 30, p95: 30, max: 30 },
      decode: { count: 100, avg: 51, max: 100 },
      injection: { count: 0, avg: 0, p50: 0, p95: 0, max: 0 },
      sampleCounts: { decodes: 100, cleanups: 2, interimDecodes: 0, injections: 0 },
    },
  });
});
