/**
 * NAME     call-apps-lookup: asks the system about the apps that use the microphone
 * PURPOSE  The report of microphone users names processes. The offer and the speakers' names need their apps.
 * SCOPE    createCallAppsLookup, for the Notetaker's wiring
 */
import type { Platform } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { owningAppPid, parseProcessTable, type ProcessRow } from "../ax-speaker/process-table.ts";
import { isWindowsBrowser } from "../call-apps/index.ts";
import { inProcessTree, type MicApp } from "../gates/mic-apps.ts";
import { appIdentity, type AppIdentity, type IdentityServices } from "./app-identity.ts";

/** The speakers are read every second, and the list of processes is slow. */
const OWNER_KEEP_MS = 60_000;
const OWNERS_MAX = 32;

interface Deps extends IdentityServices {
  clock: Pick<Clock, "monotonic">;
  processTable: Platform["apps"]["processTable"];
}

export interface CallAppsLookup {
  /** Each app is looked up once, also if that fails. */
  readonly callAppIdentity: (bundle: string) => Promise<AppIdentity>;
  /** Marks the apps that belong to the app in front: on Windows, a browser's audio process has an id of its own. */
  readonly withFrontTree: (
    apps: readonly MicApp[],
    front: { app: string; pid: number | null },
  ) => Promise<readonly MicApp[]>;
  /** The process of the app that a process belongs to. */
  readonly ownerPidOf: (pid: number) => Promise<number>;
}

export function createCallAppsLookup({ clock, processTable, ...services }: Deps): CallAppsLookup {
  const identities = new Map<string, Promise<AppIdentity>>();
  const owners = new Map<number, { owner: number; at: number }>();

  async function readProcesses(): Promise<ProcessRow[]> {
    const table = await processTable();
    return table.ok ? parseProcessTable(table.text) : [];
  }

  return {
    callAppIdentity(bundle) {
      const found = identities.get(bundle) ?? appIdentity(bundle, services);
      identities.set(bundle, found);
      return found;
    },
    async withFrontTree(apps, front) {
      const { pid } = front;
      const isOther = ({ bundle }: MicApp) =>
        isWindowsBrowser(bundle) && bundle.toLowerCase() !== front.app.toLowerCase();
      if (!pid || !apps.some(isOther)) return apps;
      const rows = await readProcesses();
      return apps.map((app) =>
        isOther(app) ? { ...app, frontTree: inProcessTree(app.pid, pid, rows) } : app,
      );
    },
    async ownerPidOf(pid) {
      const known = owners.get(pid);
      if (known && clock.monotonic() - known.at < OWNER_KEEP_MS) return known.owner;
      const owner = owningAppPid(pid, await readProcesses());
      if (owners.size > OWNERS_MAX) owners.clear();
      owners.set(pid, { owner, at: clock.monotonic() });
      return owner;
    },
  };
}
