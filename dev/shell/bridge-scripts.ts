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
  return (made ??= Promise.all([bundle("page-world"), bundle("bridge-world")]).then(
    ([page, bridge]) => ({ page, bridge }),
  ));
}

async function bundle(name: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [join(projectRoot(), "dev/shell/bridge", `${name}.ts`)],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "world",
    target: "chrome140",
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
