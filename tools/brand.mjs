// `npm run brand`: a copy of the desktop shell's runtime under Ottervale's own name, in .cache/runtime. The system takes an
// app's name in menus, permission questions and the keychain from its files, not from the code it runs.
import { spawnSync } from "node:child_process";
import { cpSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join, sep } from "node:path";
import { pathToFileURL } from "node:url";
import { ROOT } from "./setup.mjs";

const NAME = "Ottervale";
const BUNDLE_ID = "app.ottervale.development";

/** Answers the program to start, making the copy when there is none of this version. */
export function brandedRuntime() {
  const require = createRequire(import.meta.url);
  const { version } = require("electron/package.json");
  const folder = join(ROOT, ".cache/runtime", version);
  const program =
    process.platform === "darwin"
      ? join(folder, `${NAME}.app/Contents/MacOS/${NAME}`)
      : join(folder, `${NAME}.exe`);
  if (existsSync(program)) return program;

  const original = require("electron"); // its path; fetched first if it is not there
  const fresh = `${folder}.new`;
  rmSync(fresh, { recursive: true, force: true });
  if (process.platform === "darwin") copyForMac(original, fresh);
  else copyForWindows(original, fresh);
  rmSync(folder, { recursive: true, force: true });
  renameSync(fresh, folder);
  return program;
}

function copyForMac(original, folder) {
  const bundle = original.slice(0, original.indexOf(`.app${sep}`) + 4);
  const app = join(folder, `${NAME}.app`);
  cpSync(bundle, app, { recursive: true, verbatimSymlinks: true });
  renameSync(join(app, "Contents/MacOS/Electron"), join(app, "Contents/MacOS", NAME));
  const list = join(app, "Contents/Info.plist");
  const names = {
    CFBundleExecutable: NAME,
    CFBundleName: NAME,
    CFBundleDisplayName: NAME,
    CFBundleIdentifier: BUNDLE_ID,
  };
  writeFileSync(list, renamed(readFileSync(list, "utf8"), names));
  // the changed list broke the seal, and the system runs nothing with a broken one
  spawnSync("codesign", ["--force", "--deep", "--sign", "-", app], { stdio: "inherit" });
}

export function renamed(list, names) {
  return Object.entries(names).reduce(
    (text, [key, name]) =>
      text.replace(
        new RegExp(`(<key>${key}</key>\\s*<string>)[^<]*(</string>)`),
        (_all, before, after) => before + name + after,
      ),
    list,
  );
}

function copyForWindows(original, folder) {
  cpSync(dirname(original), folder, { recursive: true });
  renameSync(join(folder, "electron.exe"), join(folder, `${NAME}.exe`));
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) console.log(brandedRuntime());
