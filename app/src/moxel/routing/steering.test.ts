import { expect, test, vi } from "vitest";
import { describeStep, TaskSteering } from "./steering.ts";

function parkedRun() {
  const heard: string[] = [];
  const steering = new TaskSteering({
    onStop() {
      heard.push("onStop");
      throw new Error("the caller's own failure");
    },
    onCorrection: (text) => heard.push(`onCorrection ${text}`),
  });
  for (const event of ["stop", "correction", "tangent", "resume", "detached"] as const) {
    steering.on(event, () => heard.push(event));
  }
  const gate = steering.gate();
  expect(gate()).toBeUndefined();
  steering.handleUserTurn("why that one?");
  const woken = vi.fn();
  void gate()?.then(woken);
  return { steering, gate, heard, woken };
}

test.each<{ act: (steering: TaskSteering) => unknown; wakes: boolean; events: string[] }>([
  { act: (it) => (it.answered(), it.answered()), wakes: true, events: ["resume"] },
  { act: (it) => it.handleUserTurn("stop"), wakes: true, events: ["stop", "onStop"] },
  {
    act: (it) => it.handleUserTurn("the other one"),
    wakes: true,
    events: ["correction", "onCorrection the other one"],
  },
  { act: (it) => it.handleUserTurn("nice weather"), wakes: false, events: ["tangent"] },
  { act: (it) => (it.detach(), it.handleUserTurn("why?")), wakes: true, events: ["detached"] },
])("a run parked by a question, then $events", async ({ act, wakes, events }) => {
  const { steering, gate, heard, woken } = parkedRun();
  act(steering);
  await Promise.resolve();
  expect(heard).toEqual(events);
  expect([woken.mock.calls.length > 0, gate() === undefined]).toEqual([wakes, wakes]);
});

test.each([
  [{ verb: "click", target: " Save " }, "Clicking Save."],
  [{ verb: "press", target: "Save" }, "Pressing the key."],
  [{ verb: "wait", target: "Save" }, "Giving it a moment."],
  [{ verb: "drag" }, ""],
  [null, ""],
])("describes %j", (step, line) => {
  expect(describeStep(step)).toBe(line);
});
