/**
 * NAME     lines: what a helper prints, line by line
 * PURPOSE  a pipe cuts anywhere; nobody may act on half a line or half a character
 * SCOPE    readLines
 */
import type { Readable } from "node:stream";

/** What follows the last line feed is never handed on; `bound` hears of one that grows past its size. */
export function readLines(
  stream: Readable,
  take: (line: string) => void,
  bound: { chars: number; passed: () => void } | null = null,
): void {
  let rest = "";
  stream.setEncoding("utf8");
  stream.on("data", (chunk: string) => {
    const lines = (rest + chunk).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) take(line);
    if (!bound || rest.length <= bound.chars) return;
    rest = "";
    bound.passed();
  });
}
