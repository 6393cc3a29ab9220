import { setImmediate as settle } from "node:timers/promises";
import { expect, test } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { createReplyVoice } from "./reply-voice.ts";

const FIRST = "The Moon is small.";

test.each([
  {
    name: "begins with the first sentence, while the rest is being written",
    pieces: [FIRST, " It"],
    said: [`first ${FIRST}`],
  },
  {
    name: "says the rest once, when all of it is there",
    pieces: [FIRST, " It has no air."],
    ends: true,
    said: [`first ${FIRST}`, "rest It has no air.", "done"],
  },
  { name: "says a single sentence whole", pieces: [FIRST], ends: true, said: [FIRST, "done"] },
  { name: "ends without words", pieces: [], ends: true, said: ["done"] },
])("a reply $name", async ({ pieces, ends = false, said }) => {
  const heard: string[] = [];
  const voice = createReplyVoice({
    speech: {
      onFirst: ({ text }) => void heard.push(`first ${text}`),
      onRest: async ({ rest }) => void heard.push(`rest ${rest}`),
      onSpeak: async ({ text }) => void heard.push(text),
    },
    secrets: createTestSecrets(),
    silence: () => {},
    stop: () => {},
  });
  const reply = voice.begin({ language: "en", onDone: () => heard.push("done") });
  for (const piece of pieces) reply.add(piece);
  if (ends) reply.end();
  await settle();
  expect(heard).toEqual(said);
});
