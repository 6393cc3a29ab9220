import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { speak } from "#dev/test-kit/spoken.ts";
import { durationMs, samplesOf } from "#main/audio/pcm.ts";
import { deferred, sleep } from "#main/shared/async.ts";
import { EchoFilter } from "../echo.ts";
import { createDecodeGate, DECODE_PRIORITY, DECODE_TIMEOUT_MS } from "./decode-gate.ts";
import type { HostedSeam } from "./hosted-tier.ts";
import { createMeetingDevice } from "./local-tier.ts";
import { SpeechEngine, type SpeechEngineOptions } from "./speech-engine.ts";
import type { Channel, MeetingTurn } from "./types.ts";

const FRAME_MS = 30;
type Script = (string | number)[];

function createMeeting(options: Partial<SpeechEngineOptions> = {}, clock = createTestClock()) {
  const turns: MeetingTurn[] = [];
  const said: string[] = [];
  const edges: string[] = [];
  const interims: string[] = [];
  const engine = new SpeechEngine({
    clock,
    onTurn: (turn) => turns.push(turn),
    onStatus: (message) => said.push(message),
    onSpeech: (channel, speaking) => edges.push(`${channel} ${speaking}`),
    onInterim: (_channel, text) => interims.push(text),
    ...options,
  });
  const recordings = { you: speak([]), them: speak([]) };
  /** Returns exactly the words whose sound is in the audio. */
  const hear = (pcm: Uint8Array, channel: Channel) =>
    recordings[channel].hear(Float32Array.from(samplesOf(pcm), (sample) => sample / 32_768));
  const transcribe = vi.fn<HostedSeam["transcribe"]>(async (pcm, { channel }) => ({
    text: hear(pcm, channel),
  }));
  async function play(you: Script, them: Script = []) {
    Object.assign(recordings, { you: speak(you), them: speak(them) });
    for (
      let at = 0;
      at < Math.max(recordings.you.frames.length, recordings.them.frames.length);
      at++
    ) {
      for (const channel of ["you", "them"] as const) {
        engine.push(channel, recordings[channel].frames[at] ?? Buffer.alloc(960));
      }
      await clock.advance(FRAME_MS);
    }
  }
  const start = () =>
    engine.start({ speakerNames: "Ana, Ben" }, "", [], { hosted: { transcribe } });
  const texts = () => turns.map(({ text }) => text);
  return { engine, clock, turns, texts, said, edges, interims, transcribe, start, play };
}

/** What stays of the turns once the microphone's echoes are dropped. */
function withoutEchoes(turns: readonly MeetingTurn[]): MeetingTurn[] {
  const filter = new EchoFilter();
  return turns.toSorted((a, b) => a.startedAt - b.startedAt).filter((turn) => filter.keep(turn));
}

const failure = (status: number, code = "") =>
  Object.assign(new Error("refused"), { status, code });

