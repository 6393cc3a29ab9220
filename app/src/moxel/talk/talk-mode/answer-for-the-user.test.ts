import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { TalkMode } from "./index.ts";

test.each([
  ["What does “Ich habe die Mail gestern geschickt” mean?", "I sent the email yesterday."],
  ["What could I reply to Sam?", "“Hi Sam, thank you. I’ll send the file tomorrow. Best, Ann.”"],
  ["And in English?", "I sent the email yesterday."],
  ["Make it more polite", "I’ll send the file tomorrow. Thank you for waiting."],
  ["Write the end of the story", "I opened the window. The otter was gone."],
  ["What is the past tense of “send”?", "Sent."],
])("“%s” is answered whole, though the answer speaks for the user", async (words, reply) => {
  const engine = new TalkMode({
    clock: createTestClock(),
    secrets: createTestSecrets(),
    provider: { stream: async () => reply },
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    // Never settles, so the commit has to finish without a reading of the frontmost app.
    readFrontmost: () => new Promise(() => {}),
    listDisplays: () => [],
    captureScreen: async () => null,
  });
  const result = await engine.commit(asked(words), { intent: "general" });
  expect(result).toMatchObject({ text: reply, claimed: false });
});
