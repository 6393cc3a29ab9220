import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

const SAID = "so um please ask kubernetes about the invoice by friday";

test("“How much to clean up” changes how dictated words are tidied", async () => {
  const [light, high] = (["light", "high"] as const).map((dictationCleanupLevel) =>
    dictateInto("|", { settings: { dictationCleanupLevel } }),
  );
  await light?.hold(SAID);
  await high?.hold(SAID);
  expect(high?.asked).not.toEqual(light?.asked);
});

test("“Use words on screen” passes the names in the window on to the correction", async () => {
  const name = "Priya Kuber-Nettes, Accounts";
  const it = dictateInto("|", { onScreen: [name] });
  await it.hold(SAID);
  expect(JSON.stringify(it.asked)).toContain(name);
});

test("the correction is told which markup the app in front renders", async () => {
  const it = dictateInto("|", { app: "com.tinyspeck.slackmacgap" });
  await it.hold(SAID);
  expect(JSON.stringify(it.asked)).toContain("The app renders *bold*");
});

test("with “Spoken commands” off, a command is typed", async () => {
  const it = dictateInto("|", { settings: { dictationIntentCommands: false } });
  await it.hold("we met on Monday", 900, "delete that");
  expect(it.text()).toBe("We met on Monday. Delete that.");
});

test.each([
  ["I don't think we'll make it on Friday.", "I do not think we will make it on Friday."],
  ["We're late, so don't wait for us.", "We are late, so do not wait for us."],
  ["He didn't say why he wasn't there.", "He did not say why he was not there."],
  [
    "I'm gonna be late, so I dunno if we're gonna meet.",
    "I am going to be late, so I do not know if we are going to meet.",
  ],
  ["I'm afraid that won't work for us.", "I am afraid that will not work for us."],
])("the style “Formal” may write out what was said short: %s", async (said, text) => {
  const it = dictateInto("|", { settings: { dictationStyle: "formal" }, model: () => ({ text }) });
  await it.hold(said);
  expect(it.text()).toBe(text);
});
