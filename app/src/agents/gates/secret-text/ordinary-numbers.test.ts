/*
 * Runs redactSecrets over a thousand variants of each phone, ISBN and order pattern and expects no
 * change, then checks that spaced card numbers are still masked.
 */
import { expect, test } from "vitest";
import { redactSecrets } from "./index.ts";

const NUMBERS = Array.from({ length: 1000 }, (_, n) => String(n).padStart(4, "0"));

/** A book's number ends with a check digit. */
function isbn(item: string): string {
  const digits = `97819102${item}`;
  // Weights alternate 1 and 3 from the left. Item "0000" sums to 59, giving check digit 1; the
  // outer % 10 below turns 10 into 0 when the sum ends in 0.
  const sum = digits.split("").reduce((all, digit, i) => all + Number(digit) * (i % 2 ? 3 : 1), 0);
  return `978-1-9102-${item}-${(10 - (sum % 10)) % 10}`;
}

test.each([
  { what: "a German mobile number", say: (n: string) => `Call +49 176 0406${n}.` },
  { what: "a Brazilian mobile number", say: (n: string) => `Call +55 11 91164-${n}.` },
  { what: "a Chinese mobile number", say: (n: string) => `Call +86 138 0013 ${n}.` },
  { what: "a book’s number", say: (n: string) => `The ISBN is ${isbn(n)}.` },
  { what: "an order’s number", say: (n: string) => `Order 593-4673550-226${n} is on its way.` },
])("$what is no card", ({ say }) => {
  // Only altered texts survive the filter, so a failure lists the exact sentences affected.
  expect(NUMBERS.map(say).filter((text) => redactSecrets(text) !== text)).toEqual([]);
});

test.each([
  "4111 1111 1111 1111",
  "5555 5555 5555 4444",
  "2223 0031 2200 3222",
  "3782 822463 10005",
  "3056 930902 5904",
  "3530 1113 3330 0000",
  "6011 1111 1111 1117",
  "6200 0000 0000 0005",
  "6759 6498 2643 8453",
])("a card stays hidden: %s", (card) => {
  expect(redactSecrets(`It is ${card}.`)).toBe("It is a card number.");
});
