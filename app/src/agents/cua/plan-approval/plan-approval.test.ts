/*
 * Checks what stands between a plan and its run: the card's wording, the steps that rule out a
 * countdown, the plans parseCardPlan accepts, what planKey tells apart, and the life of an
 * approval. The approval tests call offer, shown, answer and consume in that order, since an
 * answer counts only for a shown offer and consume finds only what an answer approved. Time comes
 * from a test clock or a constant, so no test waits for real.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { consequential } from "#page/lib/common/step-words.ts";
import { stepLabel } from "./card-text.ts";
import {
  cardText,
  countdownAllowed,
  createPlanApprovals,
  parseCardPlan,
  planKey,
} from "./index.ts";

const click = (target: string) => ({ verb: "click", target });
const press = (keys: string) => ({ verb: "press", keys });
const type = (text: string) => ({ verb: "type", text });

test.each([
  [click("Book"), true],
  [click("Open the notebook"), false],
  [click("Sort by name"), false],
  [press("shift+Enter"), true],
  [press("cmd+forwarddelete"), true],
  [press("cmd+backspace"), true],
  [press("cmd+s"), false],
  [type("a".repeat(44)), false],
  [type("a".repeat(45)), true],
  [type("Ann\tBob"), true],
  [{ verb: "open_url", url: "https://shop.example/checkout" }, true],
  [{ verb: "point_click", x: 4, y: 5 }, true], // its row does not say what it does
])("%j commits something: %s", (step, expected) => {
  expect(consequential(step)).toBe(expected);
  const settings = { cua: { alwaysApprove: true } };
  // The setting is on and "View" is harmless, so the second step alone decides: one consequential
  // step is enough to rule out a countdown for the whole plan.
  expect(countdownAllowed(settings, [click("View"), step])).toBe(!expected);
});

// A line break of two characters becomes one mark, and other control characters stay visible as a
// replacement sign. An address loses its login, query and last slash but keeps its port. Marks
// that reverse the reading direction are dropped.
test.each([
  [{ ...type("ls\r\nrm \u0007x\ty"), target: "Shell" }, "Type “ls⏎rm \ufffdx⇥y” in Shell"],
  [
    { verb: "open_url", url: "https://ann:pw@mail.example:8080/in/?q=1" },
    "Open mail.example:8080/in",
  ],
  [{ verb: "open_url", url: "not an address" }, "Open a web page"],
  [click("\u202egro.live\u202c  Save\n"), "Click gro.live Save"],
])("the row of %j", (step, label) => {
  expect(stepLabel(step)).toBe(label);
});

test("a card shows whole steps only, and counts the rest", () => {
  // Each target is 75 characters long, so nine of them (675) can't fit into the 600 that a card
  // may have.
  const steps = Array.from({ length: 9 }, (_, at) => click(`${at} ${"long ".repeat(14)}end`));
  const text = cardText("  sort my\nfiles. ", "The screen changed. This is the new plan.", steps);
  expect(text.length).toBeLessThanOrEqual(600);
  const lines = text.split("\n");
  expect(lines.slice(0, 2)).toEqual([
    "Sort my files?",
    "The screen changed. This is the new plan.",
  ]);
  expect(lines.slice(2, -1).every((line) => line.endsWith("end"))).toBe(true);
  // The 3 stands for the title, the subline and this last line. With 9 lines, 6 are steps, and the
  // card must say that 3 more follow.
  expect(lines.at(-1)).toBe(`• And ${9 - (lines.length - 3)} more steps`);
});

test("only a complete plan gets a card", () => {
  const plan = { kind: "countdown", task: "Sort", steps: [click("Name")], seconds: "5" };
  expect(parseCardPlan(plan)?.seconds).toBe(5);
  // Each entry spoils one field of a valid plan, so a null can only come from that field. 51 steps
  // and 31 seconds are one over their limits.
  for (const wrong of [
    { kind: "constructor" },
    { task: " " },
    { steps: [] },
    { steps: Array.from({ length: 51 }, () => click("Name")) },
    { steps: [click("Name"), ["click"]] },
    { seconds: 5.5 },
    { seconds: 31 },
    { seconds: null },
  ])
    expect(parseCardPlan({ ...plan, ...wrong }), JSON.stringify(wrong)).toBeNull();
});

test("a key names one task with one plan, whatever the order of the fields", () => {
  const key = planKey("Sort", [{ verb: "click", target: "Name", why: "a" }]);
  expect(planKey(" Sort ", [{ why: "a", target: "Name", verb: "click" }])).toBe(key);
  expect(planKey("Sort", [{ verb: "click", target: "Name", why: "b" }])).not.toBe(key);
  expect(planKey("sort", [{ verb: "click", target: "Name", why: "a" }])).not.toBe(key);
  // A page leaves out the target of text that goes to the focus.
  expect(planKey("Sort", [{ ...type("a"), target: null }])).toBe(planKey("Sort", [type("a")]));
});

test("an approval is given on the visible card, holds for a minute and is used once", async () => {
  const clock = createTestClock();
  const approvals = createPlanApprovals(() => clock.monotonic());
  expect(approvals.answer(approvals.offer("unseen"), "agent-approve")).toBe(false);

  const [first, second] = [approvals.offer("a"), approvals.offer("b")];
  approvals.shown(first);
  approvals.shown(second);
  expect(approvals.answer(first, "agent-cancel")).toBe(false);
  expect(approvals.answer(second, "agent-approve")).toBe(true);
  // The cancelled plan has no approval, and the approved one is gone after its first use.
  expect(["a", "b", "b"].map(approvals.consume)).toEqual([false, true, false]);

  const late = approvals.offer("late");
  approvals.shown(late);
  approvals.answer(late, "agent-now");
  // An approval is dropped when its age is more than 60,000 ms, so this is the first whole
  // millisecond at which it no longer holds.
  await clock.advance(60_001);
  expect(approvals.consume("late")).toBe(false);
});

test("an approval does not survive a switch-off", () => {
  const approvals = createPlanApprovals(() => 0);
  const [given, open] = [approvals.offer("a"), approvals.offer("b")];
  approvals.shown(given);
  approvals.shown(open);
  approvals.answer(given, "agent-approve");
  // This must clear open offers as well as given approvals, or the card still on screen could
  // approve its plan afterwards.
  approvals.revokeAll();
  expect([approvals.answer(open, "agent-approve"), approvals.consume("a")]).toEqual([false, false]);
});
