/**
 * NAME     elements: finds the page's elements, and draws its small shared pieces
 * PURPOSE  An id that the markup lacks fails by name, and every glyph and key cap looks the same.
 * SCOPE    byId, field, rowOf, glyph, keycaps
 */
import { make, makeSvg } from "#page/lib/dom/make.ts";

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const GLYPHS = {
  check: "M3.5 8.5l3 3 6-6.5",
  down: "M4.5 6.5L8 10l3.5-3.5",
  up: "M8 13V3.4M3.9 7.3 8 3.2l4.1 4.1",
  folder: "M2 12.4V4.2h4.2l1.5 1.6H14v6.6z",
  person:
    "M8 2.6a2.6 2.6 0 1 0 0 5.2 2.6 2.6 0 0 0 0-5.2M3 13.6c.6-2.2 2.5-3.3 5-3.3s4.4 1.1 5 3.3",
};

export function byId(id: string): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`the page has no #${id}`);
  return element;
}

export function field(id: string): Field {
  const element = document.querySelector<Field>(`:is(input, textarea, select)#${id}`);
  if (!element) throw new Error(`the page has no field #${id}`);
  return element;
}

export function rowOf(id: string): HTMLElement {
  return byId(id).closest<HTMLElement>(".ot-row") ?? byId(id);
}

export function glyph(name: keyof typeof GLYPHS, size = 14): SVGElement {
  const box = { width: size, height: size, viewBox: "0 0 16 16" };
  const path = makeSvg(document, "path", { d: GLYPHS[name] });
  return makeSvg(document, "svg", { class: "set-glyph", "aria-hidden": "true", ...box }, path);
}

export function keycaps(caps: readonly string[]): HTMLElement[] {
  return caps.map((cap) => make(document, "kbd", {}, cap));
}
