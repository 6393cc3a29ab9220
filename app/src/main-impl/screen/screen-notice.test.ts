import { expect, test, vi } from "vitest";
import { createScreenNotice } from "./screen-notice.ts";

test("a hold that is tried during setup leaves the notice for the first question", () => {
  const send = vi.fn();
  const state = { firstRunPending: true };
  const notice = createScreenNotice(send, () => "mac", state);

  notice();
  expect(send).not.toHaveBeenCalled();

  state.firstRunPending = false;
  notice();
  notice();
  expect(send.mock.calls).toEqual([
    [
      "notice",
      {
        message: expect.stringContaining("Screen & System Audio Recording"),
        kind: "warning",
      },
    ],
  ]);
});
