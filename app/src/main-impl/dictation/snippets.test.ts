import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

test.each([
  ["my address", "my address", "12 High Street."],
  ["my address", "send it to my address, please", "Send it to 12 High Street, please."],
  ["sig", "I like the new design", "I like the new design."],
  ["br", "bring the umbrella", "Bring the umbrella."],
])("with a snippet for “%s”, “%s” is typed as “%s”", async (trigger, said, text) => {
  const it = dictateInto("|");
  it.learner.addSnippet(trigger, "12 High Street");
  await it.hold(said);
  expect(it.text()).toBe(text);
});

test.each([
  { text: "ada@example.com", typed: "Write to me. ada@example.com." },
  { text: "Any time is fine.", typed: "Write to me. Any time is fine." },
  { text: "Yours,\nAda", typed: "Write to me. Yours,\nAda" },
])("a snippet said alone is a sentence of its own: $text", async ({ text, typed }) => {
  const it = dictateInto("|");
  it.learner.addSnippet("my line", text);
  await it.hold("write to me", 700, "my line");
  expect(it.text()).toBe(typed);
});

test("snippets are typed even if nothing is tidied", async () => {
  const it = dictateInto("|", {
    settings: { transcriptCorrection: false, dictationIntentCommands: false },
  });
  it.learner.addSnippet("my address", "12 High Street");
  await it.hold("send it to my address, please");
  expect(it.text()).toBe("Send it to 12 High Street, please.");
});
