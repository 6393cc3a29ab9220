/*
 * Checks that the plan of an edit and that of a typed task keep apart on Moxel's card, and that a
 * replaced plan is not approved. The fake bridge holds a card's promise open until a test answers
 * it by task or the page clears it by card name. Both ways run the same function, which forgets
 * the card and settles the promise.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { renderAgentCard } from "./agent-card/index.ts";
import { startLaneReview } from "./lane-review.ts";

/** The cards that the main process keeps, by name. Each is answered by its function. */
const cards = new Map<string, (answer: string) => void>();
const operatorEnded = vi.fn();
const ov = {
  agentNotchCard: ({ name, plan }: { name: string; plan: { task: string } }) =>
    new Promise((settle) => {
      const answer = (id: string) => {
        cards.delete(name);
        tasks.delete(plan.task);
        settle({ ok: true, answer: id });
      };
      cards.set(name, answer);
      tasks.set(plan.task, answer);
    }),
  // Clearing answers with the same id as the user's Cancel, so the page itself has to tell a card
  // it took down from one that was declined.
  agentNotchCardClear: async (name: string) => cards.get(name)?.("agent-cancel"),
  agentTell: async () => ({ ok: true }),
};
const tasks = new Map<string, (answer: string) => void>();
const offer = {
  offerId: "op-1",
  task: "Import the edit",
  plan: [{ verb: "press", keys: "cmd+i" }],
};
const review = (task: string, onApprove = vi.fn()) => {
  renderAgentCard({ phase: "review", task, plan: [], onApprove, isWanted: () => true });
  return onApprove;
};

beforeEach(() => {
  vi.clearAllMocks();
  cards.clear();
  tasks.clear();
  openMainWindow({ ov, editing: { operatorEnded } });
  startLaneReview();
});

test("the steps of an edit keep their card beside that of a typed task, and each has its own answer", async () => {
  push("editing:operator-offer", offer);
  const approved = review("Reply to Ann");
  expect([...tasks.keys()]).toEqual([offer.task, "Reply to Ann"]);
  tasks.get("Reply to Ann")?.("agent-approve");
  await vi.waitFor(() => expect(approved).toHaveBeenCalledOnce());
  expect(operatorEnded).not.toHaveBeenCalled();
  tasks.get(offer.task)?.("agent-cancel");
  await vi.waitFor(() =>
    expect(operatorEnded.mock.calls).toEqual([
      [expect.objectContaining({ offerId: "op-1", outcome: "declined" })],
    ]),
  );
});

test("the next task takes the place of the last one's plan, which is never approved", async () => {
  const first = review("Reply to Ann");
  const next = review("Reply to Bob");
  expect([...tasks.keys()]).toEqual(["Reply to Bob"]);
  tasks.get("Reply to Bob")?.("agent-approve");
  await vi.waitFor(() => expect(next).toHaveBeenCalledOnce());
  // The first card was settled with a cancel when the second took its place, and that answer is
  // ignored because asking already holds the second.
  expect(first).not.toHaveBeenCalled();
});

test("steps that are taken back leave no card, and count as no answer", async () => {
  push("editing:operator-offer", { ...offer, offerId: "op-2" });
  push("editing:operator-stop", { offerId: "op-2" });
  await vi.waitFor(() => expect(cards.size).toBe(0));
  // The page forgets the card before closing it, so the cancel that closing brings does not reach
  // onCancel.
  expect(operatorEnded).not.toHaveBeenCalledWith(expect.objectContaining({ outcome: "declined" }));
});
