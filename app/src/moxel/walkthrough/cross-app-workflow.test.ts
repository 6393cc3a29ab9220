import { expect, test } from "vitest";
import { rowLabel } from "#main/main-impl/walkthrough/workflow-tape.ts";
import { appMatches, createWorkflows, CrossAppWorkflow, MAX_PHASES } from "./cross-app-workflow.ts";

const screen = (app: string, ...labels: string[]) => ({
  app,
  targets: labels.map((label) => ({ label })),
  at: 5000,
});

test("guides a chart from one app into a letter in another, one directive per observation", () => {
  const workflow = new CrossAppWorkflow({
    goal: "Put the chart into the letter",
    phases: [
      {
        app: "Charts",
        title: "Copy the chart",
        targetLabel: "Copy",
        doneWhen: { appears: "copied" },
      },
      { app: "Pages", title: "Paste it", targetLabel: "Paste", doneWhen: { disappears: "hint" } },
      { title: "", doneWhen: { manual: true, appears: "Charts" } },
    ],
  });
  const shown: string[] = [];
  const look = (...seen: Parameters<typeof screen>) => {
    const directive = workflow.observe(screen(...seen));
    shown.push(rowLabel(workflow, directive));
    return directive;
  };

  look("com.inkwell.pages", "Paste");
  look("com.inkwell.charts", "copy chart");
  look("com.inkwell.charts", "Share");
  look("com.inkwell.charts", "Chart copied");
  look("");
  look("com.inkwell.pages", "Hint: paste here", "Paste");
  look("com.inkwell.pages", "Paste");
  look("com.inkwell.charts", "Charts"); // only the user ends a manual phase
  expect(shown).toEqual([
    "Switch to Charts",
    "Step 1 of 3: Copy",
    "Step 1 of 3: Copy the chart…",
    "Next: Paste it",
    "Switch to Pages",
    "Step 2 of 3: Paste",
    "Next: Step 3",
    "Step 3 of 3: Step 3…",
  ]);

  const end = workflow.confirm();
  expect(end).toMatchObject({ kind: "done", done: true, completedPhase: { title: "Step 3" } });
  expect(rowLabel(workflow, end)).toBe("All steps done");
  expect(workflow.confirm()).toEqual({ kind: "done" });
  expect(workflow.toJSON()).toMatchObject({
    status: "done",
    currentPhase: null,
    completed: [{ title: "Copy the chart", at: 5000 }, { title: "Paste it" }, { title: "Step 3" }],
  });
});

test.each([
  { want: "Notes", front: "com.apple.Notes", is: true },
  { want: "Adobe Premiere Pro 2026", front: "premiere pro", is: true },
  { want: "", front: "", is: true },
  { want: "Notes", front: "", is: false },
  { want: "Mail", front: "com.apple.Notes", is: false },
])("$want is $front: $is", ({ want, front, is }) => {
  expect(appMatches(want, front)).toBe(is);
});

test("validates a definition from a page, and removes the workflow when it ends", () => {
  const workflows = createWorkflows();
  const phases = Array.from({ length: 30 }, () => null);
  const { id, phases: kept } = workflows.startWorkflow({ id: 7, goal: 3, phases });
  expect([id, kept.length]).toEqual(["7", MAX_PHASES]);
  expect(workflows.startWorkflow("nonsense").observe({})).toEqual({ kind: "done" });
  expect([workflows.endWorkflow(7), workflows.endWorkflow(7)]).toEqual([true, false]);
  expect(workflows.getWorkflow(7)).toBeNull();
});
