/*
 * Feeds locateElement canned replies through a fake `ask` and checks what comes out: a usable box,
 * or a miss with its reason. No picture is really looked at.
 */
import { expect, test, vi } from "vitest";
import { locateElement } from "./vision-fallback.ts";

const viewBox = { w: 1000, h: 500 };
const box = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });

// The limits themselves pass: 900 + 100 = 1000 is still inside, and 800 * 500 = 400,000 is exactly
// 0.8 of the picture, while 810 * 500 = 405,000 is too much. Boxes without a confidence count as
// 0.5, just enough. The bare number parses but holds no box, so it is a miss by the model and not
// unparseable.
test.each([
  {
    said: "prose around a fence",
    reply: 'Here:\n```json\n{"bbox":{"x":1,"y":2,"w":30,"h":40}}\n```',
    is: box(1, 2, 30, 40),
  },
  {
    said: "a box that touches the edge",
    reply: { bbox: box(900, 0, 100, 50) },
    is: box(900, 0, 100, 50),
  },
  { said: "one pixel beyond it", reply: { bbox: box(901, 0, 100, 50) }, is: "out-of-bounds" },
  {
    said: "four fifths of the picture",
    reply: { bbox: box(0, 0, 800, 500) },
    is: box(0, 0, 800, 500),
  },
  {
    said: "all but the whole window",
    reply: { bbox: box(0, 0, 810, 500) },
    is: "matched-whole-window",
  },
  { said: "a width in words", reply: { bbox: { x: 1, y: 1, w: "30", h: 4 } }, is: "bad-shape" },
  { said: "a line", reply: { bbox: box(5, 5, 0, 40) }, is: "zero-area" },
  { said: "a guess", reply: { bbox: box(5, 5, 10, 10), confidence: 0.49 }, is: "low-confidence" },
  {
    said: "the model's own miss",
    reply: { bbox: null, reason: "covered by a menu" },
    is: "covered by a menu",
  },
  { said: "a bare number", reply: "7", is: "model-said-missing" },
  { said: "no answer at all", reply: "I can’t see it.", is: "unparseable" },
])("$said", async ({ reply, is }) => {
  // Strings go through as raw text, so that fences and prose reach the parser.
  const ask = vi.fn(async () => (typeof reply === "string" ? reply : JSON.stringify(reply)));
  const found = await locateElement({
    screenshotDataUrl: "data:image/png;base64,AA==",
    label: "Share",
    app: "Charts.exe",
    viewBox,
    ask,
  });
  expect("reason" in found ? found.reason : found.bbox).toEqual(is);
  // A poor reply is not asked about again.
  expect(ask).toHaveBeenCalledExactlyOnceWith({
    gatewayPrompt: { id: "talk.locate", input: { label: "Share", app: "Charts.exe", viewBox } },
    imageDataUrl: "data:image/png;base64,AA==",
  });
});

test("a gateway that is down is a miss with its reason", async () => {
  // The rejection must end up in the result, since callers rely on a promise that resolves.
  const ask = () => Promise.reject(new Error("provider-not-ready"));
  const looked = locateElement({ screenshotDataUrl: "data:,", label: "Share", ask });
  expect(await looked).toMatchObject({
    bbox: null,
    reason: "ask-failed",
    detail: "provider-not-ready",
  });
});
