/**
 * NAME     run: the program behind every stand-in for a native helper
 * PURPOSE  One bundle is started under each helper's name.
 * SCOPE    node run.mjs NAME ARGUMENTS…; install.ts writes the launchers
 */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { projectRoot } from "#dev/shell/project-root.ts";
import { axInjectText } from "./ax-inject-text.ts";
import { axReader } from "./ax-reader.ts";
import { cuaClick } from "./cua-click.ts";
import { docReader } from "./doc-reader.ts";
import { macInput } from "./mac-input.ts";
import type * as MovieExporter from "./movie-exporter.ts";
import { notchHelper } from "./notch-helper.ts";
import { systemTool, systemTools } from "./system-tools.ts";
import { uiaReader } from "./uia-reader.ts";
import { windowsInput } from "./windows-input.ts";

const helpers = new Map<string, (args: string[]) => Promise<void>>([
  ["ax-reader", axReader],
  ["ax-inject-text", axInjectText],
  ["ottervale-input", macInput],
  ["notch-helper", notchHelper],
  ["doc-reader", docReader],
  ["cua-click", cuaClick],
  ["ottervale-render", movieExporter],
  ["ottervale-uia.exe", uiaReader],
  ["ottervale-input.exe", windowsInput],
  ["cua-click.exe", cuaClick],
  ...systemTools.map((name) => [name, (args: string[]) => systemTool(name, args)] as const),
]);

/** Kept out of this bundle: the browser that it starts would slow every other helper's start. */
async function movieExporter(args: string[]): Promise<void> {
  const program = join(projectRoot(), "dist/dev/stand-ins/native-helpers/movie-exporter.js");
  const exporter: typeof MovieExporter = await import(pathToFileURL(program).href);
  await exporter.movieExporter(args);
}

const [name = "", ...args] = process.argv.slice(2);
const helper = helpers.get(name);
if (!helper) throw new Error(`There is no helper "${name}"`);
await helper(args);
