/**
 * NAME     protocol: the line protocol between the simulated desktop and child processes
 * PURPOSE  A child can find the desktop, and neither end splits a line or a character.
 * SCOPE    DESKTOP_ADDRESS_ENV, readLines
 */

/** Where children find the desktop's address. */
export const DESKTOP_ADDRESS_ENV = "OTTERVALE_DESKTOP";

export function readLines(stream: NodeJS.ReadableStream, take: (line: string) => void): void {
  let rest = "";
  stream.setEncoding("utf8");
  stream.on("data", (chunk: string | Buffer) => {
    const lines = (rest + String(chunk)).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) if (line.trim()) take(line);
  });
}
