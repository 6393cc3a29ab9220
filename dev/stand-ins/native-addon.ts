/**
 * NAME     native-addon: puts a JavaScript object where the app loads a native addon of macOS
 * PURPOSE  The app loads its addons by path, as in production.
 * SCOPE    offerAddon, for the stand-ins of this run. Call it before the app boots.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { inApp } from "#main/shared/paths.ts";

export function offerAddon(name: string, addon: object): void {
  const key = `ottervale.${name}`;
  Reflect.set(globalThis, Symbol.for(key), addon);
  const folder = inApp("native", "build", "Release", `${name}.node`);
  if (existsSync(join(folder, "package.json"))) return; // another run may be loading it
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    join(folder, "index.cjs"),
    `module.exports = globalThis[Symbol.for("${key}")];
if (!module.exports) throw new Error("this run has no such addon");\n`,
  );
  writeFileSync(join(folder, "package.json"), '{ "main": "index.cjs" }\n');
}
