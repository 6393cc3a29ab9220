/**
 * NAME     find-tool: stands in for the `find` of macOS, which can tell folders that are only in the cloud
 * PURPOSE  The app must neither list such a folder nor read what is in it.
 * SCOPE    `-x` ROOTS `-maxdepth` N `-type d`, then one of the app's two expressions. Any other fails, as an option that
 *          the real tool does not know.
 * NOTES    A folder with its sticky bit set is only in the cloud: `chmod +t`.
 */
import { lstatSync, readdirSync } from "node:fs";
import { join } from "node:path";

const STICKY = 0o1000;
/** Prints the folders that are only in the cloud, and never enters the named ones. */
const SEARCH =
  /^\( \( -depth \+0 \( .+ \) -prune \) -o \( -flags \+dataless -prune -print0 \) \)$/s;
/** Prints every folder, and twice those that are only in the cloud. */
const LIST = /^\( \( -flags \+dataless -prune -print0 -print0 \) -o -print0 \)$/;

export function findTool(args: readonly string[]): void {
  const end = args.indexOf("-maxdepth");
  const maxLevel = Number(args[end + 1]);
  const expression = args.slice(end + 4).join(" ");
  const isList = LIST.test(expression);
  if (args[0] !== "-x" || (!isList && !SEARCH.test(expression))) {
    process.stderr.write("find: unknown primary or operator\n");
    process.exit(1);
  }
  const names = args.flatMap((word, i) => {
    if (word !== "-name" && word !== "-iname") return [];
    const pattern = (args[i + 1] ?? "").replace(/[^\w*?\s-]/g, "\\$&");
    const source = pattern.replaceAll("*", ".*").replaceAll("?", ".");
    return new RegExp(`^${source}$`, word === "-iname" ? "is" : "s");
  });
  let status = 0;
  const printed: string[] = [];
  for (const root of args.slice(1, end)) visit(root, 0);
  process.stdout.write(printed.map((path) => `${path}\0`).join(""), () => process.exit(status));

  function visit(path: string, level: number): void {
    const name = path.split("/").at(-1) ?? "";
    if (level > 0 && names.some((pattern) => pattern.test(name))) return;
    if (lstatSync(path).mode & STICKY) {
      printed.push(path);
      if (isList) printed.push(path);
      return;
    }
    if (isList) printed.push(path);
    if (level >= maxLevel) return;
    try {
      for (const entry of readdirSync(path, { withFileTypes: true })) {
        if (entry.isDirectory()) visit(join(path, entry.name), level + 1);
      }
    } catch {
      process.stderr.write(`find: ${path}: Permission denied\n`);
      status = 1;
    }
  }
}
