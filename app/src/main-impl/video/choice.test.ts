/*
 * Runs `choose` against a fake card desk that presses buttons by their label, taken in order from
 * `presses`. Each card must show the question, and the result must carry the id of the last pick.
 */
import { expect, test } from "vitest";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import { choose } from "./choice.ts";

const text = "Which recording is it?";
/**
 * These labels are too long for a button, so the cards number their clips.
 */
const clips = ["a", "b", "c", "d", "e"].map((id) => ({
  id,
  label: `The long evening at the lake, part ${id} · 12:31`,
}));

// In the third case the first card holds a, b, c and "Others…". The second holds d and e, so its
// "2" means e.
test.each([
  { name: "a short choice", options: [{ id: "film", label: "A film" }], presses: ["A film"] },
  { name: "a long name", options: clips.slice(0, 2), presses: ["2"], id: "b" },
  { name: "more than a card holds", options: clips, presses: ["Others…", "2"], id: "e" },
  { name: "a closed card", options: clips, presses: [null], id: null },
])("asks on a card: $name", async ({ options, presses, id = "film" }) => {
  const left = [...presses];
  const ask: CardDesk["ask"] = ({ card }) => {
    const { actions = [], text: words } = typeof card === "function" ? card() : card;
    expect(words).toContain(text);
    const label = left.shift();
    // A null press matches no label, so no answer is given and the card reports "closed".
    const pressed = actions.find((action) => action.label === label);
    const shown: ReturnType<CardDesk["ask"]> = {
      onShown: () => shown,
      onCovered: () => shown,
      onAnswered(listener) {
        // The answer arrives before `onGone` is attached. The promise in `choose` keeps its first
        // result, so the later null changes nothing.
        if (pressed) listener({ id: pressed.id, source: "tap", toggles: {} });
        return shown;
      },
      onGone(listener) {
        listener(pressed ? "answered" : "closed");
        return shown;
      },
      close() {},
    };
    return shown;
  };
  expect(await choose({ ask }, { text, options })).toEqual(id && { id });
  // A press left over would mean that fewer cards were asked than expected.
  expect(left).toEqual([]);
});
