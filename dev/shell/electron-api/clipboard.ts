/**
 * NAME     clipboard: Electron's `clipboard` in the development shell
 * PURPOSE  Shares the simulated desktop's clipboard with its other apps.
 * SCOPE    Exports createClipboard and DevClipboardItem.
 */
import type { Clipboard, ClipboardEntry } from "#main/shell/contract.ts";
import type { DesktopPort } from "../desktop-port.ts";

type Content = Record<string, string | Blob>;

export class DevClipboardItem implements ClipboardEntry {
  readonly #items: Content;
  constructor(items: Content) {
    this.#items = items;
  }
  get types(): string[] {
    return Object.keys(this.#items);
  }
  async getType(type: string): Promise<Blob> {
    const item = Object.hasOwn(this.#items, type) ? this.#items[type] : undefined;
    if (item === undefined) throw new Error(`The clipboard item holds no ${type}.`);
    return item instanceof Blob ? item : new Blob([item], { type });
  }
}

export function createClipboard({ clipboard }: DesktopPort): Clipboard {
  return {
    clear: () => clipboard.write(new Map()),
    readText: async () => new TextDecoder().decode(clipboard.read().get("text/plain")),
    writeText: async (text) =>
      clipboard.write(new Map([["text/plain", new TextEncoder().encode(text)]])),
    has: async (type) => clipboard.read().has(type),
    async read() {
      const content = clipboard.read();
      if (content.size === 0) return [];
      const blobs = [...content].map(([type, bytes]) => [
        type,
        new Blob([Uint8Array.from(bytes)], { type }),
      ]);
      return [new DevClipboardItem(Object.fromEntries(blobs))];
    },
    async write(entries) {
      const content = new Map<string, Uint8Array>();
      for (const entry of entries)
        for (const type of entry.types) content.set(type, await bytesOf(await entry.getType(type)));
      clipboard.write(content);
    },
  };
}

async function bytesOf(value: unknown): Promise<Uint8Array> {
  return value instanceof Blob
    ? new Uint8Array(await value.arrayBuffer())
    : new TextEncoder().encode(String(value));
}
