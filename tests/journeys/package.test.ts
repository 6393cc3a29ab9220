import { execFileSync, spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createNativeIntegrity } from "#main/services/security/native-integrity.ts";
import config, { SHIPPED } from "../../tools/package/config.mjs";
import { pinHelpers } from "../../tools/package/pins.mjs";

// An installer can be built only on its own system, but its contents can be laid out and started
// anywhere.
const project = fileURLToPath(new URL("../../", import.meta.url));
const scratch = mkdtempSync(join(tmpdir(), "ottervale-package-"));
const installed = join(scratch, "app");

beforeAll(() => {
  execFileSync(process.execPath, ["tools/build.mjs", "--release", `--out=${installed}`], {
    cwd: project,
  });
  expect(SHIPPED).toEqual(expect.arrayContaining(readdirSync(installed)));
  const manifest: object = JSON.parse(readFileSync(join(project, "package.json"), "utf8"));
  writeFileSync(
    join(installed, "package.json"),
    JSON.stringify({ ...manifest, ...config.extraMetadata }),
  );
  const ours = ["ls", "--omit=dev", "--all", "--parseable"];
  const folders = execFileSync("npm", ours, { cwd: project, encoding: "utf8" }).trim().split("\n");
  for (const folder of folders.slice(1)) {
    const link = join(installed, relative(project, folder));
    mkdirSync(dirname(link), { recursive: true });
    if (!existsSync(link)) symlinkSync(folder, link);
  }
});
afterAll(() => rmSync(scratch, { recursive: true, force: true, maxRetries: 5 }));

/** Runs in a separate process, so that the project cannot supply a missing file or package. */
const START = `
  const [shell, people, app] = await Promise.all(process.argv.slice(1, 4).map((file) => import(file)));
  const [root, data] = process.argv.slice(4);
  const dev = await shell.createShell({ data, root, deferReady: true, log() {}, exited: (code) => process.exit(code) });
  const { home } = await app.boot(dev.shell);
  dev.becomeReady();
  await home;
  const settings = await people.createPerson(dev).evaluate("index.html", "ov.settingsGet()");
  console.log("the skin is", settings.moxelSkin);
  dev.shell.app.quit();
`;

test("the app starts from the packaged files alone, and its window responds", () => {
  expect(existsSync(join(installed, config.extraMetadata.main))).toBe(true);
  const shell = ["shell/index.js", "driver/person.js"].map((file) =>
    join(project, "dist/dev", file),
  );
  const app = join(installed, "src/main/boot.js");
  const data = join(scratch, "data");
  const { stdout, stderr } = spawnSync(
    process.execPath,
    ["--input-type=module", "--eval", START, ...shell, app, installed, data],
    { encoding: "utf8" },
  );
  expect(stdout).toContain("the skin is turquoise");
  expect(stderr).not.toMatch(/\[start-up\]|Cannot find/);
});

test.each([
  { of: "packages that are bundled into pages", text: /^three [\d.]+ \(MIT\)[^]+Permission is/m },
  { of: "libraries inside the programs of packages", text: /libvips.*LGPL/ },
])("the licences of $of are packaged", ({ text }) => {
  expect(readFileSync(join(installed, "renderer/THIRD-PARTY.txt"), "utf8")).toMatch(text);
});

test("every file that the code loads relative to itself is packaged", () => {
  const source = join(project, "app/src");
  const named = readdirSync(source, { recursive: true, encoding: "utf8" })
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .flatMap((file) => [
      ...readFileSync(join(source, file), "utf8").matchAll(/\binApp\(\s*"([^"]+)"/g),
    ])
    .map(([, folder]) => folder);
  expect(named).toContain("renderer");
  const known = [...SHIPPED, "dev"]; // only a development run looks for "dev"
  expect([...new Set(named)].filter((folder) => !known.includes(folder ?? ""))).toEqual([]);
});

test.each([
  { platform: "win32", helper: "native/bin/win32-x64/ottervale-input.exe" },
  { platform: "darwin", helper: "native/bin/ax-reader" },
  { platform: "darwin", helper: "native/build/Release/mac_overlay.node" },
])("a packaged app on $platform starts $helper as it was packaged, and no other", (o) => {
  const built = join(scratch, "pinned");
  const helper = join(built, o.helper);
  mkdirSync(join(built, "src"), { recursive: true });
  mkdirSync(dirname(helper), { recursive: true });
  writeFileSync(helper, "as packaged");
  pinHelpers(built);
  const gate = createNativeIntegrity({
    platform: o.platform,
    arch: "arm64",
    execPath: "/Applications/Ottervale.app/Contents/MacOS/Ottervale",
    pinsFolder: join(built, "src"),
    packaged: () => true,
    run: () => ({ status: 0, stderr: "Signature=adhoc" }),
    identity: (path) => readFileSync(path, "utf8"),
    readFile: (path) => readFileSync(path),
  });
  expect(gate.verify(helper)).toBe(true);
  writeFileSync(helper, "another's");
  expect(gate.verify(helper)).toBe(false);
});
