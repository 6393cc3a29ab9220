/**
 * NAME     key-words: the notices shown when the global keys do not work
 * PURPOSE  Each names the keys and the remedy. The helper's own messages are never shown.
 * SCOPE    Exports keyWord, which returns undefined for a problem that the system cannot have.
 */
import type { Platform } from "#main/platform/types.ts";

export type KeyTrouble = keyof typeof WORDS;

const ANYWHERE = {
  "notice.keys-not-working-all":
    "Moxel can’t hear your keys, because a part of Ottervale was changed. Install Ottervale again.",
  "notice.keys-not-working": "Moxel can’t hear your keys. Open Ottervale again.",
};
const WORDS = {
  ...ANYWHERE,
  "notice.keys-need-accessibility":
    "Moxel can’t hear your keys yet. Turn on Ottervale under Accessibility in System Settings.",
  "notice.keys-stopped":
    "Holding fn+Control, fn+Option or fn+Shift has stopped working. See that Ottervale is on under Accessibility, then open it again.",
};
const WINDOWS_WORDS: Partial<typeof WORDS> = {
  ...ANYWHERE,
  "notice.keys-stopped":
    "Holding Ctrl+Win, Alt+Win or Shift+Win has stopped working. Open Ottervale again.",
};

export function keyWord(trouble: KeyTrouble, system: Platform["id"]): string | undefined {
  return (system === "windows" ? WINDOWS_WORDS : WORDS)[trouble];
}
