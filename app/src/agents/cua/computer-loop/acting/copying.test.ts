/*
 * Plays scripted model replies through a whole run on a test desktop, and judges copy and paste by
 * the letter's text or the last event. A paste depends on the clipboard count having changed after
 * the run's own copy.
 */
import { expect, test } from "vitest";
import { does, pixelsOf, scripted } from "#dev/test-kit/agent/model-replies.ts";
import { prepareScreenRun, type ScreenRun } from "#dev/test-kit/agent/screen-run.ts";

/** In a letter, the model clicks into the text and presses these keys, one in each reply. */
function pressInLetter(click: "left_click" | "triple_click", ...keys: string[]): ScreenRun {
  // Reads run, which is declared below, so this must stay a function that is called only once the
  // run is going.
  const { model } = scripted(
    () => does([click, pixelsOf(run, "Document")]),
    ...keys.map((text) => does(["key", { text }])),
  );
  const task = "move the paragraph about the garden to the top";
  const run: ScreenRun = prepareScreenRun({ app: "Pages", task, model });
  return run;
}

const letter = ({ desktop }: ScreenRun): string => desktop.find("Document")?.value ?? "";

test("a paragraph that was cut can be put in another place", async () => {
  const run = pressInLetter("triple_click", "cmd+x", "cmd+Up", "cmd+v");
  const before = letter(run);
  await run.end();
  expect(letter(run)).not.toBe(before);
  // The same length with another order means that the paragraph was moved, neither lost nor
  // doubled.
  expect(letter(run)).toHaveLength(before.length);
});

test("what a slow app copies can be pasted", async () => {
  const run = pressInLetter("triple_click", "cmd+c", "cmd+Up", "cmd+v");
  const { press } = run.options.verbs;
  run.options.verbs.press = async (args) => {
    if (args.keys !== "cmd+c") return press(args);
    // The key reports success at once, but the copy lands 100 ms later. Only a repeated look at
    // the count can see it.
    run.clock.after(100, () => void press(args));
    return { ok: true };
  };
  await run.end();
  expect(run.events.at(-1)).toBe("press cmd+v");
});

test("the user's own clipboard is not pasted after a copy that found nothing selected", async () => {
  // A single click selects nothing, so the copy leaves the count unchanged and the run has no copy
  // of its own to paste.
  const run = pressInLetter("left_click", "cmd+c", "cmd+v");
  const own = new TextEncoder().encode("The surprise party is on Friday");
  run.desktop.writeClipboard(new Map([["text/plain", own]]));
  await run.end();
  expect(letter(run)).not.toContain("surprise");
});
