/** Where children find the desktop's address. */
export const DESKTOP_ADDRESS_ENV = "OTTERVALE_DESKTOP";

/** Whole lines, whole characters. */
export function readLines(stream: NodeJS.ReadableStream, take: (line: string) => void): void {
  let rest = "";
  stream.setEncoding("utf8");
  stream.on("data", (chunk: string | Buffer) => {
    const lines = (rest + String(chunk)).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) if (line.trim()) take(line);
  });
}
