/**
 * NAME     screen-context: collects a few snippets of on-screen text
 * PURPOSE  Lets cleanup spell names and terms as the front app does.
 * SCOPE    buildScreenContext, over an accessibility read.
 * NOTES    The text is untrusted and goes into a fenced block of a prompt, so angle brackets are removed.
 */
import { cutText } from "#page/lib/common/cut-text.ts";

export interface ScreenContext {
  app: string;
  url: string;
  snippets: string[];
}

/** The fields of an accessibility read that are used here. */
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
