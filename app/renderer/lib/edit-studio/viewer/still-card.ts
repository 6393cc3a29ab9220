/**
 * NAME     still-card: a plan's look, drawn on a still of the recording
 * PURPOSE  What moves plays once when it changes, and again when Play is pressed.
 */
import type { PreviewCard } from "../preview-card.ts";
import { css, el } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { captionNode } from "./caption-node.ts";
import { logoNode } from "./logo-node.ts";

const WORD_MS = 300;
/** Shapes that differ by less are the same one, rounded. */
const SAME_SHAPE = 0.01;

/**
 * Builds a new figure at each call and remembers in the page's state what has been played. A
 * second call with the same signature therefore draws the card without moving it, unless a replay
 * was asked for.
 */
export function previewCard(page: StudioPage, card: PreviewCard): HTMLElement {
  const { state } = page;
  const { w, h } = card.shape;
  const image = card.image
    ? css(el("img", { class: "ws-picture", src: card.image, alt: "" }), {
        scale: card.zoom && card.zoom.scale !== 1 ? card.zoom.scale : null,
        filter: card.tints.map(({ filter }) => filter).join(" "),
      })
    : null;
  const made = page.edit();
  // The logo's box is a share of the movie's own frame.
  const hasMovieShape = made && Math.abs(w / h - made.shape.w / made.shape.h) < SAME_SHAPE;
  // A card of 640 by 360 and an edit of 1920 by 1080 both have the ratio 1.78, so the logo is
  // drawn. A 9:16 card over that edit goes without.
  const logo = image && hasMovieShape ? logoNode(made, state.logo.picture) : null;
  const caption = card.caption && captionNode(card.caption);
  const figure = css(
    el(
      "figure",
      { class: "ws-frame", "data-state": card.state, "aria-label": card.description },
      image ?? el("span", { class: "ws-center" }, card.status),
      logo,
      caption?.node,
      el("figcaption", { "aria-hidden": "true" }, card.tag),
    ),
    { "aspect-ratio": `${w} / ${h}` },
  );
  const isNew = state.replay || card.signature !== state.played;
  // A loading card isn't noted as played, so the same signature still counts as new when its
  // picture has come.
  if (card.state !== "loading") {
    // The figure is handed to the caller only on return, so the movement waits for the next frame.
    if (isNew && !card.still) requestAnimationFrame(() => play(card, image, caption));
    state.played = card.signature;
  }
  state.replay = false;
  return figure;
}

/**
 * The zoom keeps its last scale through its fill. The caption's animations have none, so those
 * nodes return to their own style.
 */
function play(
  { zoom, caption }: PreviewCard,
  image: HTMLElement | null,
  drawn: ReturnType<typeof captionNode> | null,
): void {
  if (zoom?.moves) {
    image?.animate([{ scale: 1 }, { scale: zoom.scale }], {
      duration: zoom.moves.ms,
      easing: "ease-in-out",
      fill: "both",
    });
  }
  if (!caption || !drawn) return;
  const { motion, wordAnimation, font, hot } = caption;
  if (motion) {
    const keys = motion.keys.map((key) => ({ ...key }));
    drawn.node.animate(keys, { duration: motion.ms, easing: "ease-out" });
  }
  if (!wordAnimation) return;
  // Without a hot colour, the fill runs from the font's colour to itself and nothing is seen to
  // change.
  const keys = {
    scale: [{ scale: 1 }, { scale: 1.15 }, { scale: 1 }],
    fade: [{ opacity: 0 }, { opacity: 1 }],
    fill: [{ color: font.color }, { color: hot?.color ?? font.color }],
  }[wordAnimation];
  drawn.lit?.animate(keys, { duration: WORD_MS, easing: "ease-out" });
}
