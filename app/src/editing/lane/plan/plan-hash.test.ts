import { expect, test } from "vitest";
import { planHash } from "./plan-hash.ts";

test("a plan's hash changes with its card, its price and its spec", () => {
  const plan = { runId: "edit-1", credits: 5, cardText: "Edit?" };
  const hashes = [
    planHash(plan),
    planHash({ ...plan, credits: 6 }),
    planHash({ ...plan, cardText: "Edit!" }),
    planHash({ ...plan, specHash: "a".repeat(64), specV: 1 }),
  ];
  expect(new Set(hashes).size).toBe(4);
  expect(planHash({ ...plan, specHash: "A".repeat(64), project: "", importStep: "" })).toBe(
    hashes[0],
  );
  expect(hashes.every((hash) => /^[0-9a-f]{64}$/.test(hash))).toBe(true);
});
