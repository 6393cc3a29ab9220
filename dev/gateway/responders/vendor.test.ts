import { text } from "node:stream/consumers";
import { afterEach, expect, test } from "vitest";
import { listenOnLoopback, type LoopbackServer } from "#dev/test-kit/loopback-server.ts";
import { Fields } from "../exchange.ts";
import type { Question } from "./responder.ts";
import { vendorResponder } from "./vendor.ts";

const vendors: LoopbackServer[] = [];
afterEach(() => Promise.all(vendors.splice(0).map((it) => it.close())));

const question: Question = {
  feature: "moxel",
  prompt: "talk.turn",
  input: new Fields({ words: "Where is Share?" }),
  system: "",
  messages: [
    { role: "user", content: "Hello" },
    { role: "assistant", content: "Hello." },
  ],
  image: "data:image/png;base64,AAAA",
  maxTokens: 50,
  effort: null,
  webSearch: false,
};

async function ask(status: number, events: object[]) {
  const seen: unknown[] = [];
  const vendor = await listenOnLoopback((request, response) => {
    void text(request).then((body) => {
      seen.push(JSON.parse(body));
      response.writeHead(status);
      response.end(events.map((it) => `event: x\ndata: ${JSON.stringify(it)}\n\n`).join(""));
    });
  });
  vendors.push(vendor);
  const responder = vendorResponder({ key: "k", origin: vendor.origin });
  const answer = responder(question, new AbortController().signal);
  let said = "";
  let next = await answer.next();
  for (; !next.done; next = await answer.next()) said += next.value;
  return { said, done: next.value, seen };
}

test("the vendor gets the input as data, and the screenshot on the last turn", async () => {
  const { said, done, seen } = await ask(200, [
    { type: "message_start", message: { usage: { input_tokens: 9, cache_read_input_tokens: 4 } } },
    { type: "content_block_delta", delta: { type: "text_delta", text: "Over " } },
    { type: "content_block_delta", delta: { type: "text_delta", text: "here." } },
    { type: "message_delta", delta: { stop_reason: "max_tokens" }, usage: { output_tokens: 3 } },
    { type: "message_stop" },
  ]);
  expect(said).toBe("Over here.");
  expect(done).toMatchObject({
    stop: "max_tokens",
    usage: { input_tokens: 9, cache_read_tokens: 4, output_tokens: 3 },
  });
  const last = {
    role: "user",
    content: [{ type: "image" }, { text: '<data>{"words":"Where is Share?"}</data>' }],
  };
  expect(seen).toMatchObject([{ max_tokens: 50, stream: true, messages: [{}, {}, last] }]);
});

test("a busy, failing or interrupted vendor maps to a refusal that the app knows", async () => {
  await expect(ask(429, [])).rejects.toMatchObject({ envelope: { error: "upstream_busy" } });
  await expect(ask(529, [])).rejects.toMatchObject({ envelope: { error: "upstream_unavailable" } });
  await expect(ask(200, [])).rejects.toMatchObject({ envelope: { error: "upstream_truncated" } });
});
