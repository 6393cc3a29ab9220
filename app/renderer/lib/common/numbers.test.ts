import { expect, test } from "vitest";
import { median } from "./numbers.ts";

test("the median lies between two middle values", () => {
  expect([median([]), median([3, 1, 2]), median([3, 1, 2, 10])]).toEqual([0, 2, 2.5]);
});
