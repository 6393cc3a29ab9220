/**
 * NAME     file-identity: identifies a file on disk exactly
 * PURPOSE  Inode numbers exceed 2^53 on some volumes, where rounding would confuse two files.
 * SCOPE    fileIdentity, readFileId
 */
interface FileNumbers {
  dev: unknown;
  ino: unknown;
}
/** The subset of `node:fs` that is used. */
export interface FileStatusReader {
  statSync(path: string, options: { bigint: true }): FileNumbers;
  lstatSync(path: string, options: { bigint: true }): FileNumbers;
}
export interface FileIdOptions {
  /** Reads a link itself, not what it points to. */
  link?: boolean;
}

/** Returns null when the file cannot be identified. Treat the result as opaque. */
export function fileIdentity(
  fs: FileStatusReader,
  path: string,
  options: FileIdOptions = {},
): string | null {
  const id = readFileId(fs, path, options);
  if (!id) return null;
  // Some memory cards' volumes have no inode numbers, so the path is used instead.
  return id.ino === "0" ? `${id.dev}:0:${path}` : `${id.dev}:${id.ino}`;
}

/** Both numbers in decimal. */
export function readFileId(
  fs: FileStatusReader,
  path: string,
  { link = false }: FileIdOptions = {},
): { dev: string; ino: string } | null {
  if (!path || path.includes("\0")) return null;
  try {
    const { dev, ino } = link
      ? fs.lstatSync(path, { bigint: true })
      : fs.statSync(path, { bigint: true });
    if (typeof dev !== "bigint" || typeof ino !== "bigint" || ino < 0n) return null;
    return { dev: String(dev), ino: String(ino) };
  } catch {
    return null;
  }
}
