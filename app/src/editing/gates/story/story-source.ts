/**
 * NAME     story-source: what a film or a sorted event may read
 * PURPOSE  Other apps' libraries and protected films are refused, each with a line that says what to do instead.
 * SCOPE    Verdicts on sources, files and clips, and the caps of one story
 * NOTES    Pure. Paths are only text here.
 */
import { isAbsolutePath, pathNames } from "#main/shared/paths.ts";
import { isRecord } from "#main/shared/values.ts";

export const MAX_CLIPS = 2000;
export const MAX_SECONDS = 20 * 3600;

export type SourceVerdict =
  | { ok: true; mode: "walk" | "library" | "file" }
  | { ok: false; why: string; line: string };

const endsIn = (extensions: string): RegExp =>
  new RegExp(String.raw`\.(?:${extensions.split(" ").join("|")})$`, "i");

const REFUSED: readonly (readonly [RegExp, string, string])[] = [
  [
    endsIn("photoslibrary"),
    "photos-library",
    "I can't read clips inside the Photos library yet. Export them to a folder (File › Export in Photos), then give me that folder.",
  ],
  [
    endsIn("imovielibrary"),
    "imovie-library",
    "I can't read inside an iMovie library. Share the clips to a folder first, then give me that folder.",
  ],
  [
    endsIn("tvlibrary theater"),
    "tv-library",
    "Films in the TV app's library are protected, so I can't use them in a story.",
  ],
  [
    endsIn("app bundle framework plugin logicx band fcpxmld rtfd"),
    "package",
    "That's an app's package, not a folder of clips. Give me the folder the clips are in.",
  ],
  [
    endsIn("fcpevent flexolibrary"),
    "library-store",
    "That's a Final Cut library's own file. Give me the library or its event and I'll list its media.",
  ],
];
const LIBRARY = endsIn("fcpbundle");

/** A refusal anywhere in the path holds for the source. */
export function sourceVerdict(source: { path?: unknown; isDirectory?: boolean }): SourceVerdict {
  const path = typeof source.path === "string" ? source.path : "";
  if (!isAbsolutePath(path)) {
    const line =
      "I need the full place of those clips. Pick the folder or files and I'll read them.";
    return { ok: false, why: "not-a-path", line };
  }
  const names = pathNames(path);
  for (const name of names) {
    const [, why, line] = REFUSED.find(([pattern]) => pattern.test(name)) ?? [];
    if (why && line) return { ok: false, why, line };
  }
  if (names.some((name) => LIBRARY.test(name))) return { ok: true, mode: "library" };
  return { ok: true, mode: source.isDirectory === false ? "file" : "walk" };
}

export type ClipVerdict = { ok: true } | { ok: false; why: "protected"; line: string };

export function clipVerdict(facts: unknown): ClipVerdict {
  if (!isRecord(facts) || facts["protected"] !== true) return { ok: true };
  return { ok: false, why: "protected", line: "This clip is copy-protected, so I left it out." };
}

export type FileRole = "master" | "proxy" | "thumb" | "sidecar" | "unsupported-video" | "other";

const PROXY = endsIn("lrf lrv");
const THUMB = endsIn("thm");
const MASTER = endsIn("mov mp4 m4v");
const OTHER_VIDEO = endsIn("mts m2ts mxf avi mkv braw r3d crm insv 360");
const SIDECAR = /^[a-z]\d{4}M\d{2}\.XML$/i;

/** `parents` are the names of the folders above the file, the nearest last. */
export function fileRole(name: string, parents: readonly string[] = []): FileRole {
  if (name === "" || name.startsWith(".")) return "other";
  if (PROXY.test(name)) return "proxy";
  if (THUMB.test(name)) return "thumb";
  if (MASTER.test(name)) {
    return /(?:^|\/)M4ROOT\/SUB$/i.test(parents.join("/")) ? "proxy" : "master";
  }
  if (SIDECAR.test(name)) return "sidecar";
  return OTHER_VIDEO.test(name) ? "unsupported-video" : "other";
}

export interface CardLayout {
  kind: string;
  /** The folder's path below the pile's root. */
  at: string;
}

/** Each with the names of its first folders. The layout stands at the second. */
const LAYOUTS: readonly (readonly [string, readonly RegExp[]])[] = [
  ["chaptered-action-card", [/^DCIM$/i, /^\d{3}GOPRO$/i]],
  ["gimbal-card", [/^DCIM$/i, /^(?:DJI_\d{3}|\d{3}MEDIA)$/i]],
  ["xavc-card", [/^PRIVATE$/i, /^M4ROOT$/i, /^(?:CLIP|SUB)$/i]],
  ["phone-card", [/^DCIM$/i, /^\d{3}APPLE$/i]],
];
const PHONE_EXPORT = /^IMG_\d{4}\.(?:mov|mp4)$/i;

export interface PileFolder {
  /** Its path below the pile's root. */
  parts: readonly string[];
  names?: readonly string[];
}

/** A card's layout may stand at any depth, as in a backup. */
export function cardLayouts(folders: readonly PileFolder[]): CardLayout[] {
  const found = new Map<string, CardLayout>();
  const add = (kind: string, at: string) => {
    const key = `${kind}\n${at}`;
    if (!found.has(key)) found.set(key, { kind, at });
  };
  for (const { parts, names = [] } of folders) {
    let isCard = false;
    for (let from = 0; from < parts.length; from++) {
      for (const [kind, layout] of LAYOUTS) {
        if (!layout.every((pattern, at) => pattern.test(parts[from + at] ?? ""))) continue;
        isCard = true;
        add(kind, parts.slice(0, from + 2).join("/"));
      }
    }
    if (!isCard && names.some((name) => PHONE_EXPORT.test(name)))
      add("phone-export", parts.join("/"));
  }
  return [...found.values()];
}

export type CapVerdict = { ok: true } | { ok: false; why: "clips" | "hours"; line: string };

export function capVerdict(pile: { clips?: unknown; seconds?: unknown }): CapVerdict {
  const [clips, seconds] = [Number(pile.clips) || 0, Number(pile.seconds) || 0];
  const more = "one story can read. Pick a narrower date range or one folder and I'll start there.";
  if (clips > MAX_CLIPS) {
    const line = `That's ${counted(clips, "clip")}, more than the ${grouped(MAX_CLIPS)} ${more}`;
    return { ok: false, why: "clips", line };
  }
  if (seconds > MAX_SECONDS) {
    const footage = `over ${counted(Math.floor(seconds / 3600), "hour")} of footage`;
    const line = `That's ${footage}, more than the ${MAX_SECONDS / 3600} hours ${more}`;
    return { ok: false, why: "hours", line };
  }
  return { ok: true };
}

const grouped = (count: number): string => count.toLocaleString("en-US");
const counted = (count: number, word: string): string =>
  `${grouped(count)} ${word}${count === 1 ? "" : "s"}`;
