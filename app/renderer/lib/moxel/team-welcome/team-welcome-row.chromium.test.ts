/*
 * Runs the wired button through three kinds of unsuccessful `play`, and expects the same rest
 * after each, because the row does not read the answer.
 */
import { expect, test, vi } from "vitest";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { TeamWelcomeRow } from "./team-welcome-row.ts";

useFakePageTime();

test.each([
  { name: "a refusal", play: async () => ({ ok: false, reason: "docked" }) },
  { name: "a failed call", play: () => Promise.reject(new Error("no answer")) },
  { name: "a call that throws", play: () => expect.fail("no bridge") },
])("one click plays one welcome, and after $name it can be played again", async ({ play }) => {
  const ask = vi.fn<() => Promise<unknown>>(play);
  document.body.innerHTML = `<button id="${TeamWelcomeRow.ID}">Play</button>`;
  expect(TeamWelcomeRow.wire(document, ask)).toBe(true);
  const button = document.querySelector("button") ?? expect.fail("No button.");
  const click = () => button.dispatchEvent(new MouseEvent("click"));
  click();
  click();
  // This stops at 1490 ms of the 1500 ms rest, so the next click must be ignored. The later 20 ms
  // reach 1510 ms, when the button works again.
  await elapse(TeamWelcomeRow.REST_MS - 10);
  click();
  expect([button.disabled, ask.mock.calls.length]).toEqual([true, 1]);
  await elapse(20);
  click();
  expect(ask).toHaveBeenCalledTimes(2);
});
