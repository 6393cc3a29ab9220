/*
 * Lays out a rendered summary under the real style sheets and measures the gap between the bullet
 * of a nested item and its text. The bullet is a ::before box with no element of its own, so its
 * right edge is worked out from computed styles.
 */
import { expect, test } from "vitest";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/markdown/markdown.css";
import { TranscriptView } from "#page/lib/notetaker/transcript-view.ts";
import { OvMarkdown } from "#page/markdown/index.ts";
import "./notes.css";

test("a bullet under a task of the summary stands before its words, not on them", () => {
  const summary = "- [ ] Anna sends the contract\n  - before Friday";
  document.body.innerHTML = `<div class="notes-ai md">${TranscriptView.summaryHtml(summary, OvMarkdown.render)}</div>`;
  const item = document.querySelector("li li");
  // The item's own box can begin left of its text, so a range around its contents is measured
  // instead.
  const words = document.createRange();
  words.selectNodeContents(item as Node);
  const { left, width } = getComputedStyle(item as Element, "::before");
  const bulletEnd =
    (item?.getBoundingClientRect().left ?? 0) + Number.parseFloat(left) + Number.parseFloat(width);
  expect(words.getBoundingClientRect().left).toBeGreaterThan(bulletEnd);
});
