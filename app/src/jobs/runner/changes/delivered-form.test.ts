/*
 * The state's 3,000,000 characters exceed the limit of 2,097,152, so keepDelivered must drop the
 * older copy that the record still carries.
 */
import { expect, test } from "vitest";
import type { JobRecord } from "../types.ts";
import { keepDelivered } from "./delivered-form.ts";

test("an edit that is too large to keep twice is never taken back to an earlier version", () => {
  const earlier = { state: "first", summary: {}, written: [] };
  const record = { state: "x".repeat(3e6), summary: {}, written: [], delivered: earlier };
  keepDelivered(record as unknown as JobRecord);
  expect(record.delivered).toBeUndefined();
});
