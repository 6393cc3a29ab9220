/**
 * NAME     logo-node: draws the brand's logo over the picture, as the movie carries it
 */
import type { EditLayout } from "../edited/index.ts";
import { css, el } from "../shell/elements.ts";
import type { Picture } from "../shell/page-state.ts";

/** Null for an edit without a logo, and until the logo's picture has been read. */
export function logoNode({ logo }: EditLayout, picture: Picture | null): HTMLElement | null {
  if (!logo || !picture) return null;
  const { x, y, w, h } = logo.box;
  const attributes = { class: "ws-logo", alt: "", "aria-hidden": "true", draggable: "false" };
  return css(el("img", { src: picture.url, ...attributes }), {
    left: `${x}%`,
    top: `${y}%`,
    width: `${w}%`,
    height: `${h}%`,
    opacity: logo.opacity,
  });
}
