/**
 * NAME     words: looks up a sentence in one platform's wording
 * PURPOSE  Spells the hold keys and fills placeholders. Throws on anything that the table does not hold.
 * SCOPE    Words, for the main process and platform-face.ts; createWords builds the same lookups over another table.
 */
import { KEYS, type WordEntry, type WordMode, type WordPlatform, WORDS } from "./word-table.ts";

export type WordData = Readonly<Record<string, string | number>>;

export const PLATFORMS: readonly WordPlatform[] = Object.freeze(["mac", "windows"]);
export const MODES: readonly WordMode[] = Object.freeze(["read", "check"]);
/** True once the Windows release is out. Every entry must then have its Windows words. */
const WINDOWS_GATE = true;
const PLACEHOLDER = /\{(\w+)(?:@(\w+))?\}/g;
const HOLD_KEYS = new Map(Object.entries(KEYS));

export const Words = Object.freeze({
  FORMAT: 1,
  WINDOWS_GATE,
  PLATFORMS,
  MODES,
  KEYS,
  WORDS,
  fill,
  everyone,
  ...createWords(WORDS),
});

export function createWords(table: Readonly<Record<string, WordEntry>>) {
  const entries = new Map(Object.entries(table));

  function wording(id: string, platform: string) {
    const known = checkPlatform(platform);
    const entry = entries.get(id);
    if (!entry) throw new Error(`no words "${id}"`);
    return entry.both ?? entry[known] ?? null;
  }

  return {
    say: (id: string, platform = "mac", data?: WordData): string => {
      const text = wording(id, platform);
      if (text === false) throw new Error(`"${id}" is not shown on ${platform}`);
      if (text === null) throw new Error(`"${id}" has no ${platform} words yet`);
      return fill(text, platform, data);
    },
    /** Words that are not written yet count as shown. */
    shown: (id: string, platform: string): boolean => wording(id, platform) !== false,
    ids: (): string[] => [...entries.keys()],
  };
}

export function checkPlatform(platform: string): WordPlatform {
  const known = PLATFORMS.find((name) => name === platform);
  if (!known) throw new Error(`no platform "${platform}"`);
  return known;
}

function fill(text: string, platform: string, data: WordData = {}): string {
  checkPlatform(platform);
  return text.replace(PLACEHOLDER, (_whole, name: string, where: string | undefined) => {
    const key = HOLD_KEYS.get(name);
    if (key) return key[checkPlatform(where ?? platform)];
    if (where === undefined && Object.hasOwn(data, name)) return String(data[name]);
    throw new Error(`no key "{${name}}"`);
  });
}

/** The wording of a message that goes to every user. The Windows forms of such messages say "your computer". */
function everyone(gate: unknown = WINDOWS_GATE): WordPlatform {
  return gate === true ? "windows" : "mac";
}
