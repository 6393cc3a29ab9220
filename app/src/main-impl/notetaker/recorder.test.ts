import { expect, test } from "vitest";
import { converse } from "#dev/test-kit/call-talk.ts";
import { teamsPicture } from "#dev/test-kit/teams-picture.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { buzz, speak, type Spoken } from "#dev/test-kit/spoken.ts";
import { samplesOf } from "#main/audio/pcm.ts";
import { AxSpeakerWatch } from "#main/notetaker/ax-speaker/index.ts";
import { createTurnDelivery } from "#main/notetaker/capture/turn-delivery.ts";
import { createLiveCues } from "#main/notetaker/live-cues/index.ts";
import type { Neighbours } from "#main/notetaker/neighbours.ts";
import { Discussion } from "#main/notetaker/recording/discussion.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { countWords } from "#main/shared/count-words.ts";
import type { Channel, Heard, TranscribeRequest } from "#main/speech/engine/types.ts";
import { createEarsStarter } from "./recorder.ts";

const FRAME_MS = 30;
const UPLOAD_MS = 1500;
/** The call's window shows a speaker this late. */
const SHOWN_AFTER_MS = 250;
const SILENCE = Buffer.alloc(960);

interface Options {
  /** The recogniser. */
  hear: (pcm: Buffer, request: TranscribeRequest) => Heard;
  neighbours?: Pick<Neighbours, "speakerNames" | "liveCues">;
  /** Takes the lines that the main window is shown. */
  show?: (turn: object) => void;
}

/** A recording, from the sound of both sides to the lines of its transcript. */
function createRecording(
  { clock, discussion }: ReturnType<typeof createCall>,
  { hear, neighbours = {}, show = () => {} }: Options,
) {
  const ears = createEarsStarter({
    core: {
      clock,
      settings: { getSettings: () => ({}) },
      send: () => {},
      quitting: () => false,
    } as never,
    stt: { sttRoute: () => ({ engine: "hosted-batch" }), batchTerms: () => [] } as never,
    onDevice: undefined,
    async transcribe(pcm, request) {
      const heard = hear(pcm, request);
      await new Promise<void>((done) => clock.after(UPLOAD_MS, done));
      return heard;
    },
    deliver: createTurnDelivery({
      clock,
      send: (_channel, ...[turn]) => show(Object(turn)),
      neighbours,
      isCurrent: () => true,
      added: () => {},
      correct: () => {},
    }),
    noteSpeech: (channel, isSpeaking) => neighbours.liveCues?.noteSpeech(channel, isSpeaking),
  })(discussion, () => {});
  async function play(
    { you = [], them = [] }: Partial<Record<Channel, readonly Buffer[]>>,
    frameMs = FRAME_MS,
  ) {
    for (let at = 0; at < Math.max(you.length, them.length); at++) {
      ears.push("you", you[at] ?? SILENCE);
      ears.push("them", them[at] ?? SILENCE);
      await clock.advance(frameMs);
    }
  }
  return { ears, play };
}

function createCall() {
  const clock = createTestClock();
  return { clock, discussion: new Discussion(clock.now(), "call") };
}

const hearSpoken = (sound: Spoken, pcm: Buffer): Heard => ({
  text: sound.hear(Float32Array.from(samplesOf(pcm), (sample) => sample / 32_768)),
});

interface CueOptions {
  settings?: Partial<typeof DEFAULTS>;
  /** What the model answers to a request for this feature. */
  reply: (feature: string | undefined) => string;
  say?: (text: string) => void;
  camera?: object;
}

function startLiveCues({ clock, discussion }: ReturnType<typeof createCall>, options: CueOptions) {
  const provider = {
    provider: "managed",
    keyless: false,
    ready: true,
    supportsImages: true,
    async stream({ feature, onToken }: { feature?: string; onToken?: (token: string) => void }) {
      onToken?.(options.reply(feature));
      return "";
    },
  };
  const liveCues = createLiveCues({
    clock,
    state: { cueRun: null },
    send: () => {},
    settings: () => ({ ...DEFAULTS, apiKeys: {}, meetingCues: true, ...options.settings }),
    createProvider: () => provider,
    capturing: () => true,
    isUserBusy: () => false,
    sessionId: async () => "session",
    tellOverlays: (cue) => "text" in cue && options.say?.(cue.text),
    recentTurns: (count) => discussion.transcript.recent(count),
    account: () => ({}),
    knowledgeExcerpts: async () => "",
    pastMeetings: async () => "",
    stage: {
      clock,
      camera: options.camera as never,
      isScreenLocked: () => false,
      provider: () => provider,
      sessionId: () => "session",
      noticeScreenPermissionOnce: () => {},
    },
  });
  liveCues.syncCues();
  return liveCues;
}

