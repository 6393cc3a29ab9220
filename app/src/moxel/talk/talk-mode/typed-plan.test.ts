import { expect, test } from "vitest";
import { asked } from "#dev/test-kit/question.ts";
import { createTalkEngine, never } from "#dev/test-kit/talk-engine.ts";
import { planTypedLesson, TYPED_PLAN_DEADLINE_MS } from "./typed-plan.ts";

test("the plan of a typed lesson selects the drawing call, unless it is late", async () => {
  const { provider, clock } = createTalkEngine(["ROOM\n1. Draw it", never]);
  const lesson = { question: asked("x"), image: null, context: "" };
  const plan = () =>
    planTypedLesson(provider, lesson, { clock, stripRoom: (text) => text.replace("ROOM", "") });
  expect(await plan()).toMatchObject({ intent: "teach-draw", plan: "1. Draw it" });
  const late = plan();
  await clock.advance(TYPED_PLAN_DEADLINE_MS);
  expect(await late).toEqual({ intent: "teach", effort: "low", meterFeature: null, plan: "" });
});
