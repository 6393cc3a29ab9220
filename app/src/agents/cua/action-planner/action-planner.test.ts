/*
 * Feeds made-up model replies to `planActions`, or raw steps straight to `validatePlan`, against a
 * small invented screen. The stub for `ask` stands where the model call would be, so a test
 * controls the reply and can look at the request. The cases follow a reply from its raw text to
 * the kept steps, and also check what the planner leaves behind for the choice of screen control.
 */
import { expect, test } from "vitest";
import { needsComputerUse } from "#main/agents/gates/needs-computer-use.ts";
import type { PlanRequest } from "../plans/plan-ask.ts";
import { planActions, planToTape, proposedSteps, validatePlan } from "./index.ts";

const target = (label: string, role = "AXButton") => ({ label, role });
/**
 * Each call makes a new target list, because the mark of a proposed key press hangs on the list's
 * identity. A shared list would carry it from test to test. "Open" is there twice to give an
 * ambiguous label.
 */
const read = () => ({
  granted: true,
  targets: [target("Save"), target("Open"), target("Open"), target("Name", "AXTextField")],
});
/**
 * A string is passed on as it is, so that a test can put words around the JSON or send none.
 */
const answering = (reply: unknown) => async () =>
  typeof reply === "string" ? reply : JSON.stringify(reply);
const click = (label: unknown) => ({ verb: "click", target: label });

// "Send" is not on the screen, so 2 of 3 steps are kept while the count stays 3. Of 15 valid
// clicks, 12 are kept and the count is capped at 12 too.
test("a plan keeps the steps that the screen bears out, and knows how many were proposed", async () => {
  const reply = `Here you are:\n\`\`\`json\n${JSON.stringify([click("Save"), click("Send"), click("Name")])}\n\`\`\``;
  const plan = await planActions("save it", read(), answering(reply));
  if ("question" in plan) expect.fail("It asked.");
  expect(planToTape(plan).map(({ label }) => label)).toEqual(["Click Save", "Click Name"]);
  expect(proposedSteps(plan)).toBe(3);
  const long = await planActions("save", read(), answering(Array(15).fill(click("Save"))));
  expect("question" in long || [long.length, proposedSteps(long)]).toEqual([12, 12]);
});

// The options do not pass for a list of steps, because the reply's first brace comes before its
// first bracket. "[yet]" has brackets but is not JSON, so it gives neither steps nor a question.
test.each([
  { reply: { question: " Which\n one? " }, expected: { question: "Which one?" } },
  { reply: { question: "Which?", options: ["a", "b"] }, expected: { question: "Which?" } },
  { reply: "I cannot do that [yet].", expected: [] },
  {
    reply: { steps: [click("Save")] },
    expected: [{ ...click("Save"), why: "", targetRole: "AXButton" }],
  },
])("reads $reply", async ({ reply, expected }) => {
  expect(await planActions("save it", read(), answering(reply))).toEqual(expected);
});

// One key press empties the whole plan, even though the click on "Save" is valid. Each case is
// caught differently: by its verb, by key names inside a nested list, or by a verb that merely
// means a key press.
test.each([
  { name: "misspelt", extra: { verb: "press", keys: "cmd-delete" } },
  { name: "nested", extra: { steps: [{ verb: "tap", keys: ["cmd", "s"] }] } },
  { name: "under another verb", extra: { verb: "shortcut", combo: "save" } },
])("a proposed key press ($name) sends the task to screen control", async ({ extra }) => {
  const observation = read();
  const plan = await planActions("save it", observation, answering([click("Save"), extra]));
  expect(plan).toEqual([]);
  const lane = () => needsComputerUse({ observation, planOutcome: "empty-plan" }).why;
  expect(lane()).toBe("plan-needs-keys");
  // A new plan on the same target list clears the mark first, so an old proposal does not decide
  // the lane of a later one.
  await planActions("save it", observation, answering([]));
  expect(lane()).not.toBe("plan-needs-keys");
});

// The long task has 10 + 34 × 13 = 452 characters. With the intro (47) and the done line (13) it
// comes to 512, yet the latest done step stays, because without it the model would plan that step
// again. The earlier request gives way.
test.each([
  { task: "Tell Tom too", hears: ["Click Send", "Tell Priya I’m late"] },
  { task: `Tell Tom: ${"we are late. ".repeat(34)}`, hears: ["Click Send"] },
])("the model hears what was done, and before it if there is room: $hears", async (it) => {
  let heard = "";
  const ask = async ({ task }: PlanRequest) => {
    heard = String(task);
    return "[]";
  };
  const [done, before] = [["Click Send"], ["Tell Priya I’m late"]];
  await planActions(it.task, read(), ask, { done, before });
  const lines = heard.split("\n").filter((line) => line.startsWith("- "));
  expect(lines).toEqual(it.hears.map((line) => `- ${line}`));
});

