import { expect, test } from "vitest";
import { prepareScreenRun, type ScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

/** In a letter, the model clicks into the text and presses these keys, one in each reply. */
function pressInLetter(member: "left_click" | "triple_click", ...keys: string[]): ScreenRun {
  let turn = 0;
  const run: ScreenRun = prepareScreenRun({
    app: "Pages",
    task: "move the paragraph about the garden to the top",
    async model() {
      const text = keys[turn - 1];
      const { x, y, width, height } = run.desktop.find("Document")?.at ?? expect.fail("no letter");
      const input = turn === 0 ? { coordinate: [x + width / 2, y + height / 2] } : { text };
      const name = turn === 0 ? member : "key";
      const content: ScreenControlReply["content"] =
        turn++ > keys.length
          ? [{ type: "text", text: "DONE: moved" }]
          : [{ type: "tool_use", id: "1", name, input }];
      return { content, stop: "end", usage };
    },
  });
  return run;
}

const letter = ({ desktop }: ScreenRun): string => desktop.find("Document")?.value ?? "";

test("a paragraph that was cut can be put in another place", async () => {
  const run = pressInLetter("triple_click", "cmd+x", "cmd+Up", "cmd+v");
  const before = letter(run);
  await run.end();
  expect(letter(run)).not.toBe(before);
  expect(letter(run)).toHaveLength(before.length);
});

test("what a slow app copies can be pasted", async () => {
  const run = pressInLetter("triple_click", "cmd+c", "cmd+Up", "cmd+v");
  const { press } = run.options.verbs;
  run.options.verbs.press = async (args) => {
    if (args.keys !== "cmd+c") return press(args);
    run.clock.after(100, () => void press(args));
    return { ok: true };
  };
  await run.end();
  expect(run.events.at(-1)).toBe("press cmd+v");
});

test("the user's own clipboard is not pasted after a copy that found nothing selected", async () => {
  const run = pressInLetter("left_click", "cmd+c", "cmd+v");
  const own = new TextEncoder().encode("The surprise party is on Friday");
  run.desktop.writeClipboard(new Map([["text/plain", own]]));
  await run.end();
  expect(letter(run)).not.toContain("surprise");
});
