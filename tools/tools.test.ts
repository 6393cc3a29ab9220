import { posix, win32 } from "node:path";
import { expect, test } from "vitest";
import { outputSpecifier, resolveImport, toProjectPath } from "./build/paths.mjs";
import { findChromium } from "./find-chromium.mjs";
import { takeOverCommand } from "./setup.mjs";
import { skippedTests } from "./test-needs.mjs";

const SYSTEMS = [
  { system: "Windows", path: win32, root: "C:\\Users\\Ada Byron\\ottervale" },
  { system: "POSIX", path: posix, root: "/home/ada/ottervale" },
];
const IMPORTS = [
  { importer: "app/src/tts/index.ts", source: "./managed.ts", built: "./managed.js" },
  { importer: "app/src/tts/ipc/a.ts", source: "../gates/b.ts", built: "../gates/b.js" },
  { importer: "app/src/tts/a.ts", source: "#page/lib/b.ts", built: "../../renderer/lib/b.js" },
  { importer: "dev/shell/run.ts", source: "#main/shared/b.ts", built: "../../src/shared/b.js" },
];

test.each(SYSTEMS.flatMap((system) => IMPORTS.map((one) => ({ ...system, ...one }))))(
  "on $system, $source in $importer becomes $built",
  ({ path, root, importer, source, built }) => {
    const from = toProjectPath(root, path.join(root, importer), path);
    expect(outputSpecifier(from, resolveImport(source, from))).toBe(built);
  },
);

test.each([
  {
    platform: "win32",
    env: { "ProgramFiles(x86)": "C:\\Program Files (x86)" },
    installed: "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
  },
  {
    platform: "darwin",
    env: { HOME: "/Users/ada" },
    installed: "/Users/ada/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  },
  { platform: "linux", env: { OTTERVALE_CHROMIUM: "/opt/mine" }, installed: "/opt/mine" },
  { platform: "win32", env: {}, installed: null },
])("findChromium on $platform returns $installed", ({ platform, env, installed }) => {
  expect(findChromium({ platform, env, exists: (path) => path === installed })).toBe(installed);
});

test("what `sudo npm start` has made is to be taken over", () => {
  expect(takeOverCommand((folder) => !folder.endsWith("dist"))).toContain("sudo chown -R");
  expect(takeOverCommand(() => true)).toBeNull();
});

test.each([
  {
    need: "browser",
    skipped: ["dev/shell/shell.test.ts", "tests/journeys/quit.test.ts"],
    runs: "dev/shell/pixels.test.ts",
  },
  {
    need: "posix",
    skipped: [
      "app/src/services/gateway/metering.test.ts", // makes links through an import
      "app/src/platform/windows/video/media.test.ts", // lists /proc/self/fd
      "app/src/editing/catalog/final-cut/final-cut.test.ts",
      "app/src/editing/resolve/finish/finish.test.ts", // runs Python in /usr/bin
    ],
    runs: "app/src/services/gateway/client.test.ts",
  },
  {
    need: "ffmpeg",
    skipped: ["dev/test-kit/video/footage.test.ts", "tests/journeys/video-edit.test.ts"],
    runs: "tests/journeys/quit.test.ts",
  },
] as const)("without $need, tests that use it through an import are skipped", (row) => {
  const files = skippedTests([row.need]).flatMap((group) => group.files);
  expect(files).toEqual(expect.arrayContaining([...row.skipped]));
  expect(files).not.toContain(row.runs);
});
