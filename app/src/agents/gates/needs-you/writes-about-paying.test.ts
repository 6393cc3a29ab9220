/*
 * Checks that askNeedsYou separates writing about a payment from making one.
 */
import { expect, test } from "vitest";
import { askNeedsYou } from "./index.ts";

test.each([
  "Write an email asking when they will pay",
  "Ask Ben when he can pay me back",
  "Text my landlord I’ll pay the rent tomorrow",
  "Reply yes, I’ll buy it",
  "Send the payment reminder to the tenants",
  "Write “please pay by Friday” at the bottom",
])("“%s” pays nothing, and may be done", (task) => {
  expect(askNeedsYou(task).needsYou).toBe(false);
});

// "Send Ben the payment" must stop the run although "Send the payment reminder" above passes, so
// matching "send" and "payment" alone cannot satisfy both tables.
test.each(["Pay the electricity bill", "Send Ben the payment of 50 euros"])(
  "“%s” is left to the user",
  (task) => {
    expect(askNeedsYou(task).needsYou).toBe(true);
  },
);