test.each([
  { what: "what was said during an outage", frameMs: FRAME_MS },
  { what: "a sentence that a busy computer hears all at once", frameMs: 0 },
])("a call without headphones is in the notes once, also $what", async ({ frameMs }) => {
  const call = createCall();
  const { clock, discussion } = call;
  const sound = speak([300, "shall we move the launch to early May", 900]);
  const endsAt = { you: clock.now() + 240_000, them: clock.now() + 250_000 };
  const hear: Options["hear"] = (pcm, { channel }) => {
    // Each side tries again at its own times.
    if (clock.now() < endsAt[channel])
      throw Object.assign(new Error("offline"), { status: 0, code: "network_error" });
    return hearSpoken(sound, pcm);
  };
  await createRecording(call, { hear }).play({ you: sound.frames, them: sound.frames }, frameMs);
  await clock.advance(300_000);
  expect(discussion.transcript.turns.map(({ channel, text }) => `${channel}: ${text}`)).toEqual([
    "them: shall we move the launch to early May",
  ]);
});

const MEETING = `Ana Lima: Priya, can you send the texts to the agency?
Priya Nair: I'll do it today.
Ben Roth: They need the pictures, too, or they can't begin with the brochure.
Priya Nair: Right.
Tom Ekberg: How many pages will it have?
Ben Roth: Twelve, if nothing changes. The printer has kept a place for us in the second week of March.
You: I can write the page about the workshops.
Ana Lima: That would help.
Tom Ekberg: When do you need the prices?
Ana Lima: By Wednesday.
Tom Ekberg: Then I have to ask the office in Graz first, because nobody here knows what the new rooms cost.
Priya Nair: Ask for Eva, she answers at once.
Tom Ekberg: Thanks.
You: Should we mention the garden? People ask me about it every single week.
Ben Roth: Yes, with a photo.
Ana Lima: Mine are from last summer.
Ben Roth: Those are fine.
Priya Nair: What about the map? The old one still shows the car park that they closed.
Tom Ekberg: I'll draw a new one.
Ana Lima: Lovely. Then we only miss a title, and I'd like to hear three ideas from each of you on Friday.`;

/** The user agrees, repeats what was said and answers over the last words. */
const FAMILY_CALL = `Mum: So, what about Christmas? Are you coming on the twenty third or on the twenty fourth?
You: On the twenty third.
Mum: Oh good. Then I can make the soup that the children like.
You: The soup, yes.
Sam: I can't come before the twenty fourth, I have to work until two.
You: Until two?
Sam: Until two. They pay double, so it's fine.
Dad: Who is going to bring the tree this year? My back isn't what it used to be, and the neighbour has sold his van.
You: I'll bring it.
Mum: Not such a big one.
You: No, no.
Dad: The last one touched the ceiling.
You: Sure.
Mum: And what do you all want to eat on the first day? I thought of fish, but your brother doesn't like it.
You: Fish is good.
Sam: I like fish.
Mum: Wonderful. I have to go, there's somebody at the door.
You: Okay. Love you.
Mum: Love you all. Bye.
You: Bye.`;

const CALLS = [
  { who: "people who answer each other at once", script: MEETING },
  { who: "relatives whom the user interrupts", script: FAMILY_CALL, interruptions: 0.9 },
];

test.each(
  [false, true].flatMap((hasLoudspeakers) => CALLS.map((call) => ({ ...call, hasLoudspeakers }))),
)("$who keep their words, loudspeakers: $hasLoudspeakers", async ({ script, ...how }) => {
  const lines = script.split("\n").map((line) => {
    const [speaker = "", text = ""] = line.split(": ");
    return { speaker, text };
  });
  const talk = converse(lines, { ...how, misheard: 0.05 });
  const turns = await notesOf(talk);
  const them = turns.filter(({ channel }) => channel === "them");
  const mine = turns
    .filter(({ channel }) => channel === "you")
    .map(({ text }) => text)
    .join(" ");
  const others = new Set<unknown>(lines.map(({ speaker }) => speaker));
  others.delete("You");
  const said = { right: 0, wrong: 0, all: 0, own: 0 };
  let ownTo = 0;
  for (const { speaker, text } of lines)
    for (const sentence of text.split(/(?<=[.?!]) /)) {
      const words = countWords(sentence);
      if (speaker === "You") {
        const from = mine.indexOf(sentence, ownTo);
        expect(from, `${sentence} in: ${mine.slice(ownTo)}`).not.toBe(-1);
        ownTo = from + sentence.length;
        said.own += words;
        continue;
      }
      const notedAs = them.find((turn) => turn.text.includes(sentence))?.speaker;
      said.all += words;
      if (notedAs === speaker) said.right += words;
      else if (others.has(notedAs)) said.wrong += words;
    }
  expect(said.right / said.all).toBeGreaterThan(0.85);
  expect(said.wrong / said.all).toBeLessThan(0.02);
  expect((countWords(mine) - said.own) / said.all).toBeLessThan(0.03);
});

