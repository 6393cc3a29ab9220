import { expect, test } from "vitest";
import { newRun, step } from "./run.ts";

type Event = Parameters<typeof step>[1];

test.each<{ what: string; events: Event[]; states: string[] }>([
  {
    what: "that is stopped before its turn never listens",
    events: ["stop", "turn", "end"],
    states: ["queued", "typing", "over"],
  },
  {
    what: "that is over stays so, whatever comes late",
    events: ["turn", "stop", "end", "stop", "turn"],
    states: ["listening", "typing", "over", "over", "over"],
  },
])("a dictation $what", ({ events, states }) => {
  const run = newRun({ monotonic: () => 0 });
  const seen = events.map((event) => {
    step(run, event);
    return run.state;
  });
  expect(seen).toEqual(states);
});
