/*
 * Checks that nextFor reaches all the known ids within one week and passes over ids that its
 * lookup rejects.
 */
import { expect, test } from "vitest";
import { DAY_IDS, WEEK_IDS } from "../activity-ids.ts";
import { nextFor } from "./plan.ts";

test("a week reaches every activity", () => {
  const done = new Set<string | null>();
  let last: string | null = null;
  for (let minute = 0; minute < 7 * 24 * 60; minute++) {
    // Minutes beyond 59 roll over into later hours and days.
    last = nextFor(last, new Date(2026, 2, 2, 0, minute), (id) => id);
    done.add(last);
  }
  expect(done).toEqual(new Set([...DAY_IDS, ...WEEK_IDS]));
});

test("skips the activities that are not installed", () => {
  const dayOnly = (id: string) => (id.startsWith("wk-") ? null : id);
  // After coffee the morning plan lists wk-yoga and wk-run, both rejected here, and then cooking.
  expect(nextFor("coffee", new Date(2026, 2, 2, 7), dayOnly)).toBe("cooking");
});
