/**
 * NAME     run-child: bundles a TypeScript program to run as a child process
 * PURPOSE  The child can be killed, or run out of disk space, without affecting the test.
 * SCOPE    Exports buildChild.
 */
import { join } from "node:path";
import { build } from "esbuild";

/** Returns the path of the bundle, to pass to `node`. */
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
