/**
 * NAME     clipboard-paste: inserts text with the paste shortcut, then restores the user's
 *          clipboard
 * PURPOSE  What the user copied survives a dictation.
 * SCOPE    createClipboardPaste, used by text-inject on systems that can insert text only by
 *          pasting
 */
import type { Clock } from "#main/shared/clock.ts";
import type { Clipboard, ClipboardEntry, Shell } from "#main/shell/contract.ts";

/** Long enough for a slow app to take the text. */
const CLIPBOARD_BACK_MS = 700;
const KINDS = ["text/plain", "text/html", "text/rtf", "image/png"];

export interface ClipboardPasteDeps {
  clipboard: Pick<Clipboard, "readText" | "writeText" | "read" | "write" | "clear">;
  ClipboardItem: Shell["ClipboardItem"];
  clock: Pick<Clock, "after">;
}

/** Returns the result of `paste`, or null when the clipboard could not be written. */
export type ClipboardPaste = <T>(text: string, paste: () => Promise<T>) => Promise<T | null>;

interface Restore {
  pasted: string;
  saved: ClipboardEntry[];
}

export function createClipboardPaste(deps: ClipboardPasteDeps): ClipboardPaste {
  const { clipboard, ClipboardItem, clock } = deps;
  let due: (Restore & { cancel: () => void }) | null = null;

  async function save(): Promise<ClipboardEntry[]> {
    const entries = await clipboard.read().catch(() => []);
    const items: Record<string, Blob> = {};
    for (const entry of entries)
      for (const kind of KINDS.filter((one) => entry.types.includes(one))) {
        const value = await entry.getType(kind).catch(() => null);
        if (value instanceof Blob && value.size > 0) items[kind] ??= value;
      }
    return Object.keys(items).length > 0 ? [new ClipboardItem(items)] : [];
  }

  /** Restores the clipboard, unless the user has copied something meanwhile. */
  async function restoreClipboard({ pasted, saved }: Restore): Promise<void> {
    if ((await clipboard.readText()) !== pasted) return;
    if (saved.length > 0) await clipboard.write(saved);
    else clipboard.clear();
  }

  function scheduleRestore(restore: Restore): void {
    const cancel = clock.after(CLIPBOARD_BACK_MS, () => {
      due = null;
      restoreClipboard(restore).catch(() => {});
    });
    due = { ...restore, cancel };
  }

  return async (text, paste) => {
    // a paste soon after another finds the first one's text there, not the user's own
    const earlier = due;
    due = null;
    earlier?.cancel();
    let saved: ClipboardEntry[];
    try {
      const isOurs = earlier !== null && (await clipboard.readText()) === earlier.pasted;
      saved = isOurs ? earlier.saved : await save();
      await clipboard.writeText(text);
    } catch {
      if (earlier) scheduleRestore(earlier);
      return null;
    }
    try {
      return await paste();
    } finally {
      scheduleRestore({ pasted: text, saved });
    }
  };
}
