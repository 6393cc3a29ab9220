// Finds the test files that cannot run on this computer. What a file needs is read from its source and from the development
// code that it imports, so that no list of files has to be maintained.
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { resolveImport, toProjectPath } from "./build/paths.mjs";
import { findChromium } from "./find-chromium.mjs";
import { ROOT } from "./setup.mjs";

const JOURNEY = /^tests\/journeys\//;
const NEEDS = {
  browser: {
    reason: "they need Chromium, Chrome or Edge (install one, or set OTTERVALE_CHROMIUM)",
    isMet: () => findChromium() !== null,
    appliesTo: (file) =>
      JOURNEY.test(file) ||
      file.endsWith(".chromium.test.ts") ||
      /startBrowser\(|chromium\.launch\(/.test(withDevImports(file)),
  },
  posix: {
    reason:
      "they need a Mac or Linux: for shell scripts as stand-ins, file modes, symbolic links, or an app or paths of these systems",
    isMet: () => process.platform !== "win32",
    appliesTo: (file) =>
      JOURNEY.test(file) ||
      /#!\/bin\/sh|Final Cut Pro\.app/.test(withDevImports(file)) ||
      /\b(ulimit|mkfifo|chmod|symlink)(Sync)?\b|\b0o[0-7]{3}\b|"\/(proc|usr\/bin)\//.test(
        withTestHelpers(file),
      ),
  },
  ffmpeg: program("ffmpeg", /(ffmpeg|ffprobe)"/),
  xmllint: program("xmllint", /xmllint"/),
  voice: program("espeak-ng", /execFileSync\(\s*"espeak-ng"|\bintoMicrophone\(/),
};

/** `mention` finds the program in the source of a test or its helpers. */
function program(name, mention) {
  return {
    reason: `they run ${name}, which is not installed`,
    isMet: () => !spawnSync(name, ["--version"]).error,
    appliesTo: (file) => mention.test(withTestHelpers(file)),
  };
}

/** Returns the files to skip, grouped by reason. `unmet` names the needs that this computer does not meet. */
export function skippedTests(unmet = Object.keys(NEEDS).filter((name) => !NEEDS[name].isMet())) {
  const remaining = new Set(unmet.length === 0 ? [] : testFiles());
  return unmet.flatMap((name) => {
    const { reason, appliesTo } = NEEDS[name];
    const files = [...remaining].filter(appliesTo);
    for (const file of files) remaining.delete(file);
    return files.length === 0 ? [] : [{ reason, files }];
  });
}

function testFiles() {
  return ["app", "dev", "tests", "tools"]
    .flatMap((folder) =>
      readdirSync(join(ROOT, folder), { recursive: true }).map((name) =>
        toProjectPath(ROOT, join(ROOT, folder, name)),
      ),
    )
    .filter((file) => file.endsWith(".test.ts"));
}

/** Returns the source of a file and of all that it imports, directly or not, from outside app/. */
function withDevImports(file) {
  return withImports(file, /^(?!app\/)/);
}

/** The same with the tests' own helpers alone. A stand-in, such as the gateway, does without a program that is missing. */
function withTestHelpers(file) {
  return withImports(file, /^(dev\/test-kit|tests\/journeys)\/(?!journey\.ts)/);
}

function withImports(file, followed) {
  const files = new Set([file]);
  for (const importer of files)
    for (const imported of importsOf(importer)) if (followed.test(imported)) files.add(imported);
  return [...files].map(read).join("\n");
}

const sources = new Map();
function read(file) {
  if (!sources.has(file)) sources.set(file, readFileSync(join(ROOT, file), "utf8"));
  return sources.get(file);
}

const imports = new Map();
function importsOf(file) {
  if (!imports.has(file)) {
    const found = read(file).matchAll(/^import (?!type)[^;]*"([.#].+)";/gm);
    const files = Array.from(found, ([, specifier]) => resolveImport(specifier, file));
    imports.set(
      file,
      files.filter((imported) => existsSync(join(ROOT, imported))),
    );
  }
  return imports.get(file);
}
