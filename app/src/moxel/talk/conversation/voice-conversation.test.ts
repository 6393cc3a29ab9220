import { expect, test } from "vitest";
import { createVoiceRig } from "#dev/test-kit/conversation.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { voiceEnabled } from "./voice-conversation.ts";

const OVER_LIMIT = new GatewayError(402, "allowance_exhausted", "Used up.");
const STOPPED = "Your voice conversation stopped. Start it again to keep talking.";

test.each([
  { error: OVER_LIMIT, reason: "gateway-refused", told: ["refusal card"] },
  { error: new Error("no route"), reason: "connect-failed", told: [] },
])(
  "a connect that both emits and rejects is reported once: $reason",
  async ({ error, reason, told }) => {
    const kit = createVoiceRig();
    kit.stt.connect.mockImplementation(async () => {
      kit.stt.emit("error", error);
      throw error;
    });
    expect(await kit.page.ask("voice:start", {})).toEqual({ ok: false, reason });
    await kit.clock.advance(0);
    expect([kit.told, kit.conversation.live()]).toEqual([told, null]);
  },
);

test("an account change finds a conversation that is still connecting", async () => {
  const { page, conversation, told, voiceToken } = createVoiceRig();
  const starting = page.ask("voice:start", {});
  conversation.endVoiceSession("account-changed");
  expect(await starting).toEqual({ ok: false, reason: "ended" });
  expect(told).toEqual(["voice:ended account-changed"]);
  expect(voiceToken.abort).toHaveBeenCalledOnce();
});

test("a page that was loaded again takes up the conversation, if there is one", async () => {
  const { page, conversation, told } = createVoiceRig();
  conversation.pageRestored();
  await page.ask("voice:start", {});
  conversation.pageRestored();
  expect(told).toEqual(["voice:chord-start"]);
});

test.each([
  { error: OVER_LIMIT, notice: "refusal card" },
  { error: new GatewayError(400, "session_required", "A session is required."), notice: STOPPED },
  { error: new Error("socket hang up"), notice: `${STOPPED} (socket hang up)` },
])(
  "a live failure is told once and ends the conversation: $error.message",
  async ({ error, notice }) => {
    const { page, stt, told, clock, voiceToken } = createVoiceRig();
    await page.ask("voice:start", {});
    stt.emit("error", error);
    stt.emit("error", error);
    await clock.advance(0);
    expect(told).toEqual([notice, "voice:ended server-error"]);
    expect(voiceToken.release).toHaveBeenCalledOnce();
  },
);

test("a lost utterance or a failed reply is told, and only silence ends the conversation", async () => {
  const { page, stt, calls, replies, told, clock } = createVoiceRig();
  await page.ask("voice:start", {});
  stt.emit("turnFailed", { turnId: "t", error: new Error("lost") });
  await page.ask("voice:send-text", { text: "hi" });
  calls[0]?.reject(new Error("down"));
  await clock.advance(0);
  replies[0]?.onDone();
  await clock.advance(25_000);
  expect(told).toEqual([
    "I didn’t catch that. Try again.",
    "I couldn’t answer that. Try asking again.",
    "voice:ended silence",
  ]);
});

test.each([
  { frames: ["AAAA", "AAEA"], says: /^Voice conversation ended\.$/ },
  { frames: ["AAAA"], says: /No sound came through/ },
])(
  "a conversation that ends in silence says so, as its window is usually closed: $says",
  async ({ frames, says }) => {
    const { page, told, clock } = createVoiceRig();
    await page.ask("voice:start", {});
    for (const b64 of frames) await page.ask("voice:send-audio", { b64 });
    await clock.advance(25_000);
    expect(told).toEqual(["voice:ended silence", expect.stringMatching(says)]);
  },
);

test("the silence limit starts with the microphone, which may open only after the system has asked", async () => {
  const { page, conversation, clock } = createVoiceRig();
  await page.ask("voice:start", {});
  await clock.advance(15_000);
  await page.ask("voice:send-audio", { b64: "AAEA" });
  await clock.advance(19_000);
  expect(conversation.live()).not.toBeNull();
});

