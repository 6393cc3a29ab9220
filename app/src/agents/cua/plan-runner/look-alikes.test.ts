/*
 * Runs one click in a window with two buttons of the same name while strictIdentity is on. The
 * runner looks for the target before it calls confirmStep, so the ambiguity ends the run first.
 */
import { expect, test } from "vitest";
import { button, column } from "#dev/desktop/scene.ts";
import { preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";

test("the user is not asked about a button that cannot be told from its twin", async () => {
  const { run, desktop, events } = preparePlanRun({
    app: "Mail",
    scene: "morning",
    strictIdentity: true,
  });
  const [window] = desktop.state.scene.apps.find(({ name }) => name === "Mail")?.windows ?? [];
  if (window) window.content = column({}, button("Send"), button("Send"));
  const { results } = await run([{ verb: "click", target: "Send" }]);
  expect(results.at(-1)?.reason).toBe("ambiguous-target");
  expect(events).toEqual([]);
});
