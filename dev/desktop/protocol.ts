/**
 * NAME     protocol: the line between the simulated desktop and its children
 * PURPOSE  a child finds the desktop, and both read whole lines of whole characters
 * SCOPE    DESKTOP_ADDRESS_ENV and readLines, for the desktop and the helpers’ stand-ins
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
