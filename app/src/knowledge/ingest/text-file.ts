/**
 * NAME     text-file: reads a plain text file of any size
 * PURPOSE  A picture or a program must not pass for text, and a huge log must not fill the memory.
 * SCOPE    readTextFile and isSecretFile, for dropped documents and projects
 */
import { open } from "node:fs/promises";
import { basename } from "node:path";
import { decodeText, looksSecret } from "../folder-read/text-checks.ts";
import { decodeOldText } from "./old-encodings.ts";
import { MAX_OUTPUT_BYTES } from "./plain-text.ts";

const SAMPLE_BYTES = 512;

/** Whether a file holds credentials, by its name. A private key may end in ".key" like a Keynote presentation, but is text. */
export async function isSecretFile(path: string): Promise<boolean> {
  if (looksSecret(basename(path))) return true;
  return /\.key$/i.test(path) && (await readTextFile(path, SAMPLE_BYTES).catch(() => "")) !== null;
}

/** Returns the file's beginning, or null if it is binary. */
export async function readTextFile(
  path: string,
  maxBytes = MAX_OUTPUT_BYTES,
): Promise<string | null> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const buffer = Buffer.alloc(Math.min(size, maxBytes));
    let length = 0;
    while (length < buffer.length) {
      const { bytesRead } = await file.read(buffer, length, buffer.length - length, length);
      if (bytesRead === 0) break;
      length += bytesRead;
    }
    const bytes = buffer.subarray(0, length);
    const text = (await decodeOldText(bytes)) ?? decodeText(bytes);
    const isCut = size > length;
    return isCut && text !== null ? text.replace(/\ufffd$/, "") : text; // half a character
  } finally {
    await file.close();
  }
}
