import { expect, test } from "vitest";
import { createSpeechHold, KINDS, POLICIES } from "./speech-hold.ts";

/** "+talk" and "-talk" are keys going down and up; any other step asks for a line with that policy. */
test.each([
  ["drop", [true]],
  ["+dictate drop -dictate", [false]],
  ["+talk turn -talk", [false]],
  ["+dictate turn -dictate", [true]],
  ["+dictate turn +talk -talk -dictate", [false]],
  ["+talk keep keep -talk", [false, true]],
  ["+talk +dictate keep -talk", ["waits"]],
  ["+talk keep -talk +dictate", ["waits"]],
])("%s", async (steps, expected) => {
  const gate = createSpeechHold();
  const lines: unknown[] = [];
  for (const step of steps.split(" ")) {
    const kind = KINDS.find((known) => known === step.slice(1));
    if (kind) {
      gate[step.startsWith("+") ? "down" : "up"](kind);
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