describe("the hosted tier", () => {
  test("a call that leaks into the microphone gives each side's words once", async () => {
    const { start, play, turns } = createMeeting();
    start();
    const question = "shall we move the launch";
    await play([400, question, 2000, "yes to early May", 900], [300, question, 900]);

    expect(turns).toHaveLength(3);
    expect(withoutEchoes(turns).map(({ speaker, text }) => `${speaker}: ${text}`)).toEqual([
      `Ana: ${question}`,
      "You: yes to early May",
    ]);
  });

  test("joins a channel's utterances until the other side speaks, and finish sends the rest", async () => {
    const { engine, start, play, texts, transcribe } = createMeeting({ mergeUtterancesMs: 75_000 });
    start();
    await play([300, "one two", 1000, "three", 2700, "five", 900], [3300, "four", 900]);
    expect(texts()).toEqual(["one two three", "four"]);
    await engine.finish();
    expect([texts().at(-1), engine.mode]).toEqual(["five", "idle"]);
    expect(transcribe.mock.calls.every(([pcm]) => pcm.every((byte) => byte === 0))).toBe(true);
  });

  test("an answer that comes at once stands between the sentences around it, and is no echo", async () => {
    const { engine, start, play, turns } = createMeeting({ mergeUtterancesMs: 75_000 });
    start();
    const [question, answer] = ["could you send it by friday", "I will send it by friday"];
    // Each side begins 150 ms after the other's last word, before the pause has closed that utterance.
    await play([2250, answer, 2000], [300, question, 2100, "great thanks", 900]);
    await engine.finish();

    expect(withoutEchoes(turns).map(({ text }) => text)).toEqual([
      question,
      answer,
      "great thanks",
    ]);
  });

  test.each([0, 75_000])(
    "knows when a sentence was said, with utterances joined up to %i ms",
    async (mergeUtterancesMs) => {
      const { engine, clock, start, play, turns, transcribe } = createMeeting({
        mergeUtterancesMs,
      });
      transcribe.mockImplementation(async (pcm) => {
        const start_s = samplesOf(pcm).findIndex((sample) => (sample & 0xff) === 3) / 16_000;
        return { text: "three", segments: [{ start_s, end_s: start_s + 0.3, text: "three" }] };
      });
      start();
      const began = clock.now();
      await play([1200, "one two", 1000, "three", 900]);
      await engine.finish();
      const startedAt = turns.at(-1)?.sentences?.at(-1)?.startedAt ?? 0;
      expect(Math.abs(startedAt - began - 2800)).toBeLessThanOrEqual(FRAME_MS);
    },
  );

  test("sends a waiting piece after the idle time, and never one over the ceiling", async () => {
    const { start, play, texts, clock, transcribe } = createMeeting({ mergeUtterancesMs: 2000 });
    start();
    await play([300, "one", 900, "two", 900]);
    expect(texts()).toEqual(["one"]);
    await clock.advance(4000);
    expect(texts()).toEqual(["one", "two"]);
    for (const [pcm] of transcribe.mock.calls) expect(durationMs(pcm)).toBeLessThanOrEqual(2000);
  });

  test("retries in spoken order, reports a streak once, and drops audio that was refused", async () => {
    const { start, play, texts, said, transcribe, clock } = createMeeting();
    for (const status of [413, 503, 0]) transcribe.mockRejectedValueOnce(failure(status));
    start();
    await play([300, "lost", 900, "first", 900, "second", 900]);
    await clock.advance(10_000);
    expect(texts()).toEqual(["first", "second"]);
    expect(said).toEqual(["The Notetaker is having trouble reaching Ottervale. Trying again."]);
  });

  test.each([
    { status: 0, code: "network_error", awayMs: 600_000 },
    { status: 503, code: "session_pending", awayMs: 7_200_000 },
    { status: 0, code: "session_unsaved", awayMs: 7_200_000 },
    { status: 0, code: "timeout", awayMs: 240_000 },
    { status: 503, code: "provider_outage", awayMs: 240_000 },
    { status: 502, code: "http_502", awayMs: 240_000 },
  ])("keeps what is said during an outage ($code)", async ({ status, code, awayMs }) => {
    const { start, play, texts, transcribe, clock } = createMeeting();
    transcribe.mockRejectedValue(failure(status, code));
    start();
    await play([300, "first", 900, "second", 900]);
    await clock.advance(awayMs);
    transcribe.mockReset();
    await clock.advance(15_000);
    expect(texts()).toEqual(["first", "second"]);
  });

  test("says once that words are missing if the gateway fails for too long", async () => {
    const { start, play, texts, said, transcribe, clock } = createMeeting();
    transcribe.mockRejectedValue(failure(500));
    start();
    await play([300, "first", 900, "second", 900]);
    await clock.advance(600_000);
    transcribe.mockReset();
    await play([300, "third", 900]);
    expect(texts()).toEqual(["third"]);
    expect(said.slice(1)).toEqual([expect.stringContaining("your notes miss some words")]);
  });

  test.each([
    { name: "waits for the network", code: "network_error", text: ["last"], line: "follows" },
    { name: "gives up a gateway that fails", code: "timeout", text: [], line: "miss the last" },
  ])("a call that ends during an outage $name", async ({ code, text, line }) => {
    const { engine, start, play, texts, said, transcribe, clock } = createMeeting();
    transcribe.mockRejectedValue(failure(0, code));
    start();
    await play([300, "last", 900]);
    const finished = engine.finish();
    await clock.advance(0);
    expect(said.at(-1)).toContain("The rest of your notes follows");
    await clock.advance(7_200_000);
    transcribe.mockReset();
    await clock.advance(15_000);
    await finished;
    expect([texts(), said.at(-1)]).toEqual([text, expect.stringContaining(line)]);
  });

  test("names the full disk, also after trouble with the network", async () => {
    const { engine, start, play, texts, said, transcribe, clock } = createMeeting();
    transcribe.mockRejectedValueOnce(failure(0, "network_error"));
    transcribe.mockRejectedValue(failure(0, "session_unsaved"));
    start();
    await play([300, "last", 900]);
    await clock.advance(60_000);
    const finished = engine.finish();
    await clock.advance(0);
    expect(said).toEqual([
      expect.stringContaining("trouble reaching Ottervale"),
      expect.stringContaining("Make room on the disk"),
      expect.stringContaining("once there is room on the disk"),
    ]);
    transcribe.mockReset();
    await clock.advance(15_000);
    await finished;
    expect(texts()).toEqual(["last"]);
  });

  test("a gateway that is slow to return after an outage costs no words", async () => {
    const { engine, start, play, texts, transcribe, clock } = createMeeting();
    transcribe.mockRejectedValue(failure(0, "network_error"));
    start();
    await play([300, "last", 900]);
    const finished = engine.finish({ timeoutMs: 60_000 });
    await clock.advance(30_000);
    transcribe.mockRejectedValue(failure(503));
    await clock.advance(40_000);
    transcribe.mockReset();
    await clock.advance(30_000);
    await finished;
    expect(texts()).toEqual(["last"]);
  });

  test("a computer that sleeps right after a call costs no words", async () => {
    const { engine, start, play, texts, said, transcribe, clock } = createMeeting();
    transcribe.mockImplementationOnce(async () => {
      await sleep(clock, 20_000);
      throw failure(0, "timeout");
    });
    start();
    await play([300, "last", 900]);
    const finished = engine.finish({ timeoutMs: 60_000 });
    await clock.sleep(3_600_000);
    await clock.advance(15_000);
    await finished;
    expect([texts(), said]).toEqual([["last"], [expect.stringContaining("Trying again")]]);
  });

  test("a call that ends with much left to send waits for as long as texts arrive", async () => {
    const { engine, start, play, texts, said, transcribe, clock } = createMeeting();
    const hear = transcribe.getMockImplementation();
    transcribe.mockImplementation(async (...piece) => {
      await sleep(clock, 20_000);
      return hear?.(...piece) ?? { text: "" };
    });
    start();
    await play([300, "one", 900, "two", 900, "three", 900]);
    const finished = engine.finish({ timeoutMs: 30_000 });
    await clock.advance(60_000);
    await finished;
    expect([texts(), said]).toEqual([["one", "two", "three"], []]);
  });

  test("promises no more words when the account is refused after an outage", async () => {
    const { engine, start, play, said, transcribe, clock } = createMeeting({
      onDisabled: () => void engine.finish(),
    });
    for (let times = 0; times < 3; times++)
      transcribe.mockRejectedValueOnce(failure(0, "network_error"));
    transcribe.mockRejectedValueOnce(failure(402));
    start();
    await play([300, "one", 900, "two", 900, "three", 900]);
    await clock.advance(15_000);
    expect(said.at(-1)).toContain("this month’s credits");
  });

  test.each([
    [failure(401), "Sign in to keep taking notes."],
    [failure(402, "meeting_hours_exhausted"), "Notetaker hours"],
    [failure(400, "session_required"), "The Notetaker couldn’t start."],
    [failure(426, "client_update_required"), "Update Ottervale"],
  ])(
    "a final refusal ends transcription with one line, until the next start (%#)",
    async (error, line) => {
      const onDisabled = vi.fn();
      const { start, play, texts, said, transcribe } = createMeeting({ onDisabled });
      transcribe.mockRejectedValueOnce(error);
      start();
      await play([300, "one", 900, "two", 900]);
      expect(onDisabled).toHaveBeenCalledOnce();
      start();
      await play([300, "three", 900]);
      expect([said, texts()]).toEqual([[expect.stringContaining(line)], ["three"]]);
    },
  );

  test("a restart ends the old capture's wait, wipes its audio and emits nothing of it", async () => {
    const { engine, start, play, texts, edges, transcribe } = createMeeting();
    const hung = deferred<{ text: string }>();
    transcribe.mockReturnValueOnce(hung.promise);
    start();
    await play([300, "old", 900, "cut off"]);
    const finished = engine.finish();
    start();
    await finished;
    expect(transcribe.mock.calls[0]?.[0].some(Boolean)).toBe(false);
    expect([edges.at(-1), engine.mode]).toEqual(["you false", "hosted"]);
    await play([300, "new", 900]);
    hung.resolve({ text: "old" });
    await engine.finish();
    expect(texts()).toEqual(["new"]);
  });

  test("without an account or a device it stays idle and says why", () => {
    const { engine, said } = createMeeting();
    expect([engine.start({}), said]).toEqual(["idle", ["Sign in to take notes."]]);
  });
});

