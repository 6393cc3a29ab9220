/**
 * NAME     platform-face: a page's only branch between macOS and Windows
 * PURPOSE  A page asks the face for words, key caps and traits, and never tests the operating system.
 * SCOPE    PlatformFace, the face of this page; createFace for any platform.
 * NOTES    A page with static places calls `PlatformFace.apply(document, Claims)` once as it starts.
 */
import { attempt } from "../common/attempt.ts";
import { deepFreeze } from "../common/deep-freeze.ts";
import type { Claims } from "./claims.ts";
import { KEYS, type WordId, type WordPlatform } from "./word-table.ts";
import { type WordData, Words } from "./words.ts";

export type GrantKind = "microphone" | "screen" | "accessibility";

export interface Traits {
  /** The grants that have a row, in order. */
  grants: readonly GrantKind[];
  letterShortcuts: boolean;
  /** A tap of the talk keys opens the typing box. */
  tapToType: boolean;
  /** First run shows where to pin the tray icon. */
  pinStep: boolean;
  /** Asking for a grant raises the system's own box. */
  grantPrompt: boolean;
  /** Precedes the name of a dictation command. */
  commandMark: string;
  card: "notch" | "panel";
  /** The modifier of an app's own shortcuts, as a keyboard event names it. */
  commandKey: "meta" | "ctrl";
  thinBars: boolean;
}

export interface Face extends Readonly<Traits> {
  /** Returns "" where this platform has no such words. */
  say: (id: WordId, data?: WordData) => string;
  /** Returns `mac` on the Mac, and the entry's words elsewhere. */
  swap: (id: WordId, mac: string) => string;
  shows: (id: WordId) => boolean;
  caps: (id: string, fallback?: readonly string[]) => string[];
  /** Fills the elements that name an entry in a `data-words…`, `data-claim…` or `data-face` attribute. */
  apply: (doc: Document, claims?: Pick<typeof Claims, "claim">) => void;
}

export const TRAITS: Readonly<Record<WordPlatform, Traits>> = deepFreeze({
  mac: {
    grants: ["microphone", "screen", "accessibility"],
    letterShortcuts: true,
    tapToType: false,
    pinStep: false,
    grantPrompt: true,
    commandMark: "⌘ ",
    card: "notch",
    commandKey: "meta",
    thinBars: false,
  },
  windows: {
    grants: ["microphone"],
    letterShortcuts: false,
    tapToType: true,
    pinStep: true,
    grantPrompt: false,
    commandMark: "",
    card: "panel",
    commandKey: "ctrl",
    thinBars: true,
  },
});

/** Maps the pages' names for the hold keys to their names in KEYS. */
export const KEY_OF: ReadonlyMap<string, keyof typeof KEYS> = new Map([
  ["talk", "talk"],
  ["mark", "mark"],
  ["dictate", "dictate"],
  ["dictation", "dictate"],
] as const);

export const PlatformFace = Object.freeze({
  ...createFace(platformOf(typeof window === "undefined" ? undefined : window.ov?.platform)),
  createFace,
  platformOf,
  TRAITS,
});

export function platformOf(os?: string): WordPlatform {
  return os === "win32" ? "windows" : "mac";
}

export function createFace(platform: WordPlatform): Face {
  const traits = TRAITS[platform];
  // `attempt` logs an id that the table lacks, which is a mistake in the page.
  const shows = (id: string) => attempt(() => Words.shown(id, platform)) ?? false;
  const say = (id: string, data?: WordData) =>
    shows(id) ? (attempt(() => Words.say(id, platform, data)) ?? "") : "";

  const apply: Face["apply"] = (doc, claims) => {
    const claimed = (path: string) => {
      const [id = "", form = ""] = path.split("/");
      return attempt(() => claims?.claim(id, form, platform)) || "";
    };
    fillPlaces(doc, "data-words", say);
    fillPlaces(doc, "data-words-tip", say, "data-tip");
    fillPlaces(doc, "data-words-label", say, "aria-label");
    fillPlaces(doc, "data-words-placeholder", say, "placeholder");
    fillPlaces(doc, "data-claim", claimed);
    fillPlaces(doc, "data-claim-tip", claimed, "data-tip");
    for (const place of doc.querySelectorAll<HTMLElement>("[data-words-shown]")) {
      if (!shows(place.getAttribute("data-words-shown") ?? "")) place.hidden = true;
    }
    for (const place of doc.querySelectorAll<HTMLElement>('[data-face="letter-shortcuts"]')) {
      if (!traits.letterShortcuts) place.hidden = true;
    }
    if (traits.thinBars) doc.documentElement.classList.add("face-thin-bars");
  };

  return Object.freeze<Face>({
    ...traits,
    say,
    shows,
    swap: (id, mac) => (platform === "mac" ? mac : say(id)),
    caps: (id, fallback = []) => {
      const key = KEY_OF.get(id);
      return [...(key ? KEYS[key].caps[platform] : fallback)];
    },
    apply,
  });
}

/** Sets `target`, or else the text, of each element that has `attribute`. A place without words keeps its markup. */
function fillPlaces(
  doc: Document,
  attribute: string,
  lookUp: (id: string) => string,
  target?: string,
): void {
  for (const place of doc.querySelectorAll(`[${attribute}]`)) {
    const text = lookUp(place.getAttribute(attribute) ?? "");
    if (text === "") continue;
    if (target) place.setAttribute(target, text);
    else place.textContent = text;
  }
}
