/**
 * NAME     screen-context: a few of the words on the screen
 * PURPOSE  dictated names and terms are spelt as the page in front spells them
 * SCOPE    buildScreenContext, over a read of the app in front
 * NOTES    other people wrote these words, and they end up inside a fence of a prompt: nothing here may look like markup
 */
import { cutText } from "#page/lib/common/cut-text.ts";

export interface ScreenContext {
  app: string;
  url: string;
  snippets: string[];
}

/** What is used of a read. */
export interface ScreenRead {
  app?: string | null;
  url?: string | null;
  targets?: readonly { role?: string | null; label?: string | null }[] | null;
}

const TEXT_ROLES: ReadonlySet<string> = new Set([
  "AXStaticText",
  "AXHeading",
  "AXTextArea",
  "AXText",
]);
const MAX_SNIPPETS = 12;
const MAX_LENGTH = 120;
const MIN_LENGTH = 2;

export function buildScreenContext(
  read: ScreenRead | null | undefined,
  { maxSnippets = MAX_SNIPPETS, maxLen = MAX_LENGTH } = {},
): ScreenContext | null {
  if (!read || !Array.isArray(read.targets)) return null;
  const snippets = new Map<string, string>();
  for (const { role, label } of read.targets) {
    if (snippets.size >= maxSnippets) break;
    if (!TEXT_ROLES.has(role ?? "")) continue;
    const words = (label ?? "").replace(/[<>]/g, " ").trim().replace(/\s+/g, " ");
    const snippet = cutText(words, maxLen);
    const key = snippet.toLowerCase();
    if (snippet.length >= MIN_LENGTH && !snippets.has(key)) snippets.set(key, snippet);
  }
  if (snippets.size === 0 && !read.url) return null;
  return { app: read.app ?? "", url: read.url ?? "", snippets: [...snippets.values()] };
}
