/**
 * NAME     index: the composition root
 * PURPOSE  Starts the app: its identity, then Core, then every feature, then what the user sees.
 * SCOPE    Exports boot(shell), called by the entry file and by the development shell.
 * NOTES    wires.ts explains how to add a feature.
 */
import { installWebRtcPolicy } from "#main/app/webrtc-policy.ts";
import { readMachineIdAhead } from "#main/platform/machine-id.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { startedByLoginAgent } from "#main/shared/login-agent.ts";
import type { Shell } from "#main/shell/contract.ts";
import { settleIdentity } from "./core/identity.ts";
import { openMoxelWindow, prepareCore } from "./core/prepare.ts";
import { createStartup } from "./core/startup.ts";
import { createRoot, type Root } from "./root.ts";
import type { Wired } from "./start.ts";

const log = createLog("webrtc");

export interface Booted {
  root: Root;
  /** Resolves once every wire has run, before the main window is built. Rejects if Core could not be built. */
  wired: Promise<Wired>;
  /** Resolves once start-up has shown the user the app. */
  home: Promise<void>;
  /** One line for each wire or start-up task that has failed so far. */
  failures: readonly string[];
}

/**
 * Resolves without waiting for the shell to be ready, because the shell only becomes ready after the entry file has
 * finished. Returns null when another instance is running; that instance comes to the front.
 */
export async function boot(shell: Shell): Promise<Booted | null> {
  const { app } = shell;
  const identity = settleIdentity(app);
  if (!app.requestSingleInstanceLock({ unasked: startedByLoginAgent() })) {
    app.exit(0);
    return null;
  }
  installWebRtcPolicy(app, (error) => log.error("a page was closed:", error));
  const startup = createStartup(systemClock);
  const root = createRoot({ shell, identity, clock: systemClock, onStartup: startup.onStartup });
  prepareCore(root);

  const wired = app.whenReady().then(async (): Promise<Wired> => {
    const firstWindow = openMoxelWindow(root);
    const identified = readMachineIdAhead();
    const { loadApp } = await import("./start.ts");
    const [wireApp] = await Promise.all([loadApp(startup), identified]);
    if (root.quitting()) return NEVER;
    root.tick.start();
    return wireApp(root, firstWindow);
  });
  const home = wired.then(async ({ core }) => (await import("./start.ts")).showApp(core, startup));
  return { root, wired, home, failures: startup.failures };
}

/** The user quit before anything was built. The process is about to exit. */
const NEVER = new Promise<never>(() => undefined);
