/**
 * NAME     names: the words of a document's name
 * PURPOSE  The subject of a note often stands only in the name of its file.
 * SCOPE    nameTerms, for the index; fileTitle
 * NOTES    After any change here, raise CACHE_VERSION in index-cache.ts.
 */
import { tokenize } from "./tokens.ts";

/** The terms of a path. Bare numbers are left out: a year can be any year. */
export function nameTerms(path: string): string[] {
  return tokenize(withoutExtension(path)).filter((term) => /\p{L}/u.test(term));
}

/** The name of a file as people say it. */
export function fileTitle(path: string): string {
  return withoutExtension(path.split("/").at(-1) ?? "");
}

function withoutExtension(path: string): string {
  return path.replace(/\.[A-Za-z0-9]{1,8}$/, "");
}