// The failure becomes an empty reply, which returns before a count is stored. The count is
// therefore undefined, whereas an empty list from the model would give 0.
test("a failed call is an empty plan without a proposal", async () => {
  const plan = await planActions("save it", read(), () => Promise.reject(new Error("offline")));
  expect("question" in plan || [plan, proposedSteps(plan)]).toEqual([[], undefined]);
});

// Unusable details are repaired or left out while the step stays: 7000.5 ms is cut to 7000 and
// then capped at 5000, and "Up" is not exactly "up", so it scrolls down. "Saved" may be awaited
// because no label contains it, but "Nothing" is not there to disappear.
test.each([
  { raw: { verb: "wait", ms: "soon" }, step: { ms: 0 } },
  { raw: { verb: "wait", ms: 7000.5 }, step: { ms: 5000 } },
  { raw: { verb: "scroll", direction: "Up" }, step: { direction: "down" } },
  { raw: { verb: "type", text: "hi", target: "Gone" }, step: { verb: "type", text: "hi" } },
  { raw: click("Open"), step: { targetRole: "AXButton", ambiguousAtPlan: 2 } },
  {
    raw: { ...click("Save"), expect: { appears: "Saved", disappears: "Nothing" } },
    step: { expect: { appears: "Saved" } },
  },
  { raw: { verb: "press", keys: "Shift+CMD+e" }, step: { keys: "cmd+shift+e" } },
  {
    raw: { verb: "open_url", url: "https://Museum.example.org/a b" },
    step: { url: "https://museum.example.org/a%20b" },
  },
])("$raw becomes $step", ({ raw, step }) => {
  const task = "open example.org";
  expect(validatePlan([raw], read(), { task })).toMatchObject([step]);
});

// These steps are dropped whole. An address must use https, carry no user name and belong to a
// host that the task names; "notexample.org" ends in the same letters but is not a subdomain.
// "constructor" is a name that every plain object inherits, and must not count as a verb.
test.each([
  { verb: "open_url", url: "http://example.org" },
  { verb: "open_url", url: "https://ann@example.org" },
  { verb: "open_url", url: "https://evil.example" },
  { verb: "open_url", url: "https://notexample.org" },
  { verb: "press", keys: "⌘s" },
  { verb: "type", text: "" },
  { verb: "constructor" },
  click(["Save"]),
])("%j is dropped", (raw) => {
  expect(validatePlan([raw], read(), { task: "open example.org" })).toEqual([]);
});

// "Save" is already on the screen, so an ordinary step loses this expectation as one that could
// not be seen to happen. The step itself stays.
test("a compiled step keeps what it waits for, though the window before it has the same label", () => {
  const step = { verb: "press", keys: "return", expect: { appears: "Save" } };
  expect(validatePlan([step], read(), { isCompiled: true })).toMatchObject([step]);
  expect(validatePlan([step], read())[0]).not.toHaveProperty("expect");
});

// Both "Copy" labels look like "Copy it" to the model, so that form points to neither and its
// click is dropped. The third click has the exact text of one label, which is tried first.
test("a label is found by the form in which the model saw it, unless two look the same", () => {
  const targets = ["Sa\u200bve  as", "Copy\u00a0it", "Copy  it"].map((label) => target(label));
  const plan = validatePlan([click("Sa ve as"), click("Copy it"), click("Copy  it")], { targets });
  expect(plan.map((step) => "target" in step && step.target)).toEqual([
    "Sa\u200bve  as",
    "Copy  it",
  ]);
});

test("the planner hears of the latest done steps, in the length of a task", async () => {
  const asked: string[] = [];
  const done = Array.from({ length: 11 }, (_, i) => `Click the row number ${i} of the long list`);
  const ask = async ({ task = "" }: { task?: string | undefined }) => {
    asked.push(task);
    return "[]";
  };
  await planActions("tick all rows", read(), ask, { done });
  expect(asked[0]).toMatch(/^tick all rows\n/);
  expect(asked[0]).toMatch(/number 9 [^]*number 10 of the long list$/);
  expect(asked[0]?.length).toBeLessThanOrEqual(500);
});
