import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { buzz, speak } from "#dev/test-kit/spoken.ts";
import { samplesOf } from "#main/audio/pcm.ts";
import { createTurnDelivery } from "#main/notetaker/capture/turn-delivery.ts";
import { createLiveCues } from "#main/notetaker/live-cues/index.ts";
import { Discussion } from "#main/notetaker/recording/discussion.ts";
import type { Frame } from "#main/notetaker/stage/picture-stats.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { createEarsStarter } from "./recorder.ts";

const FRAME_MS = 30;
const TILE = 60;
const UPLOAD_MS = 2000;
const PLACEMENT = {
  screen: { x: 0, y: 0, width: 900, height: 600 },
  window: { x: 300, y: 200, width: 600, height: 200 },
};
const ROSTER = {
  view: "grid",
  tiles: ["Ana Lima", "Ben Roth"].map((name, at) => ({ name, x: at / 2, y: 0, w: 0.5, h: 1 })),
};

/** Nine grey tiles with some noise, one of them with a thin ring. */
function picture(seed: number, lit: number | null): Frame {
  const size = 3 * TILE;
  const bitmap = new Uint8Array(size * size * 4);
  for (let at = 0; at < size * size; at++) {
    const [x, y] = [at % size, Math.floor(at / size)];
    const cell = Math.floor(y / TILE) * 3 + Math.floor(x / TILE);
    const grey = 60 + ((at * 7 + seed) % 23);
    const isRing =
      cell === lit && [x % TILE, y % TILE].some((edge) => edge < 1 || edge >= TILE - 1);
    bitmap.set(isRing ? [245, 100, 110] : [grey, grey, grey], at * 4);
  }
  return { bitmap, width: size, height: size };
}

/** Ben's voice is a hiss, so that the two are told apart. */
function hiss(): Int16Array {
  let noise = 1;
  return buzz().map((sample) => {
    noise = (noise * 16_807) % 2_147_483_647;
    return Math.abs(sample) * (noise / 1_073_741_823 - 1);
  });
}

test("each line has the name of the person who said it", async () => {
  const clock = createTestClock();
  const discussion = new Discussion(1);
  /** What each person is shown to have said. */
  const said = new Map<string, string[]>();
  /** The tile with the ring. */
  let lit: number | null = null;
  let seed = 0;
  const provider = {
    provider: "managed",
    keyless: false,
    ready: true,
    supportsImages: true,
    async stream({ feature, onToken }: { feature?: string; onToken?: (token: string) => void }) {
      onToken?.(feature === "roster" ? JSON.stringify(ROSTER) : "PASS");
      return "";
    },
  };
  const liveCues = createLiveCues({
    clock,
    state: { cueRun: null },
    send: () => {},
    settings: () => ({ ...DEFAULTS, apiKeys: {}, meetingCues: true }),
    createProvider: () => provider,
    capturing: () => true,
    isUserBusy: () => false,
    sessionId: async () => "session",
    tellOverlays: () => {},
    recentTurns: (count) => discussion.transcript.recent(count),
    account: () => ({}),
    knowledgeExcerpts: async () => "",
    pastMeetings: async () => "",
    stage: {
      clock,
      camera: {
        windowTitles: async () => ["Planning | Microsoft Teams"],
        callPlacement: async () => PLACEMENT,
        frame: async () => picture(seed++, lit),
        captureTeamsWindow: async () => ({
          image: "data:image/jpeg;base64,AA",
          scope: "window",
          placement: PLACEMENT,
        }),
        mayUseScreen: () => false,
      },
      isScreenLocked: () => false,
      provider: () => provider,
      sessionId: () => "session",
      noticeScreenPermissionOnce: () => {},
    },
  });
  liveCues.syncCues();
  await clock.advance(10_000);

  const ANA =
    "we have looked at all the numbers with the people from sales and with our own people too and the price can stay as it is for this year and for the one after it";
  const BEN = "that is good news for the team in the north";
  const MORE = "they have asked me about it for weeks now";
  const sound = speak([ANA, 900, BEN, 900, MORE, 8000], (word) =>
    ANA.split(" ").includes(word) ? buzz() : hiss(),
  );
  const ears = createEarsStarter({
    core: {
      clock,
      settings: { getSettings: () => ({}) },
      send: () => {},
      quitting: () => false,
    } as never,
    stt: { sttRoute: () => ({ engine: "hosted-batch" }), batchTerms: () => [] } as never,
    onDevice: undefined,
    async transcribe(pcm) {
      const text = sound.hear(Float32Array.from(samplesOf(pcm), (sample) => sample / 32_768));
      await new Promise<void>((done) => clock.after(UPLOAD_MS, done));
      return { text };
    },
    deliver: createTurnDelivery({
      clock,
      send: (_channel, ...[turn]) => {
        const { text, speaker, screenName } = Object(turn);
        const name = String(screenName ?? speaker);
        said.set(name, [...(said.get(name) ?? []), String(text)]);
      },
      neighbours: { liveCues },
      isCurrent: () => true,
      added: () => {},
      correct: () => {},
    }),
    noteSpeech: (channel, isSpeaking) => liveCues.noteSpeech(channel, isSpeaking),
  })(discussion, () => {});

  const anaEnds = speak([ANA]).frames.length;
  for (const [at, frame] of sound.frames.entries()) {
    lit = at < anaEnds ? 4 : 5;
    ears.push("them", frame);
    await clock.advance(FRAME_MS);
  }
  await clock.advance(10_000);
  expect([...said].map(([name, texts]) => `${name}: ${texts.join(" ")}`)).toEqual([
    `Ana Lima: ${ANA}`,
    `Ben Roth: ${BEN} ${MORE}`,
  ]);
});
