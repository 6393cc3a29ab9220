/**
 * NAME     run-child: runs a TypeScript program of ours as a process of its own
 * PURPOSE  a process can be killed, or run out of disk, without taking the test with it
 * SCOPE    buildChild
 */
import { join } from "node:path";
import { build } from "esbuild";

/** Answers the program's path in the folder, for `node`. */
export async function buildChild(entry: string, folder: string): Promise<string> {
  const outfile = join(folder, "child.mjs");
  await build({
    entryPoints: [entry],
    outfile,
    bundle: true,
    platform: "node",
    format: "esm",
    external: ["vitest", "electron"],
    logLevel: "error",
  });
  return outfile;
}
