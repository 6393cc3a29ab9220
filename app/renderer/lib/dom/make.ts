/**
 * NAME     make: creates a DOM element in one expression
 * PURPOSE  Outside text enters a page as text, never as markup.
 * SCOPE    Exports make for HTML and makeSvg for SVG.
 */
export type Attributes = Readonly<Record<string, string | number | boolean | null | undefined>>;
type Child = Node | string | null | undefined;

/** An attribute that is false, null or undefined is omitted; true sets it without a value. */
export function make<Tag extends keyof HTMLElementTagNameMap>(
  doc: Document,
  tag: Tag,
  attributes: Attributes = {},
  ...children: readonly Child[]
): HTMLElementTagNameMap[Tag] {
  return fill(doc.createElement(tag), attributes, children);
}

export function makeSvg<Tag extends keyof SVGElementTagNameMap>(
  doc: Document,
  tag: Tag,
  attributes: Attributes = {},
  ...children: readonly Child[]
): SVGElementTagNameMap[Tag] {
  return fill(doc.createElementNS("http://www.w3.org/2000/svg", tag), attributes, children);
}

function fill<It extends Element>(
  element: It,
  attributes: Attributes,
  children: readonly Child[],
): It {
  for (const [name, value] of Object.entries(attributes)) {
    if (value === false || value === null || value === undefined) continue;
    element.setAttribute(name, value === true ? "" : String(value));
  }
  element.append(...children.filter((child) => child !== null && child !== undefined));
  return element;
}
