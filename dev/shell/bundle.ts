/**
 * NAME     bundle: loads the bundled main process
 * PURPOSE  The development shell runs the same files as Electron does.
 * SCOPE    Exports loadBundle.
 * NOTES    The bundle has its own copy of every app module: it shares no module state with what dev/ imports.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type * as Main from "#main/main-impl/index.ts";
import { projectRoot } from "./project-root.ts";

/** Returns `boot`, and the folder of the built app that it runs from. */
export async function loadBundle({ withHelpers }: { withHelpers: boolean }) {
  const built = join(projectRoot(), "dist");
  const root = withHelpers ? built : copyWithoutHelpers(built);
  const { boot }: typeof Main = await import(pathToFileURL(join(root, "src/main/boot.js")).href);
  return { root, boot };
}

/** Other runs install the helpers' stand-ins into the shared build. The copy stays in the project to find its packages. */
function copyWithoutHelpers(built: string): string {
  const cache = join(projectRoot(), ".cache");
  mkdirSync(cache, { recursive: true });
  const copy = mkdtempSync(join(cache, "no-helpers-"));
  process.once("exit", () => rmSync(copy, { recursive: true, force: true }));
  const filter = (path: string) => path !== join(built, "native") && !path.endsWith(".map");
  cpSync(built, copy, { recursive: true, filter });
  return copy;
}
