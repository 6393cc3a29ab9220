import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";

const MAC_PROGRAM = "Ottervale.app/Contents/MacOS/Ottervale";

test.each([
  { platform: "win32", program: "Ottervale.exe" },
  { platform: "darwin", program: MAC_PROGRAM },
])(
  "Ctrl+C, even twice while the app starts, has it quit in order ($platform)",
  async (on) => {
    const folder = mkdtempSync(join(tmpdir(), "ottervale stop "));
    const file = (name: string) => join(folder, name);
    const script = (name: string, text: string) => {
      mkdirSync(dirname(file(name)), { recursive: true });
      writeFileSync(file(name), `#!/bin/sh\n${text}\n`, { mode: 0o755 });
    };
    // Windows tells Electron nothing of the terminal's keys. On a Mac, it quits at the first signal and dies at the second.
    writeFileSync(
      file("electron.cjs"),
      `const { writeFileSync } = require("node:fs");
    const Module = require("node:module");
    const load = Module._load;
    Module._load = (name, ...rest) => (name === "electron" ? { app: {} } : load(name, ...rest));
    const quit = () => setTimeout(() => {
      writeFileSync(${JSON.stringify(file("saved"))}, "");
      process.exit(0);
    }, 1500);
    process.on("SIGINT", () => {});
    process.once("SIGTERM", quit);
    process.on("SIGUSR2", quit);
    require(process.argv[3]);
    setTimeout(() => {}, 60_000);`,
    );
    script(on.program, `exec "${process.execPath}" "${file("electron.cjs")}" "$@"`);
    // Closes the windows of the program with this id. At first, it has none.
    script(
      "taskkill",
      `[ "$1" = /pid ] && [ -e "${file("asked")}" ] && kill -USR2 "$2"; touch "${file("asked")}"`,
    );
    // The system looks through a new app before it starts it.
    script(
      "open",
      `while [ "$1" != --args ]; do shift; done; shift
    touch "${file("begun")}"; sleep 1
    OTTERVALE_STATUS_FILE="$OTTERVALE_STATUS_FILE" "${file(MAC_PROGRAM)}" "$@"`,
    );
    writeFileSync(
      file("start.mjs"),
      `import { runElectron } from ${JSON.stringify(join(import.meta.dirname, "electron.mjs"))};
    import { writeFileSync } from "node:fs";
    process.on("SIGINT", () => undefined); // as tools/start.mjs does
    const program = ${JSON.stringify(file(on.program))};
    const ended = runElectron({ program, args: [], env: process.env, platform: "${on.platform}" });
    writeFileSync(${JSON.stringify(file("runs"))}, "");
    await ended;
    process.exit(0);`,
    );
    const start = spawn(process.execPath, [file("start.mjs")], {
      env: { PATH: `${folder}:/usr/bin:/bin` },
      stdio: "inherit",
    });
    onTestFinished(() => {
      start.kill("SIGKILL");
      rmSync(folder, { recursive: true, force: true });
    });
    await vi.waitUntil(() => existsSync(file("runs")), { timeout: 20_000 });
    const ended = once(start, "exit");
    start.kill("SIGINT");
    setTimeout(() => start.kill("SIGINT"), 1200);
    await ended;
    expect(existsSync(file("saved"))).toBe(true);
  },
  40_000,
);
