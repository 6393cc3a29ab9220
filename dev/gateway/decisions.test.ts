import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { decide } from "./decisions.ts";
import { Fields } from "./exchange.ts";

test.each([
  { label: "Share", isPresent: true },
  { label: "Print", isPresent: false },
])("Share is present on a screen that shows $label: $isPresent", ({ label, isPresent }) => {
  const state = { lookingFor: "Share", elements: [{ label }] };
  const questions = { present: { type: "noul" } };
  const { answers } = decide(new Fields({ request_id: randomUUID(), state, questions }));
  const probability = expect.toSatisfy((it: number) => it >= 0.4 === isPresent);
  expect(answers).toMatchObject({ present: { probability } });
});

test.each([
  { request: "Edit my boat video for Premiere", choice: null },
  { request: "Edit it with my cameras", choice: "asked" },
])("the words “$request” choose $choice", ({ request, choice }) => {
  const criteria = {
    asked: "They ask for cuts between their cameras in the video.",
    none: "They want no other cameras.",
    unsaid: "They do not say.",
  };
  const questions = { cameras: { type: "choice", criteria } };
  const body = { request_id: randomUUID(), state: { request }, questions };
  const { cameras } = decide(new Fields(body)).answers;
  const isSure = cameras?.type === "choice" && cameras.confidence >= 0.75;
  expect(isSure ? cameras.choice : null).toBe(choice);
});
