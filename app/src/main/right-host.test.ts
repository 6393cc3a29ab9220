import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { hostVerdict, restartWithWindow } from "./right-host.ts";

const AS_SCRIPT_HOST = { ELECTRON_RUN_AS_NODE: "1" };

test.each([
  { executable: "/dist/electron", env: {}, verdict: "unbranded" },
  { executable: "C:\\shell\\Electron.exe", env: AS_SCRIPT_HOST, verdict: "unbranded" },
  { executable: "/Applications/Ottervale.app/Contents/MacOS/Ottervale", env: {}, verdict: "right" },
  { executable: "C:\\Ottervale\\Ottervale.exe", env: AS_SCRIPT_HOST, verdict: "script-host" },
  // Started from an editor's terminal, whose variable a packaged build ignores.
  {
    executable: "C:\\Ottervale\\Ottervale.exe",
    env: AS_SCRIPT_HOST,
    type: "browser",
    verdict: "right",
  },
])("$executable ($type) is $verdict", ({ executable, env, type, verdict }) => {
  expect(hostVerdict(executable, env, type)).toBe(verdict);
});

test("a restart drops the script-host variable and returns the child's exit code", () => {
  const folder = mkdtempSync(join(tmpdir(), "right-host-"));
  const program = join(folder, "ottervale");
  writeFileSync(
    program,
    `#!${process.execPath}
const seen = [process.argv.at(-1), process.env.ELECTRON_RUN_AS_NODE, process.env.KEPT];
process.exit(seen.join() === "--flag,,yes" ? 7 : 1);`,
  );
  chmodSync(program, 0o755);
  const env = { ...AS_SCRIPT_HOST, KEPT: "yes" };
  expect(restartWithWindow(program, ["--flag"], env)).toBe(7);

  const said = vi.spyOn(console, "error").mockImplementation(() => {});
  expect(restartWithWindow(join(folder, "gone"), [], env)).toBe(1);
  expect(said.mock.lastCall?.[0]).toContain("ELECTRON_RUN_AS_NODE");
  rmSync(folder, { recursive: true });
});
