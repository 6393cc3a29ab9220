/*
 * Checks that a plan from a page is refused for files that weren't issued, for loops, and for a
 * missing folder.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs } from "#dev/test-kit/video/scripted-jobs.ts";

const folder = testFolder();

test("a page's plan may only name what the user chose, in a folder that can be written", async () => {
  const rig = createTestJobs(folder);
  const issued = { has: (path: unknown) => path === "/chosen.mov" };
  const plan = (params: object) => rig.runner.planForWindow(params, issued);
  // The folder counts like a file, which makes two.
  expect(await plan({ file: "/other.mov", outDir: "/out" })).toMatchObject({
    refused: 2,
    errors: [expect.stringContaining("2 files were not chosen by you")],
  });
  // Even an empty list of loops is refused.
  expect(await plan({ music: { loops: [] } })).toMatchObject({
    errors: [expect.stringContaining("not a request")],
  });
  // An absent folder passes the path check, so the refusal comes from planning itself.
  expect(await plan({ file: "/chosen.mov" })).toMatchObject({
    errors: ["the edit cannot be saved there: the folder is not a full path"],
  });
});
