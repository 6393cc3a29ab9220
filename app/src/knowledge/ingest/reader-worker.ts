/**
 * NAME     reader-worker: the entry point of the thread that reads office documents
 * PURPOSE  Receives a path, and replies with the document's text or the reason for having none.
 * SCOPE    Started by reader-thread.ts.
 */
import { readFileSync } from "node:fs";
import { extname } from "node:path";
import { parentPort } from "node:worker_threads";
import { OFFICE_READERS } from "./office-readers.ts";
import { type ExtractResult, FAILED } from "./plain-text.ts";

parentPort?.on("message", (path: string) => parentPort?.postMessage(read(path)));
parentPort?.postMessage("ready");

function read(path: string): ExtractResult {
  try {
    return OFFICE_READERS.get(extname(path).toLowerCase())?.(readFileSync(path)) ?? FAILED;
  } catch {
    return FAILED;
  }
}