async function notesOf(talk: ReturnType<typeof converse>) {
  const call = createCall();
  const { clock, discussion } = call;
  const began = clock.now();
  const speakerNames = new AxSpeakerWatch({
    clock,
    async read() {
      const speaker = talk.speakerAt(clock.now() - began - SHOWN_AFTER_MS);
      const label = `${speaker ?? "No one"} is speaking`;
      const targets = [{ role: "AXStaticText", path: "", label }];
      return normalizeScene({ granted: true, targets }).targets;
    },
  });
  const hear: Options["hear"] = (pcm, request) => talk.hear(pcm, request, began);
  const { ears, play } = createRecording(call, { hear, neighbours: { speakerNames } });
  speakerNames.start();
  await play(talk.frames);
  const ended = ears.finish();
  await clock.advance(10_000);
  await ended;
  speakerNames.halt();
  return discussion.transcript.turns;
}

const QUESTION = "how do we export the budget report";

/** Plays both sides, and returns the cues with their times. */
async function cuesIn(script: Record<Channel, (string | number)[]>) {
  const call = createCall();
  const cues: { text: string; at: number }[] = [];
  const liveCues = startLiveCues(call, {
    settings: { meetingCueVision: false },
    reply: (feature) => (feature === "digest" ? "" : "From the file menu."),
    say: (text) => cues.push({ text, at: call.clock.now() }),
  });
  const sound = { you: speak(script.you), them: speak(script.them) };
  const hear: Options["hear"] = (pcm, { channel }) => hearSpoken(sound[channel], pcm);
  const began = call.clock.now();
  await createRecording(call, { hear, neighbours: { liveCues } }).play({
    you: sound.you.frames,
    them: sound.them.frames,
  });
  return { cues, began, turns: call.discussion.transcript.turns };
}

test("a question put to the user brings an answer while it is still open", async () => {
  const { cues, began } = await cuesIn({ you: [], them: [300, QUESTION, 10_000] });
  const askedAt = began + speak([300, QUESTION]).frames.length * FRAME_MS;
  expect(cues.map(({ text }) => text)).toEqual(["From the file menu."]);
  expect((cues[0]?.at ?? Infinity) - askedAt).toBeLessThan(2000 + UPLOAD_MS);
});

test("a question that the user has answered brings nothing", async () => {
  const answer =
    "from the file menu you choose export and then the spreadsheet with all of the rows";
  const { cues, turns } = await cuesIn({
    them: [300, QUESTION, 20_000],
    you: [3500, answer, 900],
  });
  expect(turns.map(({ text }) => text)).toContain(QUESTION);
  expect(cues).toEqual([]);
});

const PLACEMENT = {
  screen: { x: 0, y: 0, width: 900, height: 600 },
  window: { x: 300, y: 200, width: 600, height: 200 },
};
const ROSTER = {
  view: "grid",
  tiles: ["Ana Lima", "Ben Roth"].map((name, at) => ({ name, x: at / 2, y: 0, w: 0.5, h: 1 })),
};

/** Ben's voice is a hiss, so that the two are told apart. */
function hiss(): Int16Array {
  let noise = 1;
  return buzz().map((sample) => {
    noise = (noise * 16_807) % 2_147_483_647;
    return Math.abs(sample) * (noise / 1_073_741_823 - 1);
  });
}

test("each line has the name of the person who said it", async () => {
  const call = createCall();
  const { clock } = call;
  const ANA =
    "we have looked at all the numbers with the people from sales and with our own people too and the price can stay as it is for this year and for the one after it";
  const BEN = "that is good news for the team in the north";
  const MORE = "they have asked me about it for weeks now";
  const sound = speak([ANA, 900, BEN, 900, MORE, 8000], (word) =>
    ANA.split(" ").includes(word) ? buzz() : hiss(),
  );
  /** The tile with the ring. */
  let lit: number | null = null;
  let seed = 0;
  const liveCues = startLiveCues(call, {
    reply: (feature) => (feature === "roster" ? JSON.stringify(ROSTER) : "PASS"),
    camera: {
      windowTitles: async () => ["Planning | Microsoft Teams"],
      callPlacement: async () => PLACEMENT,
      frame: async () => teamsPicture(seed++, lit),
      captureTeamsWindow: async () => ({
        image: "data:image/jpeg;base64,AA",
        scope: "window",
        placement: PLACEMENT,
      }),
      mayUseScreen: () => false,
    },
  });
  await clock.advance(10_000);
  /** What each person is shown to have said. */
  const said = new Map<string, string[]>();
  const { play } = createRecording(call, {
    hear: (pcm) => hearSpoken(sound, pcm),
    neighbours: { liveCues },
    show(turn) {
      const { text, speaker, screenName }: Record<string, unknown> = { ...turn };
      const name = String(screenName ?? speaker);
      said.set(name, [...(said.get(name) ?? []), String(text)]);
    },
  });
  const anaEnds = speak([ANA]).frames.length;
  lit = 4;
  await play({ them: sound.frames.slice(0, anaEnds) });
  lit = 5;
  await play({ them: sound.frames.slice(anaEnds) });
  await clock.advance(10_000);
  expect([...said].map(([name, texts]) => `${name}: ${texts.join(" ")}`)).toEqual([
    `Ana Lima: ${ANA}`,
    `Ben Roth: ${BEN} ${MORE}`,
  ]);
});
