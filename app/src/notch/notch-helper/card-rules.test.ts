import { expect, test } from "vitest";
import { type Card, type CardContent, cleanCard } from "./card-rules.ts";

const yes = { id: "yes", label: "Yes" };
const tick = { id: "job-permit-send", label: "May send" };
const row = { icon: "dot", text: "a" };

test.each<{ said: string; content: CardContent; card: Partial<Card> }>([
  { said: "no icon", content: { text: "Saved." }, card: { icon: "info.circle", actions: [] } },
  { said: "long words", content: { text: "x".repeat(601) }, card: { text: "x".repeat(600) } },
  { said: "a time of 0", content: { timeoutMs: 0 }, card: { timeoutMs: 0 } },
  {
    said: "a nameless answer, and a fifth",
    content: { actions: ["a", "", "b", "c", "d", "e"].map((id) => ({ id, label: "Go" })) },
    card: { actions: ["a", "b", "c", "d"].map((id) => ({ id, label: "Go" })) },
  },
])("a card with $said", ({ content, card }) => {
  expect(cleanCard(content)).toMatchObject(card);
});

test.each<{ said: string; content: CardContent; field: keyof Card; kept: boolean }>([
  {
    said: "a checkbox",
    content: { actions: [yes], toggles: [tick] },
    field: "toggles",
    kept: true,
  },
  {
    said: "the same checkbox twice",
    content: { actions: [yes], toggles: [tick, tick] },
    field: "toggles",
    kept: false,
  },
  {
    said: "a checkbox without answers",
    content: { toggles: [tick] },
    field: "toggles",
    kept: false,
  },
  {
    said: "a row too many",
    content: { rows: Array.from({ length: 9 }, () => row) },
    field: "rows",
    kept: false,
  },
])("$said is kept: $kept", ({ content, field, kept }) => {
  expect(field in cleanCard(content)).toBe(kept);
});
