/**
 * NAME     gallery: a strip of looks, each drawn on a still of the recording
 */
import { css, el } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import type { Gallery, ViewTile } from "../view/index.ts";
import { captionNode } from "../viewer/caption-node.ts";
import { arrows, stopOf } from "./radios.ts";

/** In per cent of a tile's width. */
const TILE_MARGIN = 6;
/** The part of the sample that fits: the lit word and the next. */
const TILE_WORDS = [3, 5] as const;

export function gallery(page: StudioPage, g: Gallery): HTMLElement {
  const stop = stopOf(g.tiles);
  const pick = (tile: ViewTile) =>
    void page.setField(tile.path, tile.value).then(() => page.focusKey(tile.key));
  const tiles = g.tiles.map((tile) => {
    const { key, label, selected, disabled, held, sub } = tile;
    const reason = held && !g.whyId ? `: ${held.why}` : "";
    const made = el(
      "button",
      {
        type: "button",
        class: "ws-tile",
        role: "radio",
        "data-key": key,
        "aria-checked": String(selected),
        "aria-disabled": disabled ? "true" : null,
        "aria-label": held ? `${label}, held${reason}` : label,
        "aria-describedby": held ? g.whyId : null,
        tabindex: tile === stop ? 0 : -1,
      },
      face(tile),
      label,
      sub ? el("small", {}, sub) : null,
    );
    made.addEventListener("click", () => {
      if (!disabled && !selected) pick(tile);
    });
    arrows(made, g.tiles, tile, pick);
    return made;
  });
  return el(
    "div",
    { class: "ws-card" },
    el("h3", {}, g.label),
    g.why ? el("p", { class: "ws-held", id: g.whyId }, `Held: ${g.why}`) : null,
    el(
      "div",
      { class: "ws-gallery", role: "radiogroup", "aria-label": g.label, "data-scroll": g.key },
      tiles,
    ),
  );
}

function face({ image, filter, tint, caption }: ViewTile): HTMLElement {
  const still = image
    ? css(el("img", { class: "ws-picture", src: image, alt: "" }), { filter })
    : null;
  return el(
    "span",
    { class: "ws-tile-face", "data-tint": tint },
    still,
    caption
      ? captionNode({ ...caption, words: caption.words.slice(...TILE_WORDS), side: TILE_MARGIN })
          .node
      : null,
  );
}
