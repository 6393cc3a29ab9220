/**
 * NAME     bridge-scripts: the scripts that run at the start of each document, before the page's own
 * PURPOSE  Wraps a preload script so that it can `require("electron")` while staying isolated from the page.
 * SCOPE    Exports pageWorldScript and aacEncoderScript for the page's world, and bridgeWorldScript for the preload's
 *          isolated world.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { BridgeOptions } from "./bridge/bridge-world.ts";
import type { PageWorldOptions } from "./bridge/page-world.ts";

/** Read once per process. */
const scripts = new Map<string, Promise<string>>();

/** Returns a script that defines `world`. The build has made it, and a test that runs from source bundles it. */
function worldCode(name: string): Promise<string> {
  const file = join(import.meta.dirname, "bridge", name);
  const built = `${file}.script.js`;
  const script =
    scripts.get(name) ??
    (existsSync(built) ? readFile(built, "utf8") : bundlePage(`${file}.ts`, "world"));
  scripts.set(name, script);
  return script;
}

/** Gives a page an AAC encoder, which this Chromium lacks. */
export async function aacEncoderScript(): Promise<string> {
  return `(() => { ${topOnly(false)} ${await worldCode("aac-encoder")}\nworld.start(); })()`;
}

/** Bundles a file into one classic script. `name` is the global variable that holds its exports. */
export async function bundlePage(file: string, name?: string): Promise<string> {
  const { build } = await import("esbuild");
  const { outputFiles } = await build({
    entryPoints: [file],
    bundle: true,
    write: false,
    format: "iife",
    target: "chrome140",
    ...(name ? { globalName: name } : {}),
  });
  return outputFiles[0]?.text ?? "";
}

/** With `frames`, the script also runs in subframes. */
export async function pageWorldScript(options: PageWorldOptions, frames: boolean): Promise<string> {
  const code = await worldCode("page-world");
  return `(() => { ${topOnly(frames)} ${code}\nworld.start(${JSON.stringify(options)}); })()`;
}

/** `preload` is the preload script's source text. */
export async function bridgeWorldScript(
  preload: string,
  options: BridgeOptions,
  frames: boolean,
): Promise<string> {
  const code = await worldCode("bridge-world");
  return `(() => { ${topOnly(frames)} ${code}
const { require, module, process } = world.start(${JSON.stringify(options)});
(function (require, module, exports, process, global) {${preload}
}).call(undefined, require, module, module.exports, process, globalThis);
})()`;
}

function topOnly(frames: boolean): string {
  return frames ? "" : "if (window !== top) return;";
}
