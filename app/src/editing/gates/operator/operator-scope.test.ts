/*
 * Checks both gates: `allowed` on a recipe and its arguments, and `checkPlan` on the steps, each
 * with the class of refusal it must give.
 */
import { expect, test } from "vitest";
import { allowed, checkPlan } from "./operator-scope.ts";

// "/x/../Films.FCPBUNDLE/a" has to be resolved to "/Films.FCPBUNDLE/a" and matched in any case.
// "__proto__" must not be found as a recipe.
test.each([
  [
    "fcp.export-file",
    { dir: "/Users/ada/Movies/Edits/Trip" },
    { ok: true, adds: "a new movie in the job folder" },
  ],
  ["fcp.export-file", { dir: "/x/../Films.FCPBUNDLE/a" }, { ok: false, why: "overwrite" }],
  ["fcp.export-file", { dir: "/Users/a/Library/Preferences" }, { ok: false, why: "preference" }],
  [
    "premiere.import-files",
    { captions: ["/a/Other.prproj/x.srt"] },
    { ok: false, why: "overwrite" },
  ],
  ["fcp.export-file", { destination: "YouTube" }, { ok: false, why: "share-destination" }],
  ["fcp.delete-project", {}, { ok: false, why: "delete" }],
  ["__proto__", {}, { ok: false, why: "not-in-scope" }],
])("the scope of %s with %j", (recipe, given, answer) => {
  expect(allowed(recipe, given)).toEqual(answer);
});

test.each([
  [{ verb: "press", keys: "CMD+Q" }, "delete"],
  [{ verb: "press", keys: "cmd+comma" }, "preference"],
  [{ verb: "press", keys: "return", why: "Replace the file" }, "overwrite"],
  [{ verb: "press", keys: "return", expect: { appears: "Settings" } }, "preference"],
  [{ verb: "click", target: "Save" }, "verb"],
])("a plan with %j is never offered", (step, why) => {
  // The first step passes by itself, so the answer also shows that the scan goes on and counts
  // steps from 0.
  const steps = [{ verb: "press", keys: "return" }, step];
  expect(checkPlan("fcp.export-file", { steps })).toEqual({ ok: false, why, step: 1 });
});
