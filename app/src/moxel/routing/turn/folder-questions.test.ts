/*
 * Runs the folder step with a browser in front and a search that finds nothing. Questions that
 * merely mention a folder must pass through untouched, while a request to read one must report
 * that it is missing.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createFolderStep } from "./folder-step.ts";

const intent = { intent: "general", confidence: 0.7, reason: "question" } as const;

/** A browser is in front, and no folder of the user's has the name that is looked for. */
function setUp() {
  const said: string[] = [];
  const step = createFolderStep({
    clock: createTestClock(),
    platform: "mac",
    places: () => ({}),
    showWork() {},
    clearWork() {},
    readScene: async () => ({
      granted: true,
      app: "com.google.chrome",
      windowTitle: "Mail",
      docTitle: "",
    }),
    frontFolder: async () => ({ ok: false, reason: "no-window" }),
    neighbours: {
      folders: {
        findFolders: async () => [],
        // The search returns no folder, so a call to this means that the step went on with one it
        // never found, and the test fails.
        loadFolderSource: async () => expect.fail("There is no folder to read."),
        excerptsFor: () => ({}),
      },
    },
  });
  const ask = (words: string) =>
    step.turnFolderStep({ words, intent, say: (line) => said.push(line) });
  return { ask, said };
}

test.each([
  "Why are my emails going to the promotions folder?",
  "What is the node_modules folder for?",
  "What does the padlock on the folder mean?",
  "What's the difference between the inbox and the archive folder?",
  "Explain the difference between a folder and a label",
])("“%s” is left to be answered", async (words) => {
  const { ask, said } = setUp();
  // The step hands back the same intent and says nothing, which leaves the turn to the steps after
  // it.
  expect([await ask(words), said]).toEqual([{ intent }, []]);
});

test("a folder that is to be read and can’t be found is still reported", async () => {
  const { ask, said } = setUp();
  await ask("Summarise my Recipes folder");
  // The name is taken from the words and told in lower case: "Recipes" becomes "recipes".
  expect(said).toEqual(["I couldn’t find a folder called recipes."]);
});
