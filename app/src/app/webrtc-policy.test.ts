import { expect, test, vi } from "vitest";
import { applyWebRtcPolicy } from "./webrtc-policy.ts";

test("a page that refuses the policy is closed and can load nothing", () => {
  const refusal = new Error("not this one");
  const goTo = { preventDefault: vi.fn() };
  const contents = {
    setWebRTCIPHandlingPolicy() {
      throw refusal;
    },
    on: (_event: string, listener: (event: typeof goTo) => void) => listener(goTo),
    close: vi.fn(() => {
      throw new Error("closed already");
    }),
  };
  const onError = vi.fn();
  expect(applyWebRtcPolicy(contents, onError)).toBe(false);
  expect(goTo.preventDefault).toHaveBeenCalled();
  expect(contents.close).toHaveBeenCalled();
  expect(onError.mock.calls).toEqual([[refusal]]);
});
