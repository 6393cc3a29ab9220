/*
 * Runs transcribePcm against a made-up service, with generated sound and no network. The service
 * logs the seconds it accepted, the session calls and the waits, and the tests compare these logs
 * with the chunks returned. A test steers it by throwing from refuse, or by replacing one of its
 * functions. Waits are only noted and end at once, so retries take no real time.
 */
import { expect, test } from "vitest";
import type { TranscribeOptions } from "#main/services/gateway/lanes.ts";
import { type ListenDeps, type ListenProgress, transcribePcm } from "./transcribe.ts";

/** A tone with a short pause every two seconds. */
function speech(seconds: number): Uint8Array {
  // The last 0.3 seconds of every two are silent, for instance from 1.7 to 2.0, which gives the
  // cutting known places to look for.
  const isPause = (at: number) => (at / 16_000) % 2 > 1.7;
  const samples = Int16Array.from({ length: seconds * 16_000 }, (_, at) =>
    isPause(at) ? 0 : 8000 * Math.sin(at / 9),
  );
  return new Uint8Array(samples.buffer);
}

/** `refuse` throws for the requests that the service refuses. */
function service(refuse: (seconds: number, count: number) => void = () => {}) {
  const heard: number[] = [];
  const calls: string[] = [];
  const waits: number[] = [];
  const deps: ListenDeps = {
    lanes: {
      sessions: {
        open: async () => (calls.push("open"), { sessionId: "s1" }),
        beat: async () => (calls.push("beat"), { ok: true, stop: null }) as never,
        close: async () => calls.push("close"),
      },
      async transcribe({ wav }: TranscribeOptions) {
        // A 44-byte WAV header, then 32,000 bytes a second for 16 kHz, 16-bit, one channel:
        // 320,044 bytes are 10 seconds.
        const seconds = (wav.length - 44) / 32_000;
        // Comes before the push, so a refused request isn't in heard. The count given to refuse is
        // the number of requests accepted so far, and it stays the same while one piece is
        // retried.
        refuse(seconds, heard.length);
        heard.push(seconds);
        return {
          text: `part ${heard.length}`,
          language: "de",
          languageSource: "",
          durationS: null,
          maxChunkS: null,
          segments: [],
        };
      },
    },
    wait: async (ms) => void waits.push(ms),
  };
  return { deps, heard, calls, waits };
}

const refusal = (fields: object) => Object.assign(new Error("refused"), fields);

test("hears a long recording in pieces that end in a pause", async () => {
  const { deps, heard, calls } = service();
  const shares: number[] = [];
  const { language, chunks } = await transcribePcm(speech(150), {
    ...deps,
    report: (share) => shares.push(share),
  });
  expect(language).toBe("de");
  // The sum shows that no sound is lost or heard twice at the cuts.
  expect(heard.reduce((sum, seconds) => sum + seconds, 0)).toBe(150);
  for (const { offset_s, duration_s } of chunks.slice(0, -1)) {
    expect(duration_s).toBeLessThanOrEqual(75);
    // The 0.02 keeps a cut right at the end of a pause valid: an end at 74 gives 73.98 % 2 = 1.98,
    // where 74 % 2 would be 0.
    expect((offset_s + duration_s - 0.02) % 2).toBeGreaterThan(1.6);
  }
  expect(chunks.map(({ text }) => text)).toEqual(heard.map((_, at) => `part ${at + 1}`));
  expect(chunks[1]?.offset_s).toBe(heard[0]);
  expect([shares.at(-1), calls[0], calls.at(-1)]).toEqual([1, "open", "close"]);
});

test("waits for a network that is away when the listening begins", async () => {
  const { deps, heard, waits } = service();
  const { sessions } = deps.lanes;
  let isAway = true;
  const open: typeof sessions.open = async (...session) => {
    if (!isAway) return sessions.open(...session);
    isAway = false;
    throw refusal({ status: 0, code: "network_error" });
  };
  const lanes = { ...deps.lanes, sessions: { ...sessions, open } };
  await transcribePcm(speech(10), { ...deps, lanes });
  expect([waits, heard]).toEqual([[2000], [10]]);
});

