/**
 * NAME     patterns: the `.appignore` and `.apppriority` files of a folder
 * PURPOSE  A downloaded folder may hold hostile patterns, so they run on an engine without backtracking.
 * SCOPE    loadPatternFile
 */
import { closeSync, lstatSync, openSync, readSync } from "node:fs";
import { join } from "node:path";
import { RE2JS } from "re2js";
import { createLog } from "#main/shared/log.ts";
import type { PathPattern } from "../retrieval/index.ts";

const MAX_BYTES = 64 * 1024;
const MAX_LINES = 2_000;
/** A longer expression takes long to compile. */
const MAX_EXPRESSION_CHARS = 1_000;
/** The work for each path grows with the size of all compiled expressions. */
const MAX_INSTRUCTIONS = 5_000;
const log = createLog("knowledge");

/** One text or `/regular expression/` a line, found anywhere in a document's path, in any case. */
export function loadPatternFile(root: string, filename: string): PathPattern[] {
  let text: string;
  try {
    text = readStart(join(root, filename)).normalize("NFC");
  } catch {
    return [];
  }
  const lines = text
    .split("\n", MAX_LINES)
    .map((line) => line.trim())
    .filter((line) => line !== "" && !line.startsWith("#"));
  let instructions = 0;
  return lines.flatMap((line) => {
    const inner = line.length > 1 && line.startsWith("/") && line.endsWith("/");
    if (!inner) return toLiteral(line);
    const source = line.slice(1, -1);
    if (source.trim() === "") return [];
    if (source.length <= MAX_EXPRESSION_CHARS && instructions <= MAX_INSTRUCTIONS) {
      const expression = compile(source);
      if (!expression) return toLiteral(source);
      instructions += expression.programSize();
      if (instructions <= MAX_INSTRUCTIONS) {
        return expression.test("") ? [] : toPattern((path) => expression.test(path));
      }
    }
    log.warn(
      `${filename}: an expression was left out, because the file’s expressions are too large`,
    );
    return [];
  });
}

/** Throws for a link or a pipe, which could hold up the app for ever. */
function readStart(path: string): string {
  if (!lstatSync(path).isFile()) throw new Error("not a file");
  const file = openSync(path, "r");
  try {
    const bytes = Buffer.alloc(MAX_BYTES);
    return bytes.toString("utf8", 0, readSync(file, bytes));
  } finally {
    closeSync(file);
  }
}

function toLiteral(text: string): PathPattern {
  const wanted = text.toLowerCase();
  return toPattern((path) => path.toLowerCase().includes(wanted));
}

/** A file's name on a Mac can hold "ü" as two characters, where a keyboard types one. */
function toPattern(test: (path: string) => boolean): PathPattern {
  return { test: (path) => test(path.normalize("NFC")) };
}

function compile(source: string): RE2JS | null {
  try {
    return RE2JS.compile(source, RE2JS.CASE_INSENSITIVE);
  } catch {
    return null;
  }
}
