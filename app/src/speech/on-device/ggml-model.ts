/**
 * NAME     ggml-model: checks the structure of a decoder model file
 * PURPOSE  A damaged fine-tuned model must not hide a working one.
 * SCOPE    Exports isValidGgmlModel.
 * NOTES    Reads the header and the mel filterbank only. It does not prove that the tensors load.
 */
import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { attempt } from "#main/shared/errors.ts";

const MAGIC = 0x67676d6c;
const MIN_FILE_BYTES = 1024;
const HEADER_BYTES = 56;
const MAX_FILTER_BYTES = 65_536;
const MEL_BINS = new Set([80, 128]);

export function isValidGgmlModel(path: string): boolean {
  const head = attempt(() => readHead(path));
  if (!head || head.length < MIN_FILE_BYTES || head.readUInt32LE(0) !== MAGIC) return false;
  const [bins, rows, columns] = [head.readInt32LE(40), head.readInt32LE(48), head.readInt32LE(52)];
  if (!MEL_BINS.has(bins) || !MEL_BINS.has(rows) || columns < 100 || columns > 4096) return false;
  // A filterbank of zeros gives a silent spectrogram.
  const end = Math.min(head.length, HEADER_BYTES + rows * columns * 4);
  for (let at = HEADER_BYTES; at + 4 <= end; at += 4) if (head.readFloatLE(at) !== 0) return true;
  return false;
}

function readHead(path: string): Buffer | null {
  const file = openSync(path, "r");
  try {
    if (!fstatSync(file).isFile()) return null;
    const head = Buffer.alloc(HEADER_BYTES + MAX_FILTER_BYTES);
    return head.subarray(0, readSync(file, head));
  } finally {
    closeSync(file);
  }
}
