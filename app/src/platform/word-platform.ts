/**
 * NAME     word-platform: whose words the user reads, such as "Finder" or "File Explorer"
 */
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { platform } from "./index.ts";

export function wordPlatform(): WordPlatform {
  return platform().id === "windows" ? "windows" : "mac";
}
