/**
 * NAME     index: the composition root
 * PURPOSE  Starts the app: its identity, then Core, then every feature, then what the user sees.
 * SCOPE    Exports boot(shell), called by the entry file and by the development shell.
 * NOTES    wires.ts explains how to add a feature.
 */
import { installWebRtcPolicy } from "#main/app/webrtc-policy.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { startedByLoginAgent } from "#main/shared/login-agent.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { Core } from "./core/contract.ts";
import { loadFeatures } from "./core/features.ts";
import { settleIdentity } from "./core/identity.ts";
import { createStartup, type Startup } from "./core/startup.ts";
import { buildCore, prepareCore } from "./core/wire.ts";
import { createRoot, type Root } from "./root.ts";
import { buildMainWindow, firstShow } from "./window/main-window.ts";
import { type Features, WIRES } from "./wires.ts";

const log = createLog("webrtc");

export interface Wired {
  core: Core;
  /** Lacks the features that are off or failed. */
  features: Partial<Features>;
}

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
  const features = await loadFeatures(WIRES, root, startup.fail);

  const wired = app.whenReady().then((): Wired => {
    root.tick.start();
    const core = buildCore(root);
    return { core, features: features.start(core) };
  });
  const home = wired.then(({ core }) => showApp(core, startup));
  return { root, wired, home, failures: startup.failures };
}

async function showApp(core: Core, startup: Startup): Promise<void> {
  await startup.run("wired");
  buildMainWindow(core);
  await startup.run("window");
  await firstShow(core);
  core.state.settled = true;
  await startup.run("home");
}
