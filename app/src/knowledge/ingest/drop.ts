/**
 * NAME     drop: reads a document that the user attaches
 * PURPOSE  The next question can be about a document that is not in the knowledge folder.
 * SCOPE    readDocument, for attached-files.ts
 */
import { extname, isAbsolute } from "node:path";
import { canExtract, extractAsync } from "./extract.ts";
import { fetchAddress } from "./fetch-address.ts";
import { stripHtml } from "./html-text.ts";
import { mailText } from "./mail.ts";
import { isSecretFile, readTextFile } from "./text-file.ts";

export interface DropRequest {
  readonly kind: "file" | "url";
  /** An absolute path or an address. */
  readonly payload: string;
}

/** Rejects with a short reason. */
export function readDocument({ kind, payload }: DropRequest): Promise<string> {
  return kind === "file" ? readFile(payload) : fetchAddress(payload);
}

async function readFile(path: string): Promise<string> {
  if (!isAbsolute(path)) throw new Error("bad-path");
  if (await isSecretFile(path)) throw new Error("secret-file");
  const extension = extname(path).toLowerCase();
  if (canExtract(extension)) {
    const read = await extractAsync(path);
    if (read.text !== null) return read.text;
    throw new Error(`${extension.slice(1)}-extract-failed:${read.reason}`);
  }
  const text = await readTextFile(path);
  if (text === null) throw new Error("not-text");
  if (extension === ".eml") return mailText(text);
  return /^\.html?$/.test(extension) ? stripHtml(text) : text;
}
