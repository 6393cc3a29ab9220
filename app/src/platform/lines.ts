/**
 * NAME     lines: splits a helper's output into lines
 * PURPOSE  A pipe can split anywhere, and callers must never see half a line or half a character.
 * SCOPE    readLines
 */
import type { Readable } from "node:stream";

/**
 * Never emits text after the last line feed. `bound` is notified of a line that exceeds its size.
 */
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
