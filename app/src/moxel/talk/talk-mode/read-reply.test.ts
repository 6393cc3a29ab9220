import { expect, test } from "vitest";
import { readReply } from "./read-reply.ts";

test.each([
  "Your sheet lists [Task 1] as done and [Task 2] as open. The open one is [Task 2]",
  "You still have to finish [Task 1]",
])("“%s” is said whole, and asks for no task", (reply) => {
  expect(readReply(reply, "general")).toMatchObject({ prose: reply, task: null });
});

test("Moxel’s own tag is read, and not said", () => {
  const reply = readReply("I can do that. [TASK:open Safari]", "general");
  expect(reply).toMatchObject({ prose: "I can do that.", task: "open Safari" });
});
