import { expect, test } from "vitest";
import { type RunDeps, runDeps, untilEnded } from "#dev/test-kit/agent/run-deps.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ToldRun } from "#main/agents/cua/screen-control/run-telling.ts";
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import { computerRun } from "./computer-run.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };
const SCROLL = { coordinate: [500, 500], scroll_direction: "down", scroll_amount: 3 };

interface Setup {
  task: string;
  /** What the model says before each action. By default, the kit's own model does what the task quotes. */
  says?: string;
  /** How the same task ended before. The user has told it to carry on. */
  before?: TaskEnd | undefined;
  /** The user stops the run after so many replies of the model. */
  stopAfter?: number;
}

/** Works in Mail of the simulated desktop until the run ends. The user allows no step that is asked about. */
async function work({ task, says, before, stopAfter = 1000 }: Setup) {
  let [asks, replies] = [0, 0];
  const answer = () => {
    if (++asks === 5) deps.sessions.vetoAll(); // enough to see that it would go on asking
    return false;
  };
  const run = prepareScreenRun({ task, app: "Mail", answer });
  const { options } = run;
  const openings: string[] = [];
  const model: typeof options.computerStep = async (call) => {
    const { messages = [] } = call ?? {};
    if (messages.length === 1) openings.push(JSON.stringify(messages[0]));
    if (++replies > stopAfter) deps.sessions.vetoAll();
    if (!says) return options.computerStep(call);
    const scroll = { type: "tool_use", id: "1", name: "scroll", input: SCROLL } as const;
    return { content: [{ type: "text", text: says }, scroll], stop: "tool_use", usage };
  };
  const ended: TaskEnd[] = [];
  const told: ToldRun[] = [];
  const deps: RunDeps = {
    ...runDeps(run),
    computerStep: () => model,
    takeProgress: () => before?.progress,
    telling: { tellEnd: (_result, end) => void told.push(end) },
    ended: (end) => void ended.push(end),
  };
  const started = await computerRun(task, true, null, deps);
  expect(started.ok).toBe(true);
  await untilEnded(deps, run);
  return { end: ended[0], asks, opening: openings[0], leftOut: told[0]?.record.leftOut };
}

test.each([
  { reason: "turn-limit" }, // "Want me to keep going?"
  { reason: "stopped", stopAfter: 20 },
])("a task that ended with $reason and is carried on knows what it has done", async (how) => {
  const task = "Clean up the newsletters in my inbox";
  const says = "The newsletter from Otter Weekly is archived.";
  const { end } = await work({ task, says, ...how });
  expect(end?.reason).toBe(how.reason);
  const { opening } = await work({ task, says, before: end });
  expect(opening).toContain("[JOB_PROGRESS");
});

test("a job that was stopped and is carried on keeps the items that are done", async () => {
  const task = "Invite these people: Ada, Grace and Edsger";
  const says = "PROGRESS: 1 — Ada is invited";
  const { end } = await work({ task, says, stopAfter: 3 });
  expect(end?.reason).toBe("stopped");
  const { opening } = await work({ task, says, before: end, stopAfter: 3 });
  expect(opening).toContain("1. Ada — done");
});

test("a job does not ask again for the step that the user has refused, and tells of it at its end", async () => {
  const reply = 'Click "Reply", type "See you on Friday" into "Message", click "Send"';
  const { asks, leftOut } = await work({ task: `${reply}\n- Ada\n- Grace\n- Edsger` });
  expect([asks, leftOut]).toEqual([1, "refused"]);
});
