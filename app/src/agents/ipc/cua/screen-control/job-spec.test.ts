/*
 * Checks which requests `jobSpec` takes for a long job, above all when a change was added to an
 * earlier request. With `asked` null nothing is resumed, so null means that one run will do.
 */
import { expect, test } from "vitest";
import { amendedTask } from "#main/moxel/gates/after-stop/index.ts";
import { jobSpec } from "./job-spec.ts";

const target = { app: "Numbers", bundle: "com.apple.iWork.Numbers" };
const specOf = (task: string) =>
  jobSpec({ task, target, asked: null }, { journal: { load: () => null }, permit: null });

test.each([
  { task: "Order tulips, roses and lilies", names: undefined },
  { task: "Invite these people: Ada, Grace and Edsger", names: ["Ada", "Grace", "Edsger"] },
])("a change makes no other job of “$task”", ({ task, names }) => {
  // The amended words contain a colon of their own, which must not pass for the start of a list.
  for (const words of [task, amendedTask(task, "No, for Thursday")])
    expect(specOf(words)).toEqual(names ? expect.objectContaining({ names }) : null);
});

// "Use Chrome instead" replaces Numbers, which leaves one app and no job. "Copy it to Mail too"
// adds a second app. An "instead" in the earlier request doesn't count, and a request that already
// names two apps stays a job.
test.each([
  { task: "Add a row in Numbers", change: "Use Chrome instead", isJob: false },
  { task: "Open Numbers and add a row", change: "No, in Excel", isJob: false },
  { task: "Add a row in Numbers", change: "Copy it to Mail too", isJob: true },
  { task: "Add a row in Numbers instead", change: "Copy it to Mail too", isJob: true },
  { task: "Copy the total from Numbers into Mail", change: "Use Excel instead", isJob: true },
])("“$change” after “$task” is a long job: $isJob", ({ task, change, isJob }) => {
  expect(specOf(amendedTask(task, change)) !== null).toBe(isJob);
});
