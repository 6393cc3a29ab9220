import { expect, test } from "vitest";
import { afterStopTurn } from "./index.ts";

test.each(["No, hands off", "No, careful", "No, ask me first", "No, too expensive!"])(
  "after a stop, “%s” does not start the task again",
  (words) => {
    const note = { task: "Order the flowers for Ann", app: "", at: 0 };
    expect(afterStopTurn(words, note, { now: 1000 }).kind).not.toBe("amend");
  },
);
