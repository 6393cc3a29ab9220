/**
 * NAME     on-desktop: boots the whole app in this process, over a simulated desktop
 * PURPOSE  A preview can show what the app's own services read and type, on either system.
 * SCOPE    bootOnDesktop, once per process.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { PowerEvent } from "#dev/desktop/contract.ts";
import { openDesktop } from "#dev/desktop/port.ts";
import { finishSetup } from "#dev/driver/launch.ts";
import { createShell } from "#dev/shell/index.ts";
import { boot } from "#main/main-impl/index.ts";
import { inApp } from "#main/shared/paths.ts";

/** `system` is "windows"; anything else means macOS. */
export async function bootOnDesktop(scene: string, system = "mac") {
  const isWindows = system === "windows";
  const platform = isWindows ? "win32" : "darwin";
  const data = mkdtempSync(join(tmpdir(), "ottervale-sheet-"));
  finishSetup(data);
  const helpers = inApp("native", "bin");
  process.env["OTTERVALE_PLATFORM"] = platform;
  process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
  const desk = await openDesktop({ scene, system: isWindows ? "windows" : "mac", helpers });
  const dev = await createShell({ data, desktop: desk.port, platform, log: () => {} });
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("Another copy of the app runs.");
  await booted.home;
  const { core, features } = await booted.wired;
  const { screen, state } = core;
  state.win?.hide();
  const { desktop } = desk;
  desktop.bringToFront(desktop.state.scene.apps[0]?.pid ?? 0);
  return {
    desktop,
    features,
    /** Sends a power event, as in `power("lock-screen")`. */
    power: (event: PowerEvent) => dev.controls.power(event),
    displays: dev.shell.screen.getAllDisplays(),
    screen,
    core,
    agent: features.agent,
    /** Ends the process too. */
    end: async (): Promise<never> => {
      await dev.stop();
      await desk.close();
      rmSync(data, { recursive: true, force: true, maxRetries: 5 });
      process.exit(0);
    },
  };
}
