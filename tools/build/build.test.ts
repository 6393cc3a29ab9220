import { execFile, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { expect, onTestFinished, test } from "vitest";

const BUILD = join(import.meta.dirname, "../build.mjs");
const MINIMAL = {
  "package.json": '{ "type": "module" }',
  "app/src/main/index.ts": 'await import("../main-impl/index.ts");',
  "app/src/main-impl/index.ts": "export {};",
  "dev/tool.ts": "export {};",
};

/** Writes a small project. Returns its folder and a function that runs Node in it. */
function project(files: Record<string, string>) {
  const root = mkdtempSync(join(tmpdir(), "ottervale build "));
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  for (const [file, text] of Object.entries({ ...MINIMAL, ...files })) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), text);
  }
  const node = (...args: string[]) =>
    spawnSync(process.execPath, args, { cwd: root, encoding: "utf8" });
  return { root, node };
}

test("the build fails when an emitted import names no file", () => {
  const { root, node } = project({ "dev/tool.ts": 'import "#main/gone.ts";' });
  const { status, stderr } = node(BUILD);
  expect(stderr).toContain("dev/tool.ts imports ../src/gone.js");
  expect(status).toBe(1);
  expect(existsSync(join(root, "dist"))).toBe(false);
});

test.each([
  { name: "the release bundle", flags: ["--release"], entry: "dist/src/main/index.js" },
  { name: "the file-by-file build", flags: [], entry: "dist/src/main-impl/index.js" },
])("$name finds a module's data files and worker, and skips a feature that is off", (build) => {
  const { node } = project({
    "app/src/main-impl/index.ts": `
      await import("../notes/deep/notes.ts");
      if (process.env.EDITING_ON) await import("../editing/editor.ts");`,
    "app/src/editing/editor.ts": 'import "a-package-that-is-not-installed";',
    "app/src/notes/deep/notes.ts": `
      import { readFileSync } from "node:fs";
      import { join } from "node:path";
      import { Worker } from "node:worker_threads";
      console.log(readFileSync(join(import.meta.dirname, "a.txt"), "utf8"));
      new Worker(new URL("../search.ts", import.meta.url)).on("message", console.log);`,
    "app/src/notes/deep/a.txt": "beside the module",
    "app/src/notes/search.ts": `
      import { readFileSync } from "node:fs";
      import { parentPort } from "node:worker_threads";
      parentPort.postMessage(readFileSync(new URL("b.txt", import.meta.url), "utf8"));`,
    "app/src/notes/b.txt": "beside the worker",
  });
  expect(node(BUILD, ...build.flags)).toMatchObject({ status: 0 });
  expect(node(build.entry)).toMatchObject({
    stdout: "beside the module\nbeside the worker\n",
    status: 0,
  });
});

test("builds can run at once, and leave nothing else behind", async () => {
  const { root } = project({});
  const build = () => promisify(execFile)(process.execPath, [BUILD], { cwd: root });
  await Promise.all([build(), build(), build()]);
  expect(readdirSync(root)).toEqual(["app", "dev", "dist", "package.json"]);
});

test.runIf(process.platform === "linux")(
  "a new build has its helpers at once, since a running app may need them",
  () => {
    const { root, node } = project({
      "dev/stand-ins/native-helpers/install.ts": `
        import { cp } from "node:fs/promises";
        export const ensureHelpers = (bin: string) => cp("package.json", bin + "/reader");`,
    });
    expect(node(BUILD)).toMatchObject({ status: 0 });
    expect(existsSync(join(root, "dist/native/bin/reader"))).toBe(true);
  },
);
