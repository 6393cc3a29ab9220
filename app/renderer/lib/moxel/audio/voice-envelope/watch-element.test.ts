import { expect, test } from "vitest";
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import { decodeLine } from "./decode-line.ts";
import type { DecodedAudio } from "./levels.ts";
import { watchElement, type WatchOptions } from "./watch-element.ts";

const FILE = Uint8Array.of(1, 2, 3);

function audioOf(ms: number, sampleRate = 1000): DecodedAudio {
  const samples = new Float32Array((ms * sampleRate) / 1000).fill(0.1);
  return { sampleRate, numberOfChannels: 1, getChannelData: () => samples };
}

function watch(options: Partial<WatchOptions> = {}) {
  const element = Object.assign(new EventTarget(), { currentTime: 0, playbackRate: 2 });
  const sent: TtsEnvelope[] = [];
  let clock = 0;
  const handle = watchElement(element, FILE, {
    gen: 4,
    out: (message) => sent.push(message),
    decode: async () => audioOf(50),
    now: () => clock,
    ...options,
  });
  function fire(event: "playing" | "timeupdate", at: number, positionS: number): void {
    [clock, element.currentTime] = [at, positionS];
    element.dispatchEvent(new Event(event));
  }
  return { ...handle, sent, fire, said: () => sent.map(({ kind, at }) => `${kind} ${at}`) };
}

test("levels decoded early wait for the start", async () => {
  const { decoded, fire, said, sent } = watch();
  await decoded;
  expect(said()).toEqual([]);
  fire("playing", 5_050, 0.1);
  expect(said()).toEqual(["start 5000", "env 5000"]);
  expect(sent[1]).toMatchObject({ gen: 4, hopMs: 5, env: new Uint8Array(5).fill(80) });
});

test("levels decoded after a clock keep the start's stamp", async () => {
  const { decoded, fire, said } = watch();
  fire("playing", 5_000, 0);
  fire("timeupdate", 5_290, 0.5);
  await decoded;
  expect(said()).toEqual(["start 5000", "clock 5040", "env 5000"]);
});

test("refines the start from the earliest estimate, and announces only real moves", () => {
  const { fire, said } = watch({ decode: () => new Promise(() => {}) });
  fire("playing", 5_000, 0);
  fire("timeupdate", 5_100, 0.02); // too early to trust
  fire("timeupdate", 5_220, 0.5);
  fire("timeupdate", 5_900, 1); // a late event
  fire("timeupdate", 5_000, 2.5); // past the window
  fire("playing", 6_480, 3); // a resume that moves it by 10 ms
  fire("playing", 6_490, 3);
  expect(said()).toEqual(["start 5000", "clock 4970", "clock 4990"]);
});

test.each(["stopped", "superseded"])("a %s line sends nothing more", async (how) => {
  let isLive = true;
  const { decoded, fire, said, ...handle } = watch({ live: () => isLive });
  fire("playing", 5_000, 0);
  if (how === "stopped") handle.stop();
  else isLive = false;
  await decoded;
  isLive = true;
  fire("playing", 9_000, 1);
  expect(said()).toEqual(["start 5000"]);
});

test("a line that cannot be decoded still starts", async () => {
  const { decoded, fire, said } = watch({ decode: async () => audioOf(50, 999) });
  fire("playing", 5_000, 0);
  expect([await decoded, said()]).toEqual([null, ["start 5000"]]);
});

test("a long line is cut to one message, and the caller's bytes survive decoding", async () => {
  const line = await decodeLine(FILE, async (bytes) => {
    structuredClone(bytes, { transfer: [bytes] });
    return audioOf(121_000);
  });
  expect(line).toMatchObject({ durationMs: 121_000, truncated: true });
  expect([line?.levels.length, FILE.length]).toEqual([12_000, 3]);
});
