/**
 * NAME     doc-reader: stands in for the macOS PDF text reader
 * PURPOSE  Prints a PDF's text layer. A scan prints nothing.
 * SCOPE    `pdf` and a path; exits 0, 4 for a locked document, 1 for any other failure
 * NOTES    Needs the desktop only for injected faults.
 */
import { readFile } from "node:fs/promises";
import { DESKTOP_ADDRESS_ENV } from "#dev/desktop/protocol.ts";
import { beginSoon, print } from "./helper.ts";

const MOST_BYTES = 4_000_000;
const MOST_PAGES = 600;
const LOCKED = 4;

export async function docReader([kind, path]: string[]): Promise<void> {
  if (process.env[DESKTOP_ADDRESS_ENV]) {
    const begun = await beginSoon("doc-reader");
    if (begun.refusal) process.exit(1);
  }
  if (kind !== "pdf" || !path) process.exit(2);
  console.log = console.error; // keeps the library's messages out of the text
  const { extractText, getDocumentProxy } = await import("unpdf");
  try {
    const pdf = await getDocumentProxy(new Uint8Array(await readFile(path)), { verbosity: 0 });
    const { text } = await extractText(pdf);
    const words = Buffer.from(text.slice(0, MOST_PAGES).join("\n").trim());
    // do not split a character
    await print(
      words
        .subarray(0, MOST_BYTES)
        .toString()
        .replace(/\uFFFD$/, ""),
    );
    process.exit(0);
  } catch (error) {
    console.error(String(error));
    process.exit(error instanceof Error && error.name === "PasswordException" ? LOCKED : 1);
  }
}
