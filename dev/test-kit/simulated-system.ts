/**
 * NAME     simulated-system: a simulated operating system for the platform adapters
 * PURPOSE  An adapter's calls start real processes that read and act on a simulated desktop.
 * SCOPE    simulatedSystem, called at the top of a test file
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, onTestFinished } from "vitest";
import type { HelperFault, HelperName } from "#dev/desktop/calls.ts";
import { connectDesktop } from "#dev/desktop/connect.ts";
import type { Desktop } from "#dev/desktop/contract.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { DESKTOP_ADDRESS_ENV } from "#dev/desktop/protocol.ts";
import type { System } from "#dev/desktop/scene.ts";
import { type SceneName, scenes } from "#dev/desktop/scenes.ts";
import { serveDesktop } from "#dev/desktop/serve.ts";
import { installHelpers, standInTool } from "#dev/stand-ins/native-helpers/install.ts";
import { type PlatformDeps, systemIo } from "#main/platform/io.ts";

/** A stand-in starts slower than a real tool, and slower still on a busy machine. */
const PATIENCE = 10;

export interface SimulatedSystem {
  desktop: Desktop;
  /** For `createMacAdapter` or `createWindowsAdapter`. Spread it to override more. */
  io: PlatformDeps;
  /** Sets a helper's fault, from its next start on. */
  fault: (helper: HelperName, fault: HelperFault | null) => Promise<void>;
}

export function simulatedSystem(system: System): (scene?: SceneName) => Promise<SimulatedSystem> {
  let appRoot = "";
  const bin = () => join(appRoot, "native", "bin");
  beforeAll(async () => {
    appRoot = mkdtempSync(join(tmpdir(), "ottervale-system-"));
    await installHelpers(bin());
  });
  afterAll(() => rmSync(appRoot, { recursive: true }));

  return async (scene = "charts") => {
    const desktop = createDesktop(scenes[scene], { system });
    const server = await serveDesktop(desktop);
    onTestFinished(() => server.close());
    const env = { ...process.env, [DESKTOP_ADDRESS_ENV]: server.address };
    const real = systemIo();
    const patient = <Options extends { timeout?: number | undefined }>(options?: Options) => ({
      ...options,
      env,
      ...(options?.timeout ? { timeout: options.timeout * PATIENCE } : {}),
    });
    return {
      desktop,
      io: {
        appRoot,
        resourcesPath: null,
        spawn(program, args, options) {
          const child = real.spawn(standInTool(program, bin()), args, patient(options));
          onTestFinished(() => void child.kill("SIGKILL"));
          return child;
        },
        run: (program, args, options) =>
          real.run(standInTool(program, bin()), args, patient(options)),
        runSync: (program, args, options) =>
          real.runSync(standInTool(program, bin()), args, patient(options)),
      },
      async fault(helper, fault) {
        const desk = await connectDesktop(server.address);
        await desk.call("setFault", helper, fault);
        desk.close();
      },
    };
  };
}
