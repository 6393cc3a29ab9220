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
