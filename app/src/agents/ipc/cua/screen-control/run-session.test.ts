import { expect, test } from "vitest";
import { does, pixelsOf, says, scripted } from "#dev/test-kit/agent/model-replies.ts";
import { type RunDeps, runDeps, untilEnded } from "#dev/test-kit/agent/run-deps.ts";
import { prepareScreenRun, type ScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ComputerRunOptions } from "#main/agents/cua/computer-loop/index.ts";
import type { ToldRun } from "#main/agents/cua/screen-control/run-telling.ts";
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import { computerRun } from "./computer-run.ts";

type Model = ComputerRunOptions["computerStep"];

interface Setup {
  task: string;
  /** The app in front. */
  app?: string;
  /** By default, the kit's own model does what the task quotes. */
  model?: (run: ScreenRun) => Model;
  /** Whether the user allows the steps that are asked about. */
  allows?: boolean;
  /** What the user answers to the model's questions. */
  words?: string;
  /** How the same task ended before. The user has told it to carry on. */
  before?: TaskEnd | undefined;
  /** The user stops the run after so many replies of the model. */
  stopAfter?: number;
}

/** Carries out an approved task until its run has ended. */
async function work(setup: Setup) {
  const { task, app = "Mail", allows = false, words, before, stopAfter = 1000 } = setup;
  let [asks, replies] = [0, 0];
  const answer = () => {
    if (++asks === 5) deps.sessions.vetoAll(); // enough to see that it would go on asking
    return allows;
  };
  const run = prepareScreenRun({ task, app, answer });
  const { options, desktop } = run;
  if (words) options.cards.askQuestion = async () => ({ yes: false, words });
  const model = setup.model?.(run) ?? options.computerStep;
  /** What each conversation of the run begins with. */
  const openings: string[] = [];
  const computerStep: Model = async (call) => {
    const { messages = [] } = call ?? {};
    if (messages.length === 1) openings.push(JSON.stringify(messages[0]));
    if (++replies > stopAfter) deps.sessions.vetoAll();
    return model(call);
  };
  const ended: TaskEnd[] = [];
  const told: ToldRun[] = [];
  const deps: RunDeps = {
    ...runDeps(run),
    computerStep: () => computerStep,
    takeProgress: () => before?.progress,
    telling: { tellEnd: (_result, end) => void told.push(end) },
    ended: (end) => void ended.push(end),
  };
  expect(await computerRun(task, true, null, deps)).toMatchObject({ ok: true });
  await untilEnded(deps, run);
  return { desktop, openings, end: ended[0], asks, leftOut: told[0]?.record.leftOut };
}

// ---- a task that is carried on --------------------------------------------------------------------------------------

/** The model says this before each of its actions. */
const scrolls = (text: string) => (): Model => async () => {
  const down = { coordinate: [500, 500], scroll_direction: "down", scroll_amount: 3 };
  const reply = does(["scroll", down]);
  return { ...reply, content: [{ type: "text", text }, ...reply.content] };
};

test.each([
  { reason: "turn-limit" }, // "Want me to keep going?"
  { reason: "stopped", stopAfter: 20 },
])("a task that ended with $reason and is carried on knows what it has done", async (how) => {
  const task = "Clean up the newsletters in my inbox";
  const model = scrolls("The newsletter from Otter Weekly is archived.");
  const { end } = await work({ task, model, ...how });
  expect(end?.reason).toBe(how.reason);
  const { openings } = await work({ task, model, before: end });
  expect(openings[0]).toContain("[JOB_PROGRESS");
});

test("a job that was stopped and is carried on keeps the items that are done", async () => {
  const task = "Invite these people: Ada, Grace and Edsger";
  const model = scrolls("PROGRESS: 1 — Ada is invited");
  const { end } = await work({ task, model, stopAfter: 3 });
  expect(end?.reason).toBe("stopped");
  const { openings } = await work({ task, model, before: end, stopAfter: 3 });
  expect(openings[0]).toContain("1. Ada — done");
});

test("a job does not ask again for the step that the user has refused, and tells of it at its end", async () => {
  const reply = 'Click "Reply", type "See you on Friday" into "Message", click "Send"';
  const { asks, leftOut } = await work({ task: `${reply}\n- Ada\n- Grace\n- Edsger` });
  expect([asks, leftOut]).toEqual([1, "refused"]);
});

// ---- a task in two apps ---------------------------------------------------------------------------------------------

const COPY = {
  task: "copy the first paragraph of my letter in Pages into the message in Mail",
  app: "Pages",
  allows: true,
};
const look = does(["screenshot"]);
const toMail = says("SWITCH: Mail");

test("what was copied in one app can be pasted in the other", async () => {
  const model = (run: ScreenRun) =>
    scripted(
      () => does(["triple_click", pixelsOf(run, "Document")]),
      does(["key", { text: "cmd+c" }]),
      toMail,
      () => does(["left_click", pixelsOf(run, "Reply")]),
      look,
      () => does(["left_click", pixelsOf(run, "Message")]),
      does(["key", { text: "cmd+v" }]),
    ).model;
  const { desktop } = await work({ ...COPY, model });
  const paragraphs = desktop.find("Document")?.value?.split("\n");
  expect(paragraphs).toContain(desktop.find("Message")?.value);
});

test("an app that the task has moved to is not called missing from the front", async () => {
  const { openings } = await work({ ...COPY, model: () => scripted(toMail).model });
  expect(openings).toHaveLength(2);
  expect(openings[1]).not.toContain("is not in front yet");
});

test("what the user has answered is still known in the other app", async () => {
  const question = says("QUESTION: Which paragraph do you mean?");
  const model = () => scripted(question, toMail).model;
  const { openings } = await work({ ...COPY, model, words: "the one about Tom" });
  expect(openings.at(-1)).toContain("the one about Tom");
});

test("a message that was sent is still known after two changes of apps", async () => {
  const model = (run: ScreenRun) =>
    scripted(
      toMail,
      () => does(["left_click", pixelsOf(run, "Reply")]),
      look,
      () => does(["left_click", pixelsOf(run, "Message")]),
      does(["type", { text: "See you on Friday" }]),
      () => does(["left_click", pixelsOf(run, "Send")]),
      says("SWITCH: Pages"),
      () => does(["left_click", pixelsOf(run, "Document")]),
      toMail,
    ).model;
  const { openings } = await work({ ...COPY, model });
  expect(openings).toHaveLength(4);
  for (const opening of openings.slice(2)) expect(opening).toContain("Click “Send” — done");
});
