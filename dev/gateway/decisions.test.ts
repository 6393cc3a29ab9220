import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { videoQuestion } from "#main/moxel/routing/ixo-routes/questions.ts";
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
  ["Edit my boat video for Premiere", "cameras", null],
  ["Edit it with my cameras", "cameras", "asked"],
  ["Cut the pauses out, no subtitles", "captions", null],
  ["Without captions, please", "captions", "none"],
  ["Take out all the ums", "clarity", null],
  ["No ums at all", "clarity", null],
  ["Edit my video, but no zooms", "zooms", null],
  ["Take out the music and add chapters", "music", "none"],
  ["Take out the music and add chapters", "chapters", "asked"],
] as const)("the words “%s” choose for the %s: %s", (request, key, choice) => {
  const questions = { option: { type: "choice", criteria: videoQuestion(key, false).criteria } };
  const body = { request_id: randomUUID(), state: { request }, questions };
  const { option } = decide(new Fields(body)).answers;
  const isSure = option?.type === "choice" && option.confidence >= 0.75;
  expect(isSure ? option.choice : null).toBe(choice);
});
