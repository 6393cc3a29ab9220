import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { TalkMode } from "./index.ts";

const PICTURE = "data:image/jpeg;base64,AAAA";

test("a question doesn't wait for a picture that is not sent with it", async () => {
  const images: unknown[] = [];
  const engine = new TalkMode({
    clock: createTestClock(), // stands still, so that no time limit ends the wait
    secrets: createTestSecrets(),
    provider: { stream: async ({ image }) => (images.push(image), "A chart.") },
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    readFrontmost: () => new Promise(() => {}),
    listDisplays: () => [{ id: 7 }, { id: 8, isCursorDisplay: true }],
    captureScreen: ({ display }) =>
      display.id === 8 ? Promise.resolve(PICTURE) : new Promise(() => {}),
  });
  engine.startOpenPhase();
  await engine.commit(asked("What is this?"), { intent: "chat" });
  expect(images).toEqual([PICTURE]);
});