test.each([
  { name: "goes on in a new session after the old one ended", refusals: 1, opened: 2 },
  { name: "gives up when the new session is refused, too", refusals: 2, opened: 2 },
])("$name", async ({ refusals, opened }) => {
  let left = refusals;
  const { deps, heard, calls } = service((_, count) => {
    // The first piece passes and the second is refused. left goes down only when count is 1, so it
    // counts refusals of that one piece.
    if (count === 1 && left-- > 0) throw refusal({ status: 400, code: "session_required" });
  });
  const listened = transcribePcm(speech(100), deps).then(({ chunks }) => chunks.length);
  // The catch turns a rejection into a value, so one expectation serves both rows.
  await expect(listened.catch(() => "failed")).resolves.toBe(refusals === 1 ? 2 : "failed");
  expect(heard).toHaveLength(refusals === 1 ? 2 : 1);
  expect(calls.filter((call) => call === "open")).toHaveLength(opened);
});

test("silence costs no session", async () => {
  const { deps, calls } = service();
  // The given language comes back unchanged, since nothing is sent that could detect one.
  expect(await transcribePcm(new Uint8Array(), { ...deps, language: "hi" })).toEqual({
    language: "hi",
    chunks: [],
  });
  expect(calls).toEqual([]);
});

test("goes on where it was stopped, for the same sound only", async () => {
  const first = service((_, count) => {
    // The third request fails for good, after two pieces were accepted and saved.
    if (count === 2) throw refusal({ status: 400 });
  });
  let saved: ListenProgress | undefined;
  const onProgress = async (progress: ListenProgress) => void (saved = progress);
  const sound = speech(200);
  await expect(transcribePcm(sound, { ...first.deps, onProgress })).rejects.toThrow("refused");
  expect(first.calls.at(-1)).toBe("close");

  const second = service();
  const { chunks } = await transcribePcm(sound, { ...second.deps, resume: saved });
  // Two pieces come from the saved progress, so the service hears only the others.
  expect(second.heard).toHaveLength(chunks.length - 2);
  expect(chunks.slice(0, 2)).toEqual(saved?.chunks);

  const other = service();
  // The sound is a second shorter than the saved one, so the progress doesn't fit and all 199
  // seconds are heard anew.
  await transcribePcm(speech(199), { ...other.deps, resume: saved });
  expect(other.heard.reduce((sum, seconds) => sum + seconds, 0)).toBe(199);
});

test("waits as long as the service asks, and halves what is too long", async () => {
  let isBusy = true;
  const { deps, heard, waits } = service((seconds) => {
    if (isBusy) {
      isBusy = false;
      // retryAfter is in seconds and the noted wait in milliseconds, hence 7000 below.
      throw refusal({ status: 503, retryAfter: 7 });
    }
    if (seconds > 40) throw refusal({ status: 400, code: "chunk_too_long" });
  });
  const { chunks } = await transcribePcm(speech(100), deps);
  expect(waits).toEqual([7000]);
  expect(Math.max(...heard)).toBeLessThanOrEqual(40);
  const ends = chunks.map(({ offset_s, duration_s }) => offset_s + duration_s);
  // Each piece must start exactly where the one before it ended, also where a refused piece was
  // halved.
  expect(ends.slice(0, -1)).toEqual(chunks.slice(1).map(({ offset_s }) => offset_s));
  expect(ends.at(-1)).toBe(100);
});

test("a service that never answers is reported as a failure of the service", async () => {
  const { deps, waits } = service();
  const transcribe = ({ signal }: TranscribeOptions) =>
    new Promise<never>((_, reject) => {
      // Settles only when the signal aborts, so the 1 ms deadline is what ends each attempt.
      signal?.addEventListener("abort", () => reject(signal.reason));
    });
  const lanes = { ...deps.lanes, transcribe };
  const listened = transcribePcm(speech(10), { ...deps, lanes, chunkDeadlineMs: 1 });
  await expect(listened).rejects.toMatchObject({ code: "upstream_timeout", action: "retry" });
  // Four waits are noted before the failure is reported.
  expect(waits).toHaveLength(4);
});

test("a stop ends it at once", async () => {
  const stop = new AbortController();
  // The stop comes during the first request. That piece is still logged as heard, but no second
  // one is sent, and the session is closed all the same.
  const { deps, heard, calls } = service(() => stop.abort());
  await expect(transcribePcm(speech(150), { ...deps, signal: stop.signal })).rejects.toThrow(
    "stopped",
  );
  expect(heard).toHaveLength(1);
  expect(calls.at(-1)).toBe("close");
});
