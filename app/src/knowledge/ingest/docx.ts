/**
 * NAME     docx: the words of a Word document
 * PURPOSE  Reads the body, then footnotes and endnotes. Table cells are separated by tabs.
 * SCOPE    Exports extractDocx and docxXmlToText, for extract.ts.
 * NOTES    Leaves out headers and footers, which repeat, and deleted text that is still tracked.
 */
import { decodeReferences } from "#main/shared/xml-references.ts";
import {
  capUtf8,
  type ExtractResult,
  FAILED,
  MAX_OUTPUT_BYTES,
  tidyLines,
  toResult,
} from "./plain-text.ts";
import { readDirectory, readEntry } from "./zip.ts";

/** Word on the web numbers them, as in "word/document2.xml". */
const BODY = /^word\/document\d*\.xml$/;
const PARTS = [BODY, /^word\/footnotes\d*\.xml$/, /^word\/endnotes\d*\.xml$/];
/** Left out with everything inside them. */
const DROP = new Set([
  "w:del",
  "w:moveFrom", // the text stands where it was moved to
  "w:instrText",
  "w:delText",
  "w:separator",
  "w:continuationSeparator",
  "w:tabs", // the paragraph's tab stops
  "w:rt", // how Japanese text is read aloud, in small type above it
  "mc:Fallback", // repeats a text box for older programs
]);

export function extractDocx(bytes: Buffer): ExtractResult {
  const directory = readDirectory(bytes) ?? new Map();
  const names = [...directory.keys()];
  const texts: string[] = [];
  for (const part of PARTS) {
    const xml = readEntry(
      bytes,
      directory.get(names.find((name) => part.test(name)) ?? ""),
    )?.toString("utf8");
    if (xml === undefined && part === BODY) return FAILED;
    const text = docxXmlToText(xml ?? "");
    if (text) texts.push(text);
  }
  return toResult(capUtf8(texts.join("\n\n"), MAX_OUTPUT_BYTES));
}

export function docxXmlToText(xml: string): string {
  const out: string[] = [];
  const unclosed = new Set<string>();
  let isText = false;
  let cells = 0;
  let at = 0;
  while (at < xml.length) {
    const open = xml.indexOf("<", at);
    if (open !== at && isText)
      out.push(decodeReferences(xml.slice(at, open < 0 ? undefined : open)));
    const end = open < 0 ? -1 : xml.indexOf(">", open);
    if (end < 0) break;
    at = end + 1;
    const [, slash, name = ""] = /^<(\/?)(\w+:\w+)/.exec(xml.slice(open, open + 40)) ?? [];
    const isSelfClosing = xml.charAt(end - 1) === "/";
    if (slash) onClosing(name);
    else if (!DROP.has(name)) onOpening(name, isSelfClosing);
    else if (!isSelfClosing && !unclosed.has(name)) {
      const closing = `</${name}>`;
      const close = xml.indexOf(closing, at);
      if (close < 0) unclosed.add(name);
      else at = close + closing.length;
    }
  }
  return tidyLines(out.join(""));

  function onOpening(name: string, isSelfClosing: boolean): void {
    if (name === "w:t") isText = !isSelfClosing;
    else if (name === "w:tc" && !isSelfClosing) cells += 1;
    else if (name === "w:tab") out.push("\t");
    else if (name === "w:br" || name === "w:cr") out.push("\n");
    else if (name === "w:noBreakHyphen") out.push("-");
    else if (name === "w:txbxContent") out.push("\n");
  }

  function onClosing(name: string): void {
    if (name === "w:t") isText = false;
    else if (name === "w:p") out.push(cells > 0 ? " " : "\n");
    else if (name === "w:tr") out.push("\n");
    else if (name === "w:tc") {
      cells = Math.max(0, cells - 1);
      while (out.at(-1) === " ") out.pop();
      out.push("\t");
    }
  }
}
