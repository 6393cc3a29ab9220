import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createManagedTtsSocket, type GatewaySpeak, takeSentences } from "./managed-tts-context.ts";

test.each([
  {
    name: "keeps an unfinished sentence",
    text: "It is 3.5 m. Then",
    lines: ["It is 3.5 m."],
    rest: "Then",
  },
  {
    name: "ends after closers and at line breaks",
    text: "(Yes!) One\n\nTwo",
    lines: ["(Yes!)", "One"],
    rest: "Two",
  },
  {
    name: "ends at a full-width mark that neither a quote nor a further mark follows",
    text: "「はい。」と言う。本当！？次。",
    lines: ["「はい。」と言う。", "本当！？"],
    rest: "次。",
  },
  {
    name: "does not end at an abbreviation or an ordinal",
    text: "Ask Dr. Smith at 3 p.m. today. Es ist der 12. Mai. It is by J. ",
    lines: ["Ask Dr. Smith at 3 p.m. today.", "Es ist der 12. Mai."],
    rest: "It is by J. ",
  },
  { name: "ends at a danda", text: "यह जून है। फिर", lines: ["यह जून है।"], rest: "फिर" },
  {
    name: "cuts a run-on at its last space",
    text: `${"a".repeat(390)} ${"b".repeat(20)}`,
    lines: ["a".repeat(390)],
    rest: ` ${"b".repeat(20)}`,
  },
  {
    name: "ignores an early space",
    text: `a ${"b".repeat(400)}`,
    lines: [`a ${"b".repeat(398)}`],
    rest: "bb",
  },
  {
    name: "keeps a surrogate pair whole",
    text: `${"a".repeat(399)}👍`,
    lines: ["a".repeat(399)],
    rest: "👍",
  },
])("takeSentences $name", ({ text, lines, rest }) => {
  expect(takeSentences(text)).toEqual({ sentences: lines, rest });
});

test("names a code block instead of reading it out", async () => {
  const lines: string[] = [];
  const speak: GatewaySpeak = async ({ text }) => (lines.push(text), new Blob([]).stream());
  const context = createManagedTtsSocket({ speak }).openContext({});
  for (const delta of ["Like so:\n``", "`js\nlet a. \n", "a = 1\n```", "\nDone. ```js\nlet b"])
    context.sendText(delta);
  context.end();
  await expect.poll(() => lines.length).toBe(4);
  expect(lines).toEqual(["Like so:", "code block omitted.", "Done.", "```js\nlet b"]);
});

function speakThree(second: () => ReturnType<GatewaySpeak>) {
  const clock = createTestClock();
  const log: string[] = [];
  const speak: GatewaySpeak = async ({ text }) => {
    log.push(`ask ${text}`);
    return text === "Bee." ? second() : new Blob([text]).stream();
  };
  const context = createManagedTtsSocket({ speak, clock }).openContext({
    onChunk: (bytes) => log.push(Buffer.from(bytes).toString()),
    onDone: () => log.push("done"),
    onError: (error) => log.push(errorMessage(error)),
  });
  context.sendText("Ant. Bee. Cow");
  context.end();
  context.sendText("Too late. ");
  return { context, log, clock };
}
const silent = async () => new ReadableStream<Uint8Array>();

test.each([
  {
    name: "speaks the lines in turn",
    second: async () => new Blob(["Bee."]).stream(),
    after: ["Bee.", "ask Cow", "Cow", "done"],
  },
  { name: "fails once when signed out", second: async () => null, after: ["Signed out."] },
])("a context $name", async ({ second, after }) => {
  const { log } = speakThree(second);
  await expect.poll(() => log).toEqual(["ask Ant.", "Ant.", "ask Bee.", ...after]);
});

test.each([
  { name: "fails when the voice stalls", cancels: false, after: ["The voice stalled."] },
  { name: "asks and reports nothing after a cancel", cancels: true, after: [] },
])("a context $name", async ({ cancels, after }) => {
  const { context, log, clock } = speakThree(silent);
  await expect.poll(() => log).toContain("ask Bee.");
  if (cancels) context.cancel();
  await clock.advance(60_000);
  expect(log.slice(3)).toEqual(after);
});
