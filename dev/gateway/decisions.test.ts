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

const cameras = {
  asked: "They ask for cuts between their cameras in the video.",
  none: "They want no other cameras.",
};
const captions = { none: "No captions.", "soft-fade": "Fading in and out." };
test.each([
  { request: "Edit my boat video for Premiere", criteria: cameras, choice: null },
  { request: "Edit it with my cameras", criteria: cameras, choice: "asked" },
  { request: "Cut the pauses out, no subtitles", criteria: captions, choice: null },
])("the words “$request” choose $choice", ({ request, criteria, choice }) => {
  const options = { ...criteria, unsaid: "The words do not say." };
  const questions = { option: { type: "choice", criteria: options } };
  const body = { request_id: randomUUID(), state: { request }, questions };
  const { option } = decide(new Fields(body)).answers;
  const isSure = option?.type === "choice" && option.confidence >= 0.75;
  expect(isSure ? option.choice : null).toBe(choice);
});
