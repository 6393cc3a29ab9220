import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked, stop } from "#dev/test-kit/question.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { TalkMode } from "./index.ts";

test("a question that interrupts an answer is asked together with what was said until then", async () => {
  const calls: StreamParams[] = [];
  const first = asked("Explain Pythagoras");
  const engine = new TalkMode({
    clock: createTestClock(),
    secrets: createTestSecrets(),
    provider: {
      async stream(call) {
        calls.push(call);
        if (calls.length > 1) return "The one opposite the right angle.";
        call.onToken?.("The hypotenuse is the longest side. It ");
        stop(first); // the user holds the keys again
        throw first.signal.reason;
      },
    },
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    readFrontmost: () => new Promise(() => {}),
    listDisplays: () => [],
    captureScreen: async () => null,
  });
  const explained = engine.commit(first, { intent: "general" });
  await expect(explained).rejects.toThrow();
  await engine.commit(asked("Which side is that?"), { intent: "general" });
  const history = calls[1]?.prompt?.history?.map(({ content }) => content);
  expect(history).toEqual(["Explain Pythagoras", "The hypotenuse is the longest side. It "]);
});
