import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { speak } from "#dev/test-kit/spoken.ts";
import { samplesOf } from "#main/audio/pcm.ts";
import { createTurnDelivery } from "#main/notetaker/capture/turn-delivery.ts";
import { createLiveCues } from "#main/notetaker/live-cues/index.ts";
import { Discussion } from "#main/notetaker/recording/discussion.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import type { Channel } from "#main/speech/engine/types.ts";
import { createEarsStarter } from "./recorder.ts";

const FRAME_MS = 30;
const UPLOAD_MS = 1000;
const QUESTION = "how do we export the budget report";

/** A recording with live cues, from the sound of both sides to the line beside Moxel. */
function createCall() {
  const clock = createTestClock();
  const discussion = new Discussion(1);
  const recordings = { you: speak([]), them: speak([]) };
  const cues: { text: string; at: number }[] = [];
  const provider = {
    provider: "managed",
    keyless: false,
    ready: true,
    supportsImages: false,
    async stream({ feature, onToken }: { feature?: string; onToken?: (token: string) => void }) {
      onToken?.(feature === "digest" ? "" : "From the file menu.");
      return "";
    },
  };
  const liveCues = createLiveCues({
    clock,
    state: { cueRun: null },
    send: () => {},
    settings: () => ({ ...DEFAULTS, apiKeys: {}, meetingCues: true, meetingCueVision: false }),
    createProvider: () => provider,
    capturing: () => true,
    isUserBusy: () => false,
    sessionId: async () => "session",
    tellOverlays: (cue) => "text" in cue && cues.push({ text: cue.text, at: clock.now() }),
    recentTurns: (count) => discussion.transcript.recent(count),
    account: () => ({}),
    knowledgeExcerpts: async () => "",
    pastMeetings: async () => "",
    stage: {} as never,
  });
  liveCues.syncCues();
  const ears = createEarsStarter({
    core: {
      clock,
      settings: { getSettings: () => ({}) },
      send: () => {},
      quitting: () => false,
    } as never,
    stt: { sttRoute: () => ({ engine: "hosted-batch" }), batchTerms: () => [] } as never,
    onDevice: undefined,
    async transcribe(pcm, { channel }) {
      const sound = Float32Array.from(samplesOf(pcm), (sample) => sample / 32_768);
      const text = recordings[channel].hear(sound);
      await new Promise<void>((done) => clock.after(UPLOAD_MS, done));
      return { text };
    },
    deliver: createTurnDelivery({
      clock,
      send: () => {},
      neighbours: { liveCues },
      isCurrent: () => true,
      added: () => {},
      correct: () => {},
    }),
    noteSpeech: (channel, isSpeaking) => liveCues.noteSpeech(channel, isSpeaking),
  })(discussion, () => {});

  /** Plays both sides, and returns when the last word of each ended. */
  async function play(script: Record<Channel, (string | number)[]>) {
    Object.assign(recordings, { you: speak(script.you), them: speak(script.them) });
    const length = Math.max(recordings.you.frames.length, recordings.them.frames.length);
    for (let at = 0; at < length; at++) {
      for (const channel of ["you", "them"] as const)
        ears.push(channel, recordings[channel].frames[at] ?? Buffer.alloc(960));
      await clock.advance(FRAME_MS);
    }
  }
  return { clock, cues, play, discussion };
}

test("a question put to the user brings an answer while it is still open", async () => {
  const { clock, cues, play } = createCall();
  const askedAt = clock.now() + speak([300, QUESTION]).frames.length * FRAME_MS;
  await play({ you: [], them: [300, QUESTION, 10_000] });
  expect(cues.map(({ text }) => text)).toEqual(["From the file menu."]);
  expect((cues[0]?.at ?? Infinity) - askedAt).toBeLessThan(3000);
});

test("a question that the user has answered brings nothing", async () => {
  const { cues, play, discussion } = createCall();
  const answer =
    "from the file menu you choose export and then the spreadsheet with all of the rows";
  await play({ them: [300, QUESTION, 20_000], you: [3500, answer, 900] });
  expect(discussion.transcript.turns.map(({ text }) => text)).toContain(QUESTION);
  expect(cues).toEqual([]);
});
