/**
 * NAME     take: tells which take a recording belongs to
 * PURPOSE  Action cameras cut a long recording into chapters of about 4 GB, and keep a small copy beside each.
 * SCOPE    takeOf works on names alone
 */
import { basename } from "node:path";
import { sha256 } from "#main/shared/values.ts";

export interface Take {
  id: string;
  /** File names in chapter order. */
  chapters: string[];
  /** The name of the low-resolution copy beside the file. */
  proxy: string | null;
  from: "filename";
}

/** The most entries in any list of a clip's facts. */
export const MAX_LIST = 64;
const MAX_ID = 128;
const ID_DIGEST_DIGITS = 16;
const PROXY_EXTS = [".LRV", ".LRF", ".lrv", ".lrf"];

const CHAPTERED = /^G([HX])(\d\d)(\d{4})\.MP4$/i;
/** Older cameras name the first chapter differently. */
const FIRST_CHAPTER = /^GOPR(\d{4})\.MP4$/i;
const LATER_CHAPTER = /^GP(\d\d)(\d{4})\.MP4$/i;

interface Chapter {
  /** Shared by all chapters of the take. */
  take: string;
  number: number;
}

/** `siblings` are the names in the file's folder. Their case is ignored. */
export function takeOf(file: string, siblings: readonly string[] | null): Take {
  const name = basename(file);
  const names = siblings ?? [];
  const stem = stemOf(name);
  const own = chapterOf(name);
  return {
    id: own?.take ?? shortened(stem.toLowerCase()),
    chapters: own ? chaptersOf(own, name, names) : [name],
    proxy: find(names, chapteredProxy(name) ?? PROXY_EXTS.map((extension) => stem + extension)),
    from: "filename",
  };
}

/** Returns "" for a name that is only an extension. */
export function stemOf(name: string): string {
  return name.replace(/\.[^.]+$/, "");
}

function chapterOf(name: string): Chapter | null {
  const [, kind, chapter, number] = CHAPTERED.exec(name) ?? [];
  if (kind) return { take: `g${kind.toLowerCase()}-${number}`, number: Number(chapter) };
  const [, only] = FIRST_CHAPTER.exec(name) ?? [];
  if (only) return { take: `gopr-${only}`, number: 1 };
  const [, later, shared] = LATER_CHAPTER.exec(name) ?? [];
  return later ? { take: `gopr-${shared}`, number: Number(later) + 1 } : null;
}

function chaptersOf(own: Chapter, name: string, names: readonly string[]): string[] {
  const chapters = names
    .map((sibling) => ({ sibling, chapter: chapterOf(sibling) }))
    .filter(({ chapter }) => chapter?.take === own.take)
    .toSorted((a, b) => (a.chapter?.number ?? 0) - (b.chapter?.number ?? 0))
    .map(({ sibling }) => sibling);
  const isListed = find(chapters, [name]) !== null;
  return (isListed ? chapters : [name, ...chapters]).slice(0, MAX_LIST);
}

function chapteredProxy(name: string): string[] | null {
  const [, kind, chapter, number] = CHAPTERED.exec(name) ?? [];
  return kind ? [`GL${chapter}${number}.LRV`] : null;
}

function find(names: readonly string[], wanted: readonly string[]): string | null {
  for (const one of wanted) {
    const found = names.find((name) => name.toLowerCase() === one.toLowerCase());
    if (found !== undefined) return found;
  }
  return null;
}

/** Two long names that begin alike stay two takes. */
function shortened(id: string): string {
  if (id.length <= MAX_ID) return id;
  const digest = sha256(id).slice(0, ID_DIGEST_DIGITS);
  return `${id.slice(0, MAX_ID - ID_DIGEST_DIGITS - 1)}-${digest}`;
}
