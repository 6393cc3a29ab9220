import { once } from "node:events";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import type { Question } from "#dev/gateway/responders/responder.ts";
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import type { RunControls } from "#main/agents/cua/exec-session/index.ts";
import { ANSWERS } from "#main/overlay/card-desk/contract.ts";
import { startHere } from "./app-here.ts";
import { askOnCard, clearCards } from "./at-card.ts";
import { picture, scriptedResponder, signInHere } from "./journey.ts";

// Somebody talks with Moxel hands-free, in a room where the microphone hears the speakers.
const VOICE_CHORD = "cmd+alt+shift+j";
const NOTCH = { x: 640, y: 12 };
const LONG = "This answer goes on for a good while, so that it can be stopped. ".repeat(12);
const LONG_ANSWERED = ["Why is the sky blue?", "What does this chart show?"];

const asked: Question[] = [];
const gateway = await signInHere({
  paceMs: 0,
  async *responder(question) {
    const answer = scriptedResponder(question);
    if (question.prompt !== "talk.conversation") return yield* answer;
    asked.push(question);
    if (LONG_ANSWERED.includes(question.input.text("words"))) yield LONG;
    return yield* answer;
  },
});
const hasSpeech = gateway.speech.canSpeak && gateway.speech.canHear;

/**
 * Writes recordings into the blocks that the page's microphone delivers, so that a busy machine
 * delays speech but loses none. While a reply plays, the room is loud with `room.echo`.
 */
const ROOM = `
  window.room = { speech: [], echo: [], players: new Set(), tracks: [], text: "" };
  voice.onTextDelta(({ text }) => (room.text += text));
  room.decode = (b64) => Float32Array.from(
    new Int16Array(Uint8Array.from(atob(b64), (char) => char.charCodeAt(0)).buffer), (it) => it / 32768);
  room.at = async (rate, b64) => {
    const samples = room.decode(b64);
    const offline = new OfflineAudioContext(1, Math.ceil(samples.length * rate / ${VOICE_RATE}), rate);
    const buffer = new AudioBuffer({ length: samples.length, sampleRate: ${VOICE_RATE} });
    buffer.copyToChannel(samples, 0);
    const source = new AudioBufferSourceNode(offline, { buffer });
    source.connect(offline.destination);
    source.start();
    return (await offline.startRendering()).getChannelData(0);
  };
  const { play } = HTMLMediaElement.prototype;
  HTMLMediaElement.prototype.play = function () {
    this.addEventListener("playing", () => room.players.add(this)); // on a busy machine, this is much later
    return play.call(this);
  };
  const { getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.getUserMedia = async function (wanted) {
    const stream = await getUserMedia.call(this, wanted);
    for (const track of stream.getTracks()) track.enabled = false; // the held keys would hear its tones as words
    room.tracks.push(...stream.getTracks());
    return stream;
  };
  const { createScriptProcessor } = BaseAudioContext.prototype;
  BaseAudioContext.prototype.createScriptProcessor = function (...shape) {
    const processor = createScriptProcessor.apply(this, shape);
    room.rate = this.sampleRate;
    let echoAt = 0;
    processor.addEventListener("audioprocess", ({ inputBuffer }) => {
      const block = inputBuffer.getChannelData(0).fill(0);
      const isLoud = [...room.players].some((it) => !it.paused && it.duration > 0.5);
      if (isLoud) for (const at of block.keys()) block[at] = room.echo[echoAt++ % room.echo.length];
      else { echoAt = 0; block.set(room.speech.splice(0, block.length)); }
    });
    return processor;
  };
  0`;

/** The player's reports, with the number of the line. A reply can be several lines. */
const played: string[] = [];
let lines = 0;
const app = startHere("mac");
beforeAll(async () => {
  const { core } = app();
  // Until the notch is home, the chord's result is a notice in the hidden window, not a card.
  await vi.waitUntil(() => core.account.lanes() && core.state.notchMode);
  core.shell.ipcMain.on("moxel:tts:playback", (_event, report) => {
    const { state } = Object(report);
    if (state === "playing") lines += 1;
    if (played.at(-1) !== `ended ${lines}`) played.push(`${state} ${lines}`);
  });
  await inPage(ROOM);
});
// A test that fails in mid-conversation would make the next one's chord end it.
afterEach(() => live()?.close());

const inPage = (expression: string) => app().person.evaluate("index.html", expression);
const live = () => app().features.conversation.live();
const wordsAsked = () => asked.map(({ input }) => input.text("words"));
const recording = async (words: string, rate = "room.rate") =>
  `room.at(${rate}, "${(await synthesize(words)).toString("base64")}")`;
/** The reply is over, and its last line. On a busy machine, one reply is several lines. */
const silence = () => vi.waitUntil(() => !live()?.speaking && played.at(-1) === `ended ${lines}`);
const cardShows = (text: string) =>
  app().person.waitFor(
    "overlay.html",
    `[...document.querySelectorAll(".say-card")].some((it) => it.innerText.includes("${text}"))`,
  );
const MICROPHONE_IS_OFF = `room.tracks.every((track) => track.readyState === "ended")`;

async function startByChord(): Promise<void> {
  // The silence limit counts wall time, which a busy machine can use up. The session's own tests cover it.
  const { clock } = app().core;
  const every = clock.every.bind(clock);
  const timers = vi
    .spyOn(clock, "every")
    .mockImplementation((ms, task) => every(ms, ms === 1000 ? () => {} : task));
  clearCards(app());
  await app().hands.press(VOICE_CHORD);
  await cardShows("I’m listening");
  timers.mockRestore();
  await inPage(`${await recording("Thank you.")}.then((it) => void (room.echo = it))`);
}

