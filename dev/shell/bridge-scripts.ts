/**
 * NAME     bridge-scripts: the scripts that run at the start of each document, before the page's own
 * PURPOSE  Wraps a preload script so that it can `require("electron")` while staying isolated from the page.
 * SCOPE    Exports pageWorldScript and aacEncoderScript for the page's world, and bridgeWorldScript for the preload's
 *          isolated world.
 */
import { join } from "node:path";
import { build } from "esbuild";
import type { BridgeOptions } from "./bridge/bridge-world.ts";
import type { PageWorldOptions } from "./bridge/page-world.ts";
import { projectRoot } from "./project-root.ts";

export interface WorldCode {
  page: string;
  bridge: string;
}

let made: Promise<WorldCode> | null = null;

/** Bundles both scripts once per process (about 10 ms). */
export function worldCode(): Promise<WorldCode> {
  return (made ??= bundleWorlds());
}

async function bundleWorlds(): Promise<WorldCode> {
  const folder = join(projectRoot(), "dev/shell/bridge");
  const [page, bridge] = await Promise.all([
    bundlePage(join(folder, "page-world.ts"), "world"),
    bundlePage(join(folder, "bridge-world.ts"), "world"),
  ]);
  return { page, bridge };
}

let aac: Promise<string> | null = null;

/** Gives a page an AAC encoder, which this Chromium lacks. */
export async function aacEncoderScript(): Promise<string> {
  aac ??= bundlePage(join(projectRoot(), "dev/shell/bridge/aac-encoder.ts"), "aac");
  return `(() => { ${topOnly(false)} ${await aac}\naac.start(); })()`;
}

/** Bundles a file into one classic script. `name` is the global variable that holds its exports. */
export async function bundlePage(file: string, name?: string): Promise<string> {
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
export function pageWorldScript(
  code: WorldCode,
  options: PageWorldOptions,
  frames: boolean,
): string {
  return `(() => { ${topOnly(frames)} ${code.page}\nworld.start(${JSON.stringify(options)}); })()`;
}

/** `preload` is the preload script's source text. */
export function bridgeWorldScript(
  code: WorldCode,
  preload: string,
  options: BridgeOptions,
  frames: boolean,
): string {
  return `(() => { ${topOnly(frames)} ${code.bridge}
const { require, module, process } = world.start(${JSON.stringify(options)});
(function (require, module, exports, process, global) {${preload}
}).call(undefined, require, module, module.exports, process, globalThis);
})()`;
}

function topOnly(frames: boolean): string {
  return frames ? "" : "if (window !== top) return;";
}
