/**
 * NAME     start-up.bench: the time from a launch until Moxel is on the screen
 * PURPOSE  The app should add at most half to what the shell needs for an empty page.
 * SCOPE    npm run bench -- start-up
 * NOTES    Wall time, because the work is spread over many processes. Only the ratio means anything on a busy machine.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterAll, describe } from "vitest";
import { finishSetup } from "#dev/driver/launch.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { measured } from "./measured.ts";

const data = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
finishSetup(data);
afterAll(() => rmSync(data, { recursive: true, force: true }));

async function start(side: "mac" | "windows" | "empty"): Promise<number> {
  const program = join(projectRoot(), "dist/dev/bench/start-child.js");
  const { stdout } = await promisify(execFile)(process.execPath, [program, side, data]);
  return Number(/^ready (.*)$/m.exec(stdout)?.[1]);
}

describe("start-up, in wall time", () => {
  measured("limit: an empty page", () => start("empty"));
  measured("until Moxel appears on a Mac, within 1.5 ×", () => start("mac"));
  measured("until Moxel appears on Windows, within 1.5 ×", () => start("windows"));
});
