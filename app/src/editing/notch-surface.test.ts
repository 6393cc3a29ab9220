import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createCardDesk } from "#main/notch/notch-helper/card-owner.ts";
import type { LaneCard } from "./cards/index.ts";
import { createLaneCardSurface, POLL_MS } from "./notch-surface.ts";

const plan: LaneCard = {
  icon: "film",
  text: "Edit “Talk”?",
  actions: [{ id: "video-start", label: "Start" }],
  timeoutMs: 0,
};
const news: LaneCard = { ...plan, text: "I can’t make that change.", actions: [] };
const question = { owner: "agent-ask", text: "Run this?", actions: [{ id: "yes", label: "Run" }] };

function setUp() {
  const clock = createTestClock();
  let up: { text: string; owner: string | null; decision: boolean } | null = null;
  let isBusy = false;
  let shown = plan;
  const desk = createCardDesk(() => ({
    show({ text, actions }, { owner }) {
      up = { text, owner, decision: actions.length > 0 };
      return "shown";
    },
    clear() {
      up = null;
      return true;
    },
  }));
  const surface = createLaneCardSurface({
    clock,
    cards: { ...desk, state: () => ({ card: up }) },
    busy: () => isBusy,
    repaint: () => void surface.paint(shown),
  });
  return {
    setCard: (card: LaneCard) => void (shown = card),
    surface,
    desk,
    text: () => up?.text,
    setBusy: (busy: boolean) => void (isBusy = busy),
    wait: () => clock.advance(POLL_MS),
    end: (event: "cardDismiss" | "cardAction", id = "") => {
      up = null;
      desk.surfaceEvent(event === "cardAction" ? { event, id } : { event });
    },
  };
}

test("a plan returns after the question that covered it, and never covers one", async () => {
  const { surface, desk, text, end, wait, setBusy } = setUp();
  expect(surface.paint(plan)).toBe(true);
  desk.card(question);
  await wait();
  expect(text()).toBe(question.text);
  expect(surface.paint(plan)).toBe(false);
  surface.clear();
  expect(text()).toBe(question.text);
  surface.paint(plan);
  end("cardAction", "yes");
  setBusy(true);
  await wait();
  expect(text()).toBeUndefined();
  setBusy(false);
  await wait();
  expect(text()).toBe(plan.text);
});

test("news that a notice covered comes back only once the notice has gone", async () => {
  const { surface, desk, text, end, wait, setCard } = setUp();
  setCard(news);
  surface.paint(news);
  desk.card({ text: "Moxel stopped in Pages." });
  await wait();
  await wait();
  expect(text()).toBe("Moxel stopped in Pages.");
  end("cardDismiss");
  await wait();
  expect(text()).toBe(news.text);
});

test("a card that the user closed stays closed", async () => {
  const { surface, text, end, wait } = setUp();
  surface.paint(plan);
  end("cardDismiss");
  await wait();
  expect(text()).toBeUndefined();
});

test("a plan returns after a question that was open for very long", async () => {
  const { surface, text, wait, setBusy } = setUp();
  setBusy(true);
  surface.paint(plan);
  for (let poll = 0; poll < 500; poll++) await wait();
  setBusy(false);
  surface.freed();
  await wait();
  expect(text()).toBe(plan.text);
});
