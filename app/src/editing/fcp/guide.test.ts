/*
 * Runs the guide against a simulated clock and a made-up screen, and checks what it says, how it
 * ends and how long it takes. The screen's labels depend on how many lines were said, so each
 * spoken line can bring up the next state, as a user's hand would. The polling only moves on when
 * a test advances the clock.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createWorkflows, type Workflows } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { runGuide } from "./guide.ts";

const PHASES = [
  { title: "Open the effects", targetLabel: "Effects" },
  { title: "Choose one", targetLabel: "Blur", doneLabel: "Amount" },
];

/** Shows `labels`, by the number of lines that were said. */
async function follow(labelsAfter: (lines: number, workflows: Workflows) => string[]) {
  const clock = createTestClock();
  const start = clock.now();
  const workflows = createWorkflows(clock);
  const said: string[] = [];
  let hasEnded = false;
  const guide = runGuide(
    { goal: "Show it once", phases: PHASES },
    {
      clock,
      start: (steps) => workflows.startWorkflow(steps),
      // Labels are picked anew at each poll from the count of lines so far, which ties the screen
      // to the guide's progress rather than to time.
      observe: async () => ({
        app: "editor",
        targets: labelsAfter(said.length, workflows).map((label) => ({ label })),
      }),
      say: (line) => void said.push(line),
      end: ({ id }) => void workflows.endWorkflow(id),
    },
  ).finally(() => (hasEnded = true));
  // The guide sleeps on this clock, so awaiting it without advancing the clock would never end.
  while (!hasEnded) await clock.advance(500);
  const { status } = await guide;
  const seconds = Math.round((clock.now() - start) / 1000);
  return { said, status, seconds, left: workflows.listWorkflows().length };
}

test("a step is said once it is reached, and done when what it leads to comes up", async () => {
  // "Blur" is the second step's target and so marks the first as done. Both done labels are
  // missing when their step is said, so neither has to be held for 30 seconds.
  const seen = [[], ["Blur"], ["Blur", "Amount"]];
  const { said, status, seconds } = await follow((lines) => seen[lines] ?? []);
  expect({ said, status }).toEqual({
    said: ["Show it once. Open the effects.", "Choose one."],
    status: "shown",
  });
  expect(seconds).toBeLessThan(30);
});

test("a label that was there all along counts only after a while", async () => {
  const { status, seconds } = await follow(() => ["Blur", "Amount"]);
  expect(status).toBe("shown");
  // Two steps, each held for 30 seconds because its done label was already there when it was said.
  expect(seconds).toBeGreaterThanOrEqual(60);
});

test("a first step that nobody follows ends the guidance", async () => {
  // The five-minute limit runs out on the first step, which also takes the walkthrough off the
  // list.
  expect(await follow(() => [])).toMatchObject({ said: { length: 1 }, status: "failed", left: 0 });
});

test("a computer that slept during a step leaves time for it", async () => {
  const awake = createTestClock();
  let slept = 0;
  let lines = 0;
  const guide = runGuide(
    { goal: "Show it once", phases: PHASES },
    {
      clock: { ...awake, now: () => awake.now() + slept },
      start: (steps) => createWorkflows(awake).startWorkflow(steps),
      observe: async () => ({
        app: "editor",
        targets: slept > 0 ? [{ label: "Blur" }, { label: "Amount" }] : [],
      }),
      say: () => void (lines += 1),
    },
  );
  await awake.advance(10_000);
  // Only now() jumps by an hour. "Blur" was missing before and counts at once, while "Amount" is
  // already there when its step is said and needs its 30 seconds, which the next advance covers.
  slept = 3_600_000;
  await awake.advance(60_000);
  expect([(await guide).status, lines]).toEqual(["shown", 2]);
});

test("says nothing more once its walkthrough has been ended, as at a sign-out", async () => {
  const { said, status } = await follow((lines, workflows) => {
    // Ended from within the observation, so the guide must notice before it says the second line.
    if (lines === 1) workflows.listWorkflows().forEach(({ id }) => workflows.endWorkflow(id));
    return lines === 0 ? [] : ["Blur"];
  });
  expect([said.length, status]).toEqual([1, "failed"]);
});
