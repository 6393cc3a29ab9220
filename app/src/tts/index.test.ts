/*
 * Tests how a provider is chosen from the settings and what it is then asked to say. The packaged
 * state is switched by hand in the tests that depend on it and reset after each one. The system
 * voice is replaced by a spy, and the local server by a small HTTP server that records the
 * requests. The last tests cover the table of voices by language and the fields that a line adds
 * for its provider.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { afterEach, expect, test, vi } from "vitest";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { getTtsProvider } from "./index.ts";
import { createSpeakFields } from "./playback/speak-fields.ts";
import { systemVoice } from "./system.ts";
import { parseVoiceTable, voiceFor } from "./voice-table.ts";

afterEach(() => {
  setRealPackaged(null);
  vi.restoreAllMocks();
});

// Upper and lower case make no difference. In a packaged run "off" is respected, while a
// development provider and an unknown name both end up as "managed".
test.each([
  { provider: "", packaged: false, name: "system" },
  { provider: "Managed", packaged: false, name: "managed" },
  { provider: "OFF", packaged: true, name: "off" },
  { provider: "larkdeck", packaged: true, name: "managed" },
  { provider: "bogus", packaged: true, name: "managed" },
])("provider $provider, packaged $packaged, is $name", ({ provider, packaged, name }) => {
  setRealPackaged(packaged);
  expect(getTtsProvider({ tts: { provider } }).name).toBe(name);
});

test("a misspelt provider fails in a development run", () => {
  setRealPackaged(false);
  expect(() => getTtsProvider({ tts: { provider: "Bogus" } })).toThrow(
    "Unknown TTS provider: Bogus",
  );
});

test("the system voice gets the line's voice over the stored one, and never the stored speed", async () => {
  setRealPackaged(false);
  const speak = vi.spyOn(systemVoice, "speak").mockResolvedValue(null);
  const handle = getTtsProvider({ tts: { provider: "system", voiceId: "A", rate: 2 } });
  await handle.speak({ text: "Hi" });
  await handle.speak({ text: "Hi", voiceId: "B" });
  // Each call has one argument, so flattening gives the list of lines. An extra `rate` with a
  // value would make this comparison fail.
  expect(speak.mock.calls.flat()).toEqual([
    { text: "Hi", voiceId: "A" },
    { text: "Hi", voiceId: "B" },
  ]);
});

test("the local server's answers, errors and absence are told apart", async () => {
  setRealPackaged(false);
  const bodies: unknown[] = [];
  const server = createServer((request, response) => {
    void json(request).then((body) => {
      // `push` returns the new length, so only the first request gets audio and later ones get the
      // error.
      const isFirst = bodies.push(body) === 1;
      // Without kept-alive connections, closing the server below doesn't have to wait for an idle
      // one.
      response.writeHead(isFirst ? 200 : 500, { connection: "close" });
      response.end(isFirst ? "audio" : "model not loaded");
    });
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const endpoint = `http://127.0.0.1:${(server.address() as AddressInfo).port}/speech`;
  // The model is empty on purpose: the first request below shows that "tts-1" is sent in its
  // place.
  const speak = () =>
    getTtsProvider({ tts: { provider: "larkdeck", endpoint, model: "" } }).speak({ text: "Hi" });

  expect(await new Response(await speak()).text()).toBe("audio");
  expect(bodies).toEqual([{ model: "tts-1", input: "Hi", voice: "alloy" }]);
  await expect(speak()).rejects.toMatchObject({
    status: 500,
    message: "Larkdeck TTS error (500): model not loaded",
  });
  // Once the server has closed, nothing listens on that port, so the same call now fails to
  // connect instead of getting a status.
  await once(server.close(), "close");
  await expect(speak()).rejects.toMatchObject({
    code: "ECONNREFUSED",
    message: expect.stringContaining("is the local server running?"),
  });
});

test("a caller's transport cannot take the local voice past the allow-list", async () => {
  setRealPackaged(false);
  // The line brings both a foreign address and its own `fetch`, and must still be rejected by the
  // host check.
  const line = { text: "Hi", endpoint: "https://elsewhere.example/speech", fetch: vi.fn() };
  const handle = getTtsProvider({ tts: { provider: "larkdeck" } });
  await expect(handle.speak(line)).rejects.toThrow(/not allowed to connect/);
});

/**
 * Mixed case, so that the expectations with `toLowerCase` show that ids are normalised.
 */
const ID = "0123ABCD-0000-4000-8000-00000000FFFF";

test.each([
  { raw: " ", problems: [] },
  { raw: "{not json", problems: ["not JSON"] },
  { raw: "[1,2]", problems: ["not an object"] },
  { raw: `{"xx":"${ID}","fr":"abc"}`, problems: ['language "xx"', "voice for fr"] },
])("the voice table $raw is empty, with $problems", ({ raw, problems }) => {
  // A bad table never throws. Each bad entry is left out and named in `problems`, while blank text
  // counts as no table at all.
  expect(parseVoiceTable(raw)).toEqual({ table: new Map(), problems });
});

test("a language without a table entry gets the base voice", () => {
  // The table may also be given as an object. A known language without an entry keeps its language
  // and takes the base voice, but an unknown one falls back to English, with the English voice.
  const voices = { ...parseVoiceTable({ en: ID }), baseVoiceId: "base" };
  expect(voiceFor("fr", voices)).toEqual({ voiceId: "base", language: "fr" });
  expect(voiceFor("xx", voices)).toEqual({ voiceId: ID.toLowerCase(), language: "en" });
});

// A missing `turnId` is filled with the turn in flight, but an explicit null is kept, so a line
// can belong to no turn.
test.each([
  {
    provider: "cartesia",
    packaged: false,
    fields: { voiceId: ID.toLowerCase(), timingLane: "talk" },
  },
  { provider: "cartesia", packaged: true, fields: { timingLane: "talk" } },
  { provider: "managed", turnId: undefined, fields: { gateway: null, turnId: "in flight" } },
  { provider: "managed", turnId: null, fields: { gateway: null, turnId: null } },
])("$provider is asked with $fields", ({ provider, packaged = false, turnId, fields }) => {
  // Stays false even in the packaged row, so that the handle is the provider which the row names.
  // The row's own flag goes to `createSpeakFields` alone.
  setRealPackaged(false);
  const { speakFields } = createSpeakFields({
    packaged,
    env: { CARTESIA_VOICE_TABLE: JSON.stringify({ es: ID }) },
    gateway: () => null,
    talkTurnId: () => "in flight",
    noteLineRev: () => {},
  });
  const settings = { tts: { provider } };
  const voice = { handle: getTtsProvider(settings), settings, language: "es" };
  // The callback is taken out so that the rest can be compared as plain values.
  const { onMeta: _onMeta, ...asked } = speakFields(voice, { turnId, lane: "talk" });
  expect(asked).toEqual({ language: "es", ...fields });
});
