/**
 * NAME     bridge-scripts: the text that runs at the start of each document, before the page's own
 * PURPOSE  wraps a preload script so that it finds `require("electron")` and nothing of it reaches the page
 * SCOPE    pageWorldScript for the page's world, bridgeWorldScript for the bridge's
 */
import { join } from "node:path";
import { build } from "esbuild";
import type { BridgeOptions } from "./bridge/bridge-world.ts";
import { projectRoot } from "./project-root.ts";

export interface WorldCode {
  page: string;
  bridge: string;
}

let made: Promise<WorldCode> | null = null;

/** Both halves, bundled once a process (some 10 ms). */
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

/** One classic script; `name`: the variable that holds what it exports. */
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

/** `frames`: also in frames inside the page. */
export function pageWorldScript(code: WorldCode, frames: boolean): string {
  return `(() => { ${topOnly(frames)} ${code.page}\nworld.start(); })()`;
}

/** `preload`: the script's text. */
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
