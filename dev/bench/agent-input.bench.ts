/**
 * NAME     agent-input.bench: how soon all input ends after a Stop
 * PURPOSE  The user must feel that the computer is theirs again at once.
 * SCOPE    npm run bench -- agent-input
 * NOTES    The helper is a stand-in in a process of its own, which the Stop must reach in the middle of a drag.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, describe } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { DESKTOP_ADDRESS_ENV } from "#dev/desktop/protocol.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { serveDesktop } from "#dev/desktop/serve.ts";
import { installHelpers } from "#dev/stand-ins/native-helpers/install.ts";
import { clickBinaryPath } from "#main/agents/cua/input-helper/binary-path.ts";
import { createInputHelper } from "#main/agents/cua/input-helper/index.ts";
import { systemIo } from "#main/platform/io.ts";
import { measured } from "./measured.ts";

const PID = 5_000_588;
const appRoot = mkdtempSync(join(tmpdir(), "agent-input-"));
await installHelpers(join(appRoot, "native", "bin"));
afterAll(() => rmSync(appRoot, { recursive: true }));

describe("from a Stop to the last input, within 100 ms", () => {
  for (const system of ["mac", "windows"] as const) {
    measured(`a drag on ${system}`, async () => {
      const desktop = createDesktop(scenes.morning, { system });
      const server = await serveDesktop(desktop);
      process.env[DESKTOP_ADDRESS_ENV] = server.address;
      const io = systemIo({ appRoot, resourcesPath: null, verifyHash: () => true });
      const helper = createInputHelper({
        system,
        io,
        binaryPath: clickBinaryPath(system, io),
        isArmed: () => true,
        ownWindows: () => [],
        systemWindows: () => [],
        readFocusedField: async () => null,
        textInput: () => {
          throw new Error("nothing is typed");
        },
      });
      const stop = new AbortController();
      let stoppedAt = 0;
      let lastInputAt = 0;
      desktop.on(({ is }) => {
        lastInputAt = performance.now();
        if (is !== "press") return;
        stoppedAt = lastInputAt;
        stop.abort();
      });
      const [from, to] = [
        { x: -1000, y: 300 },
        { x: -600, y: 500 },
      ];
      const ended = await helper.drag({ from, to, hid: true, pid: PID, signal: stop.signal });
      await server.close();
      if (ended.ok || stoppedAt === 0) throw new Error("The drag was not stopped.");
      return lastInputAt - stoppedAt;
    });
  }
});
