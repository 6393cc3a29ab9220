/**
 * NAME     live-region: says a new card to a screen reader
 * PURPOSE  each card is said once, however often it is painted
 * SCOPE    ensureLiveRegion, announce
 * NOTES    the region has to stand before its first words come, or they are not said
 */
import { make } from "#page/lib/dom/make.ts";

const REMEMBERED = 40;
const said = new Set<string>();
let region: HTMLElement | null = null;

export function ensureLiveRegion(): HTMLElement {
  if (region?.isConnected) return region;
  region = make(document, "div", {
    class: "say-sr-only say-sr",
    role: "status",
    "aria-live": "polite",
  });
  document.body.append(region);
  return region;
}

export function announce(key: string, text: string): void {
  if (!key || !text || said.has(key)) return;
  said.add(key);
  for (const oldest of said) {
    if (said.size <= REMEMBERED) break;
    said.delete(oldest);
  }
  const here = ensureLiveRegion();
  here.textContent = "";
  setTimeout(() => {
    here.textContent = text;
  }, 60);
}
