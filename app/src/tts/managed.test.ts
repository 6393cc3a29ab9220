/*
 * Covers the splitting of a long line, then the requests made for its parts. A fake gateway
 * records each request body and answers with a single byte, the number of requests so far, so a
 * test can tell which request a piece of audio came from.
 */
import { expect, test } from "vitest";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { speak, splitTtsText } from "./managed.ts";

// With a cap of 10, "Hi. Yo." takes 7 units and a third sentence would make 18, so a new part
// starts. A cap of -5 is raised to 2, and NaN falls back to the default.
test.each([
  { said: "nothing", line: " \n", max: 10, parts: [] },
  {
    said: "sentences that fit go together",
    line: "Hi. Yo. Go on now.",
    max: 10,
    parts: ["Hi. Yo.", "Go on now."],
  },
  {
    said: "a long sentence breaks between words",
    line: "One. Two three. Four five six seven.",
    max: 12,
    parts: ["One.", "Two three.", "Four five", "six seven."],
  },
  {
    said: "a long word breaks where it must",
    line: "Hi there! Abcdefghijklmnop qrs.",
    max: 10,
    parts: ["Hi there!", "Abcdefghij", "klmnop", "qrs."],
  },
  { said: "a decimal point ends no sentence", line: "3.5 a.b", max: 4, parts: ["3.5", "a.b"] },
  { said: "a surrogate pair stays whole", line: "abc👍d", max: 4, parts: ["abc", "👍d"] },
  { said: "the smallest cap holds a surrogate pair", line: "👍👍", max: -5, parts: ["👍", "👍"] },
  { said: "the cap defaults to the gateway's", line: "a b", max: Number.NaN, parts: ["a b"] },
])("$said", ({ line, max, parts }) => {
  expect(splitTtsText(line, max)).toEqual(parts);
});

/** Returns each part's length as its audio, and refuses the part at index `refuses`. */
function gateway({ refuses = -1 } = {}) {
  const asked: { text: string; turn_id?: string; language?: string; feature: string }[] = [];
  return {
    asked,
    stream: async (_path: string, body: unknown) => {
      const build = body as (attempt: { requestId: string }) => (typeof asked)[number];
      // `push` returns the new length, so one less is the index of this request.
      if (asked.push(build({ requestId: "r" })) - 1 === refuses) {
        throw new GatewayError(429, "allowance", "Enough for today.");
      }
      return new Response(Uint8Array.of(asked.length), { headers: { "x-tts-voice-rev": "v7" } });
    },
  };
}

// The trimmed text has 6,349 characters, which makes four parts of at most 2,000. The third
// request is refused, so the fourth is never made.
test("requests a long line part by part as it is consumed, on one turn", async () => {
  const client = gateway({ refuses: 2 });
  const revisions: unknown[] = [];
  const sound = await speak({
    text: `${"One two three. ".repeat(130)}${"Four five. ".repeat(400)}`,
    gateway: client,
    language: "xx",
    onMeta: ({ voiceRev }) => revisions.push(voiceRev),
  });
  const reader = sound?.getReader();
  // The count is taken after the read has finished: one request after the first byte shows that
  // nothing is fetched ahead.
  expect([await reader?.read(), client.asked.length]).toMatchObject([
    { value: Uint8Array.of(1) },
    1,
  ]);
  expect([await reader?.read(), client.asked.length]).toMatchObject([
    { value: Uint8Array.of(2) },
    2,
  ]);
  await expect(reader?.read()).rejects.toThrow("Enough for today.");
  expect(new Set(client.asked.map((it) => it.turn_id)).size).toBe(1);
  // "xx" is not a spoken language, so the field is left out instead of being sent on.
  expect(client.asked[0]).not.toHaveProperty("language");
  // Two responses carried the header, but only the first one is reported.
  expect(revisions).toEqual(["v7"]);
});

test("sends the greeting without a turn, and returns no audio when signed out", async () => {
  const client = gateway();
  await speak({ text: "Hello", gateway: client, feature: "greeting-tts", language: "hi" });
  // The greeting is sent as English although the caller asked for "hi", and it has no `turn_id`.
  expect(client.asked).toEqual([
    { request_id: "r", text: "Hello", feature: "greeting-tts", language: "en" },
  ]);
  expect(await speak({ text: "Hello", gateway: null })).toBeNull();
});

test("requests nothing more after a stop between two parts", async () => {
  const client = gateway();
  const stop = new AbortController();
  // 2,999 characters after trimming, so two parts: enough for a stop to fall between them.
  const text = "One two three. ".repeat(200);
  const sound = await speak({ text, gateway: client, signal: stop.signal });
  const reader = sound?.getReader();
  await reader?.read();
  stop.abort();
  // The first part's audio is used up by now, so this read would request the second part. The
  // signal is checked just before that.
  await expect(reader?.read()).rejects.toThrow(/abort/i);
  expect(client.asked.length).toBe(1);
});
