/**
 * NAME     live-region: announces a new card to a screen reader
 * PURPOSE  Each card is announced once, however often it is painted.
 * SCOPE    ensureLiveRegion, announce, and withdraw for a card that has gone
 * NOTES    The region must exist before its first text is set, or that text is not announced.
 */
import { make } from "#page/lib/dom/make.ts";

const REMEMBERED = 40;
const said = new Set<string>();
let region: HTMLElement | null = null;
/** The key of the latest announcement. */
let latest = "";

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
  latest = key;
  setTimeout(() => {
    if (latest === key) here.textContent = text;
  }, 60);
}

/** Otherwise a screen reader could still find the words after their card, or their user, has gone. */
export function withdraw(key: string): void {
  if (!region || key !== latest) return;
  latest = "";
  region.textContent = "";
}
