/**
 * NAME     caption-node: draws a caption in its look
 */
import type { CardCaption } from "../preview-card.ts";
import { css, el } from "../shell/elements.ts";

/** `lit` is the word being said. */
export function captionNode(caption: CardCaption): {
  node: HTMLElement;
  line: HTMLElement;
  lit: HTMLElement | null;
} {
  const { font, hot, outline, edge, pct, side, words } = caption;
  // The spans keep the order of the words, which the search for the lit one at the end depends on.
  // Without hot, a lit word gets just its class.
  const spans = words.map((word) => {
    const span = el("span", { class: word.lit ? "lit" : null }, word.text);
    if (!word.lit || !hot) return span;
    return css(span, hot.box ? { background: hot.box } : { color: hot.color });
  });
  // The spaces stand between the spans as text of their own, so a lit word's box doesn't cover
  // them.
  const line = css(
    el(
      "span",
      {},
      spans.flatMap((span, at) => (at > 0 ? [" ", span] : [span])),
    ),
    {
      "font-family": font.family,
      "font-weight": font.weight,
      "font-size": `max(11px, ${font.sizePct}cqh)`,
      color: font.color,
      background: caption.box,
      "text-shadow": caption.shadow,
      "-webkit-text-stroke": outline && `${outline.em}em ${outline.color}`,
      "paint-order": outline && "stroke fill",
    },
  );
  // A caption in the middle gets no offset from an edge; its place is left to the is-middle class.
  const node = css(
    el(
      "div",
      { class: edge === "middle" ? "ws-caption is-middle" : "ws-caption", "aria-hidden": "true" },
      line,
    ),
    { "inset-inline": `${side}%`, ...(edge !== "middle" && { [edge]: `${pct}%` }) },
  );
  return { node, line, lit: spans.find((_, at) => words[at]?.lit) ?? null };
}
