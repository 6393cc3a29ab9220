import { expect, test, vi } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { createPlanQuestion } from "#main/agents/cua/consent/plan-question.ts";
import { resident } from "../resident/state.ts";
import { startVoiceTask } from "./voice-task.ts";

test("a question about a task stays on its card as long as its answer is awaited, and says how to answer", async () => {
  const { desk, clock, text } = createTestDesk();
  const tellPlanQuestion = createPlanQuestion({ ask: desk.ask, talkKeys: "fn+Control" });
  const main = openOverlayBridge();
  const execStart = async () => {
    tellPlanQuestion("Which Ann?");
    return { ok: false, reason: "needs-clarification", question: "Which Ann?" };
  };
  vi.stubGlobal("cua", { execStart });
  resident.element = document.createElement("div");
  startVoiceTask();

  main.push("overlay:voice-task", { task: "Send the plan to Ann", approved: true });
  await clock.advance(119_000); // the main process waits for two minutes
  expect(text()).toBe("Which Ann?\nHold fn+Control and say your answer.");
  expect(document.querySelector(".moxel-run-preview")).toBeNull(); // it would ask the same
  desk.questionAsked({ mayAnswer: true });
  expect(text()).toBeUndefined();
});