test("a conversation that is slow to start shows that it is starting, until its result is known", async () => {
  const { page, conversation, told, clock } = createVoiceRig();
  conversation.voiceChordPressed();
  await clock.advance(1000);
  const starting = ["voice:chord-start", "Starting your voice conversation… (now or never)"];
  expect(told).toEqual(starting);
  await page.ask("voice:chord-result", { ok: false, reason: "gateway-refused" });

  conversation.voiceChordPressed();
  await page.ask("voice:chord-result", { ok: false, reason: "gateway-refused" });
  await clock.advance(1000);
  expect(told).toEqual([...starting, "voice:chord-start"]);
});

test("a spoken stop that ends a task is not answered", async () => {
  const { page, conversation, stt, calls, facts } = createVoiceRig();
  await page.ask("voice:start", {});
  facts.isRunning = true;
  stt.emit("turnEnd", "stop");
  expect([calls.length, conversation.live()?.speaking]).toEqual([0, false]);
  facts.isRunning = false;
  stt.emit("turnEnd", "stop");
  expect(calls.length).toBe(1);
});

test.each(["Stop listening.", "End the conversation.", "Turn off the microphone."])(
  "“%s” ends the conversation",
  async (words) => {
    const { page, conversation, stt } = createVoiceRig();
    await page.ask("voice:start", {});
    stt.emit("turnEnd", words);
    expect(conversation.live()).toBeNull();
  },
);

test("the open microphone is shown until the end, and a click where it shows ends the conversation", async () => {
  const { page, conversation, facts, told } = createVoiceRig();
  const shown: boolean[] = [];
  const note = () => void shown.push(facts.isMicShown);
  await page.ask("voice:start", {});
  note(); // the page may not get the microphone
  await page.ask("voice:send-audio", { b64: "AAAA" });
  note();
  expect([conversation.surfaceClicked(), conversation.surfaceClicked()]).toEqual([true, false]);
  note();
  expect(shown).toEqual([false, true, false]);
  expect(told).toEqual(["voice:ended clicked", "Voice conversation ended."]);
});

test("a microphone that is unplugged is no longer shown as open", async () => {
  const { page, conversation, facts } = createVoiceRig();
  await page.ask("voice:start", {});
  await page.ask("voice:send-audio", { b64: "AAEA" });
  await page.ask("voice:chord-result", { ok: true, captureOk: false, reason: "no-microphone" });
  expect([facts.isMicShown, conversation.live() !== null]).toEqual([false, true]);
});

test("the chord asks the page to start, and ends a conversation even after Voice was turned off", async () => {
  const { page, conversation, facts, told, clock } = createVoiceRig();
  conversation.voiceChordPressed();
  await page.ask("voice:start", {});
  facts.isEnabled = false;
  conversation.voiceChordPressed();
  await clock.advance(0);
  conversation.voiceChordPressed();
  expect(await page.ask("voice:start", {})).toEqual({ ok: false, reason: "voice-disabled" });
  expect(told).toEqual([
    "voice:chord-start",
    "voice:ended chord",
    "Voice conversation ended.",
    "Voice conversation is off. Turn it on in Settings.",
  ]);
});

test("a second press while the conversation is starting is not told as a failure", async () => {
  const { page, conversation, told } = createVoiceRig();
  conversation.voiceChordPressed();
  const starting = page.ask("voice:start", {});
  conversation.voiceChordPressed();
  await page.ask("voice:chord-result", await starting);
  expect(told).toEqual(["voice:chord-start", "voice:ended chord", "Voice conversation ended."]);
});

test.each([
  { result: { ok: true, captureOk: true }, says: /^I’m listening.*\(now or never\)$/ },
  { result: { ok: true, captureOk: false }, says: /microphone is blocked.*\.$/ },
  { result: { ok: true, captureOk: false, reason: "no-microphone" }, says: /find a microphone/ },
  { result: { ok: false, reason: "no-credential" }, says: /^Sign in/ },
  { result: { ok: false, reason: "gateway-refused" }, says: /^$/ },
  { result: "junk", says: /didn’t start/ },
])("the chord's result $result is told as $says", async ({ result, says }) => {
  const { page, told } = createVoiceRig();
  await page.ask("voice:chord-result", result);
  expect(told.join()).toMatch(says);
});

test("only a development run obeys the environment's switch", () => {
  const facts = { settings: { voice: { enabled: "true" } }, env: { QRX_VOICE_ENABLED: "1" } };
  expect([false, true].map((packaged) => voiceEnabled({ ...facts, packaged }))).toEqual([
    true,
    false,
  ]);
});
