import { expect, test } from "vitest";
import { type Card, cardPayload, type CardWish } from "./card-rules.ts";

const yes = { id: "yes", label: "Yes" };
const tick = { id: "job-permit-send", label: "May send" };
const long = "x".repeat(601);

test.each<{ said: string; wish: CardWish; card: Partial<Card> | null }>([
  { said: "a plain notice", wish: { text: "Saved." }, card: { icon: "info.circle", actions: [] } },
  {
    said: "an owned question that can't be shown whole",
    wish: { text: long, actions: [yes], owner: "a" },
    card: null,
  },
  {
    said: "any other long card",
    wish: { text: long, actions: [yes] },
    card: { text: long.slice(1) },
  },
  {
    said: "a nameless answer, and a fifth",
    wish: { actions: ["a", "", "b", "c", "d", "e"].map((id) => ({ id, label: "Go" })) },
    card: { actions: ["a", "b", "c", "d"].map((id) => ({ id, label: "Go" })) },
  },
])("$said", ({ wish, card }) => {
  const built = cardPayload(wish)?.card ?? null;
  if (card) expect(built).toMatchObject(card);
  else expect(built).toBeNull();
});

test.each<{ said: string; wish: CardWish; field: keyof Card; kept: boolean }>([
  { said: "a time of 0", wish: { timeoutMs: 0 }, field: "timeoutMs", kept: true },
  { said: "consent on a notice", wish: { priority: "consent" }, field: "priority", kept: true },
  {
    said: "consent on an unowned question",
    wish: { priority: "consent", actions: [yes] },
    field: "priority",
    kept: false,
  },
  { said: "once on a question", wish: { once: true, actions: [yes] }, field: "once", kept: false },
  {
    said: "ticks on an owned question",
    wish: { actions: [yes], owner: "a", toggles: [tick] },
    field: "toggles",
    kept: true,
  },
  {
    said: "the same tick twice",
    wish: { actions: [yes], owner: "a", toggles: [tick, tick] },
    field: "toggles",
    kept: false,
  },
  {
    said: "checkboxes on an unowned card",
    wish: { actions: [yes], toggles: [tick] },
    field: "toggles",
    kept: false,
  },
  {
    said: "a row too many",
    wish: { rows: Array.from({ length: 9 }, () => ({ icon: "dot", text: "a" })) },
    field: "rows",
    kept: false,
  },
])("$said is kept: $kept", ({ wish, field, kept }) => {
  expect(field in (cardPayload(wish)?.card ?? {})).toBe(kept);
});
