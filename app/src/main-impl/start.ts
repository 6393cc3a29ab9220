/**
 * NAME     start: builds Core and every feature, and then shows the user the app
 * PURPOSE  `boot` loads this module, and with it most of the app, while the first window's page process starts.
 * SCOPE    Exports loadApp and showApp, for `boot`.
 */
import type { FirstWindow } from "#main/overlay/fleet/first-window.ts";
import { isQuietStart } from "#main/shared/build-policy.ts";
import type { Core } from "./core/contract.ts";
import { loadFeatures } from "./core/features.ts";
import type { Startup } from "./core/startup.ts";
import { buildCore } from "./core/wire.ts";
import type { Root } from "./root.ts";
import { buildMainWindow, firstShow } from "./window/main-window.ts";
import { type Features, WIRES } from "./wires.ts";

export interface Wired {
  core: Core;
  /** Lacks the features that are off or failed. */
  features: Partial<Features>;
}

/** Resolves to a function that wires everything at once, so that no event can arrive in between. */
export async function loadApp(
  startup: Startup,
): Promise<(root: Root, first: FirstWindow | null) => Wired> {
  const features = await loadFeatures(WIRES, startup.fail);
  return (root, first) => {
    const core = buildCore(root, first);
    // Its page loads while the features are wired. The end of setup starts the resident otherwise.
    if (!core.state.firstRunPending) core.overlays.fleet.startResident({ awake: isQuietStart() });
    return { core, features: features.start(core) };
  };
}

export async function showApp(core: Core, startup: Startup): Promise<void> {
  await startup.run("wired");
  buildMainWindow(core);
  await startup.run("window");
  await firstShow(core);
  core.state.settled = true;
  await startup.run("home");
}
