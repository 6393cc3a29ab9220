/*
 * Judges single steps by policies that come from a file in a temporary folder, from lists in
 * memory, or from the evaluator used when reading fails. `loadPolicy` writes the default file into
 * an empty folder and reads the file again on each call, so a test can load, change the file and
 * load again. The rule in the decision shows which check decided.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { PlanStep } from "../plans/plan-step.ts";
import {
  failClosedEvaluator,
  judgeStep,
  loadPolicy,
  makeEvaluator,
  parseUserPolicy,
} from "./index.ts";
import { policyPaths } from "./policy-files.ts";

let folder = "";
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ottervale-policy-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const at = { x: 1, y: 1 };
const open = { verb: "open_url", url: "https://a.example" } as const;

// `closed` is the rule when no policy can be read. Waiting and the steps left to the user have the
// same result in both columns, because they are settled before any list is looked at.
test.each<{ step: PlanStep; rule: string; closed?: string }>([
  { step: { verb: "click", target: "View" }, rule: "allow-tools" },
  { step: { verb: "wait", ms: 5 }, rule: "non-input", closed: "non-input" },
  { step: open, rule: "require-confirmation" },
  { step: { verb: "click", target: "Pay now" }, rule: "needs-you", closed: "needs-you" },
  { step: { verb: "press", keys: "return" }, rule: "allow-tools" },
  { step: { verb: "press", keys: "Cmd+2" }, rule: "tab-switch" },
  { step: { verb: "press", keys: "cmd+shift+]" }, rule: "tab-switch" },
  { step: { verb: "press", keys: "ctrl+1" }, rule: "allow-tools" },
  {
    step: { verb: "point_click", ...at, button: "right", delivery: "pointer" },
    rule: "not-allowed",
  },
  {
    step: { verb: "point_scroll", ...at, direction: "up", amount: 1, scope: "desktop" },
    rule: "desktop-scope",
  },
])("the default policy on $step: $rule", ({ step, rule, closed = "fail-closed" }) => {
  expect(judgeStep(loadPolicy(folder), step).rule).toBe(rule);
  expect(judgeStep(failClosedEvaluator(), step).rule).toBe(closed);
});

// The click is on the allow list, but the check of its delivery comes first. `launch_app` is on
// two lists, and confirmation is looked up before denial.
test("an action without a delivery is denied, and a held tool is asked about before it is denied", () => {
  const policy = makeEvaluator({
    allowTools: ["click"],
    denyTools: ["launch_app"],
    requireConfirmation: ["launch_app"],
  });
  expect(policy.evaluate({ tool: "click" }).rule).toBe("not-background");
  expect(judgeStep(policy, open).decision).toBe("confirm");
});

// The inline list is not read, and the "- scroll" after it belongs to no open list. Line ends with
// a carriage return, comments and tabs are accepted, and "drag it" counts as "drag".
test("the file's subset of YAML is read, and nothing else", () => {
  const { allowTools, denyTools } = parseUserPolicy(
    "allow_tools: [type_text]\n- scroll\nallow_tools:\r\n  - click # always\nother:\n  - hotkey\ndeny_tools:\n\t- drag it",
  );
  expect([[...allowTools], [...denyTools]]).toEqual([["click"], ["drag"]]);
});

// The first load writes the default file that is edited next. Without its click line the other
// lists still work, so the rule is "not-allowed". A file that names no tool fails closed, and is
// not replaced by the default.
test("an edited file counts from the next run, and a broken one allows nothing", () => {
  const { userPolicy } = policyPaths(folder);
  const click = { verb: "click", target: "View" } as const;
  loadPolicy(folder);
  writeFileSync(userPolicy, readFileSync(userPolicy, "utf8").replace("  - click\n", ""));
  expect(judgeStep(loadPolicy(folder), click).rule).toBe("not-allowed");
  writeFileSync(userPolicy, "# empty\n");
  expect(judgeStep(loadPolicy(folder), click).rule).toBe("fail-closed");
  expect(readFileSync(userPolicy, "utf8")).toBe("# empty\n");
});

// Root can read a file whatever its mode, so the read would not fail for that user.
test.skipIf(process.getuid?.() === 0)(
  "a file that cannot be read is kept, and allows nothing",
  () => {
    const { userPolicy } = policyPaths(folder);
    loadPolicy(folder);
    chmodSync(userPolicy, 0);
    // Under the default policy this step would ask for confirmation, so "fail-closed" also shows
    // that no new default took the file's place.
    expect(judgeStep(loadPolicy(folder), open).rule).toBe("fail-closed");
  },
);