async function speakIntoRoom(words: string): Promise<void> {
  await inPage(`${await recording(words)}.then((it) => void (room.speech = [...it]))`);
  await app().person.waitFor("index.html", "room.speech.length === 0");
}

/**
 * Speaks once the conversation has taken another second of sound. The microphone hears how a reply begins, and words that
 * follow that sooner are one utterance with it.
 */
async function say(words: string): Promise<void> {
  await vi.waitUntil(() => live()?.speaking === false);
  const before = live()?.sttSeconds ?? 0;
  await vi.waitUntil(() => (live()?.sttSeconds ?? 0) > before + 1);
  await speakIntoRoom(words);
}

/** Waits until the reply can be heard. */
async function sayAndHear(words: string): Promise<void> {
  await vi.waitUntil(() => live()?.speaking === false);
  const firstLine = lines + 1;
  await say(words);
  await expect.poll(() => played).toContain(`playing ${firstLine}`);
}

test.runIf(hasSpeech)("the voice chord starts and ends a conversation of five turns", async () => {
  const { hands, person } = app();
  await startByChord();
  await hands.see("Listening");
  await person.look(picture("conversation-listening"));

  const { cards } = app().core;
  const stop = askOnCard(app(), "Stop it?", [{ id: "agent-ask-deny", label: "No" }]);
  cards.ask({ owner: ANSWERS, rank: "answer", card: { text: "It is in June." } });
  stop.close();
  await cardShows("It is in June.");
  await sayAndHear("Hello Moxel.");
  await silence();
  expect(cards.state().card).toBeNull();
  expect(await inPage("room.text")).toBe("Hello. What are we looking at?");

  await sayAndHear("Why is the sky blue?");
  await hands.see("Speaking");
  await inPage(`document.querySelector(".tts-stop").click()`);
  await silence();

  await sayAndHear("What does this chart show?");
  let heard = 0;
  await hands.hold("talk", async () => {
    await vi.waitUntil(() => app().features.hold.isHolding());
    expect(live()?.speaking).toBe(false);
    await silence();
    heard = lines;
    await speakIntoRoom("Which month was the best?");
    await inPage(`voice.sendText("Are you there?")`);
    await expect.poll(wordsAsked).toContain("Are you there?");
    await vi.waitUntil(() => !live()?.speaking);
  });

  expect(lines).toBe(heard); // the reply that was asked for under the held keys was not voiced
  await sayAndHear("Who are you?");
  await silence();
  await sayAndHear("Why is the sky blue?");
  await hands.press(VOICE_CHORD);
  await silence();
  await cardShows("Voice conversation ended.");
  await person.look(picture("conversation-ended"));
  await person.waitFor("index.html", MICROPHONE_IS_OFF);

  // Neither the echo nor the words under the held keys were answered.
  expect(wordsAsked()).toEqual([
    "Hello Moxel.",
    "Why is the sky blue?",
    "What does this chart show?",
    "Are you there?",
    "Who are you?",
    "Why is the sky blue?",
  ]);
  expect(asked[1]?.messages.slice(0, 2)).toMatchObject([
    { role: "user", content: "Hello Moxel." },
    { role: "assistant", content: "[LANG:en]Hello. What are we looking at?" },
  ]);
});

test.runIf(hasSpeech)(
  "a spoken stop ends the task that is running, not the conversation",
  async () => {
    asked.length = 0;
    await startByChord();
    const untilStopped = async (_plan: unknown, { signal }: RunControls) => {
      await once(signal, "abort");
      return null;
    };
    const { sessions } = app().features.agent;
    const run = sessions.startSession([], [], untilStopped, { kind: "computer" });
    await say("Stop.");
    await expect.poll(() => run?.status).toBe("vetoed");

    await say("Who are you?");
    await expect.poll(wordsAsked).toEqual(["Who are you?"]);
    await app().hands.clickAt(NOTCH);
    await app().person.waitFor("index.html", MICROPHONE_IS_OFF);
  },
);

test.runIf(hasSpeech)("switching Voice conversation off ends the one under way", async () => {
  await startByChord();
  await inPage("ov.settingsSet({ voice: { enabled: false } })");
  await app().person.waitFor("index.html", MICROPHONE_IS_OFF);
  expect(live()).toBeNull();
  await inPage("ov.settingsSet({ voice: { enabled: true } })");
});

test.runIf(hasSpeech)("one recorded utterance comes back as words", async () => {
  const pcm = await recording("How do I share this chart?", "16000");
  expect(await inPage(`${pcm}.then((pcm) => ov.moxelTranscribe({ pcm }))`)).toEqual({
    ok: true,
    transcript: "How do I share this chart?",
  });
  expect(await inPage("ov.talkStatus()")).toEqual({
    ok: true,
    tapAlive: true,
    accessibilityTrusted: true,
    talkEnabled: true,
  });
});

test.runIf(hasSpeech)("English is heard on the live stream, until a sign-out ends it", async () => {
  asked.length = played.length = lines = 0;
  await inPage(`ov.settingsSet({ sttLanguage: "en" })`);
  await startByChord();
  // The stream's stand-in ends a turn at any gap in the audio, so the transcript is arranged.
  gateway.speech.arrange("Who are you?");
  await say("Who are you?");
  await expect.poll(() => played.join()).toContain("playing");
  expect(wordsAsked()[0]).toBe("Who are you?");

  await inPage("ov.authSignOut()");
  await app().person.waitFor("index.html", MICROPHONE_IS_OFF);
  expect(live()).toBeNull();
});
