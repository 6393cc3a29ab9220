/**
 * NAME     elements: how the Studio's page makes its elements
 * NOTES    The page's policy blocks style attributes, so styles are set on the element.
 */
import { type Attributes, make } from "#page/lib/dom/make.ts";
import { icon } from "./icons.ts";

type Child = Node | string | null | undefined;

export const el = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: readonly (Child | readonly Child[])[]
): HTMLElementTagNameMap[Tag] => make(document, tag, attributes, ...children.flat());

/** Skips what is absent. A name may be a custom property. */
export function css<It extends HTMLElement>(
  node: It,
  properties: Readonly<Record<string, string | number | null | undefined>>,
): It {
  for (const [name, value] of Object.entries(properties)) {
    if (value !== null && value !== undefined && value !== "") {
      node.style.setProperty(name, String(value));
    }
  }
  return node;
}

export const isMac = (): boolean => navigator.platform.startsWith("Mac");

/** A shortcut as screen readers announce it: Windows has Control where a Mac has Command. */
export const shortcut = (keys: string): string =>
  isMac() ? keys : keys.replace("Meta", "Control");

export const pict = (name: string, size?: number): SVGSVGElement => icon(document, name, size);

export interface ButtonLook {
  key: string;
  label: string | Node;
  name?: string | undefined;
  class?: string;
  disabled?: boolean | undefined;
  attributes?: Attributes;
}

/** A disabled button keeps its place in the Tab order, so that its reason can be heard. */
export function button(look: ButtonLook, press: () => unknown): HTMLButtonElement {
  const { key, label, name, disabled = false, attributes } = look;
  const made = el(
    "button",
    {
      type: "button",
      class: look.class ?? "ot-btn",
      "data-key": key,
      "aria-label": name,
      "aria-disabled": disabled ? "true" : null,
      ...attributes,
    },
    label,
  );
  made.addEventListener("click", () => {
    if (!disabled) press();
  });
  return made;
}
