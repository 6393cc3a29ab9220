/**
 * NAME     live-region: announces a new card to a screen reader
 * PURPOSE  Each card is announced once, however often it is painted.
 * SCOPE    ensureLiveRegion, announce, and silence once no card is left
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

/** Removes the last announcement, which a screen reader could still find after its card, or its user, has gone. */
export function silence(): void {
  latest = "";
  if (region) region.textContent = "";
}