describe("the on-device tier", () => {
  function createLocalMeeting(decode: (isInterim: boolean) => Promise<string>) {
    const clock = createTestClock();
    const device = createMeetingDevice({
      clock,
      decoder: {
        status: () => ({ ready: true, binary: "decoder", model: "ggml-small.bin", reason: null }),
        transcribe: (_pcm, options) => decode(Boolean(options?.preferModel)),
        interimModelReady: () => true,
        sweepTmp() {},
      },
    });
    const meeting = createMeeting({ device }, clock);
    expect(meeting.engine.start({ whisperModelDir: "/nowhere" })).toBe("local");
    return meeting;
  }

  test("shows provisional text while speaking, but none that returns after the utterance", async () => {
    const late = deferred<string>();
    const passes = [Promise.resolve("one"), late.promise];
    const { play, interims, texts, clock } = createLocalMeeting(async (isInterim) =>
      isInterim ? (passes.shift() ?? "") : "final",
    );
    await play([300, "one two three four five six", 900]);
    late.resolve("one two three");
    await clock.advance(1);
    expect([interims, texts()]).toEqual([["one", ""], ["final"]]);
  });

  test.each([
    { messages: ["a", "b", "a", "b"], lines: [] },
    {
      messages: ["a", "a", "a", "a"],
      lines: [
        "On-device transcription keeps failing (a). Turned off until the Notetaker starts again.",
      ],
    },
    { messages: ["no model in x"], lines: ["On-device transcription unavailable: no model in x"] },
  ])("after the failures $messages", async ({ messages, lines }) => {
    const pending = [...messages];
    const { play, said } = createLocalMeeting(async (isInterim) =>
      isInterim ? "" : Promise.reject(new Error(pending.shift())),
    );
    await play([300, ...messages.flatMap(() => ["word", 900])]);
    expect(said).toEqual(lines);
  });

  test("the gate admits finals first and counts a waiter that escaped as a holder", async () => {
    const clock = createTestClock();
    const gate = createDecodeGate(clock);
    const admitted: string[] = [];
    const ask = (name: string, kind: "final" | "interim") =>
      void gate.acquire(DECODE_PRIORITY[kind]).then(() => admitted.push(name));
    for (const name of ["a", "b", "interim"]) ask(name, "interim");
    ask("final", "final");
    gate.release();
    await clock.advance(DECODE_TIMEOUT_MS);
    ask("last", "final");
    gate.release();
    await clock.advance(1);
    expect(admitted).toEqual(["a", "b", "final", "interim"]);
  });
});
