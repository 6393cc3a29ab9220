import { expect, test } from "vitest";
import { createSpeechHold, MICROPHONES, POLICIES } from "./speech-hold.ts";

/** "+talk" and "-talk" open and close that microphone, and "ask" begins a question. Others ask for a line with that policy. */
test.each([
  ["drop", [true]],
  ["+conversation drop +recording turn", [true, true]],
  ["+dictate drop -dictate", [false]],
  ["+talk turn -talk", [false]],
  ["+dictate turn -dictate", [true]],
  ["+dictate turn +talk -talk -dictate", [false]],
  ["+dictate turn ask -dictate", [false]],
  ["+dictate keep ask -dictate", [true]],
  ["+talk keep keep -talk", [false, true]],
  ["+conversation +talk keep -talk", [true]],
  ["+talk +dictate keep -talk", ["waits"]],
  ["+talk keep -talk +dictate", ["waits"]],
])("%s", async (steps, expected) => {
  const gate = createSpeechHold();
  const lines: unknown[] = [];
  for (const step of steps.split(" ")) {
    const microphone = MICROPHONES.find((known) => known === step.slice(1));
    if (microphone) {
      gate[step.startsWith("+") ? "opened" : "closed"](microphone);
      continue;
    }
    if (step === "ask") {
      gate.questionBegan();
      continue;
    }
    const index = lines.push("waits") - 1;
    void gate
      .held(POLICIES.find((known) => known === step))
      .then((plays) => (lines[index] = plays));
  }
  await new Promise(setImmediate);
  expect(lines).toEqual(expected);
});
