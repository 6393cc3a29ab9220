import { expect, test } from "vitest";
import { ntTurnRow } from "#page/app/notes/turn-row.ts";
import { build } from "#page/lib/moxel/say-card/index.ts";
import { OvMarkdown } from "#page/markdown/index.ts";
import "#page/app/notes/notes.css";
import "#page/markdown/markdown.css";
import "#page/overlay/acts/acts.css";
import "#page/overlay/overlay.css";
import "./say.css";
import "./tokens.css";
import "./ui.css";

const TEXT = "افتح Settings ثم اختر Wi-Fi.";

function markdown(text: string): HTMLElement {
  const answer = document.createElement("div");
  answer.className = "md";
  answer.innerHTML = OvMarkdown.render(text);
  return answer;
}

function ofClass(name: string): HTMLElement {
  const words = document.createElement("div");
  words.className = name;
  words.textContent = TEXT;
  return words;
}

const turn = { channel: "them", speaker: "Speaker 2", text: TEXT } as const;
const actions = { rename: async () => {}, repaint: () => {} };

test.each([
  { place: "an answer", element: () => markdown(TEXT) },
  { place: "a list", element: () => markdown(`- ${TEXT}\n- ${TEXT}`) },
  {
    place: "a card",
    element: () =>
      build(document, { kind: "info", text: TEXT }, { moxelSkin: "turquoise", idBase: "card" }),
  },
  { place: "a transcript", element: () => ntTurnRow(turn, actions) },
  { place: "a live cue", element: () => ofClass("moxel-cue") },
  { place: "the name of a guided step", element: () => ofClass("moxel-overlay-step") },
])("Arabic with English names reads from the right in $place", ({ element }) => {
  document.body.className = "ot notes";
  document.body.replaceChildren(element());
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode() && !texts.currentNode.textContent?.includes(TEXT));
  const leftOf = (word: string) => {
    const range = document.createRange();
    const start = texts.currentNode.textContent?.indexOf(word) ?? 0;
    range.setStart(texts.currentNode, start);
    range.setEnd(texts.currentNode, start + word.length);
    return range.getBoundingClientRect().left;
  };
  expect(leftOf("افتح")).toBeGreaterThan(leftOf("Settings"));
  expect(leftOf("Settings")).toBeGreaterThan(leftOf("Wi-Fi"));
});
