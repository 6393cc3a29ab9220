import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderAgentCard } from "./agent-card/index.ts";
import { agentNotchConsentClear, startNotchConsent } from "./agent-card/notch-consent.ts";
import { startLaneReview } from "./lane-review.ts";

const listeners = new Map<string, (payload: unknown) => void>();
const push = (channel: string, payload: unknown) => listeners.get(channel)?.(payload);
const ov = {
  on: (channel: string, listener: (payload: unknown) => void) => listeners.set(channel, listener),
  agentNotchCard: vi.fn(async () => ({ ok: true })),
  agentNotchCardClear: vi.fn(async () => ({ ok: true })),
  agentTell: vi.fn(async () => ({ ok: true })),
};
const operatorEnded = vi.fn();
const offer = {
  offerId: "op-1",
  task: "Import the edit",
  plan: [{ verb: "press", keys: "cmd+i" }],
};
const TYPED = {
  phase: "review",
  task: "Reply to Ann",
  plan: [],
  onApprove() {},
  isWanted: () => true,
} as const;

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  Object.assign(window, { ov, editing: { operatorEnded } });
  startNotchConsent();
  startLaneReview();
});
afterEach(() => {
  agentNotchConsentClear();
  vi.useRealTimers();
});

test("a card that has no room is announced once, and comes later", async () => {
  ov.agentNotchCard.mockResolvedValueOnce({ ok: false }).mockResolvedValueOnce({ ok: false });
  push("editing:operator-offer", offer);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(ov.agentNotchCard).toHaveBeenCalledTimes(3);
  expect(ov.agentTell).toHaveBeenCalledTimes(1);
  expect(operatorEnded).not.toHaveBeenCalled();

  // A newer plan takes the card. The steps must not wait for an answer that can't come.
  renderAgentCard(TYPED);
  expect(operatorEnded.mock.calls).toEqual([
    [expect.objectContaining({ offerId: "op-1", outcome: "dismissed" })],
  ]);
  const cleared = ov.agentNotchCardClear.mock.calls.length;
  push("editing:operator-stop", { offerId: "op-1" });
  expect(ov.agentNotchCardClear).toHaveBeenCalledTimes(cleared);
});

test("a plan that the user is reading keeps the card until it is answered", async () => {
  renderAgentCard(TYPED);
  push("editing:operator-offer", { ...offer, offerId: "op-3" });
  await vi.advanceTimersByTimeAsync(6000);
  expect(ov.agentNotchCard).toHaveBeenCalledTimes(1);
  push("editing:operator-stop", { offerId: "op-3" });
  expect(ov.agentNotchCardClear).not.toHaveBeenCalled();

  push("editing:operator-offer", { ...offer, offerId: "op-4" });
  push("agent:card-action", { id: "agent-cancel" });
  await vi.advanceTimersByTimeAsync(5000);
  expect(ov.agentNotchCard).toHaveBeenCalledTimes(2);
});

test("steps that are taken back are not shown any more", async () => {
  ov.agentNotchCard.mockResolvedValueOnce({ ok: false });
  push("editing:operator-offer", { ...offer, offerId: "op-2" });
  await vi.advanceTimersByTimeAsync(1000);
  push("editing:operator-stop", { offerId: "op-2" });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(ov.agentNotchCard).toHaveBeenCalledTimes(1);
});

test("a card that another question covered comes back, and declines nothing", async () => {
  push("editing:operator-offer", { ...offer, offerId: "op-5" });
  await vi.advanceTimersByTimeAsync(0);
  ov.agentNotchCard.mockResolvedValueOnce({ ok: false }); // the question is still up
  push("agent:card-action", { id: "agent-covered" });
  await vi.advanceTimersByTimeAsync(6000);
  expect(ov.agentNotchCard).toHaveBeenCalledTimes(3);
  expect(operatorEnded).not.toHaveBeenCalled();
  push("agent:card-action", { id: "agent-cancel" });
  expect(operatorEnded.mock.calls).toEqual([
    [expect.objectContaining({ offerId: "op-5", outcome: "declined" })],
  ]);
});
