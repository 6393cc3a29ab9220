/**
 * NAME     dom: finds and creates the viewer page's elements
 * PURPOSE  Typed access without casts; text always enters the page as text.
 * SCOPE    byId, create, button
 */
export function byId<T extends HTMLElement>(id: string, type: new () => T): T {
  const found = document.getElementById(id);
  if (!(found instanceof type)) throw new Error(`The page has no #${id}.`);
  return found;
}

export function create<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
): HTMLElementTagNameMap[Tag] {
  return Object.assign(document.createElement(tag), properties);
}

export function button(label: string, onClick: () => void): HTMLButtonElement {
  return create("button", { className: "ot-btn", textContent: label, onclick: onClick });
}
