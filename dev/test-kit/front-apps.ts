/**
 * NAME     front-apps: tracks the front app of a desktop that a test controls
 * SCOPE    createTestFrontApps
 */
import { createFrontApps, type FrontApps } from "#main/screen/ax/front-apps.ts";

const OWN_ID = "com.ottervale";

export interface TestFrontApps {
  readonly frontApps: FrontApps;
  /** Sends the system's notification. */
  readonly comesForward: (app: unknown) => void;
}

/** `front` is what the reader finds at first, and `behind` the app whose window lies behind ours. */
export function createTestFrontApps({
  front = async () => null,
  behind = null,
}: {
  front?: () => Promise<{ app: string; pid: number } | null>;
  behind?: { id: string; pid: number } | null;
} = {}): TestFrontApps {
  let tell = (_info: unknown) => {};
  const frontApps = createFrontApps({
    reader: {
      async readFront() {
        const app = await front();
        const found = { available: true, granted: true, appName: "" };
        return { ...found, app: app?.app ?? "", pid: app?.pid ?? null };
      },
    },
    platform: () => ({
      id: "mac",
      overlay: {
        onWorkspace(_name, listener) {
          tell = (info) => listener({}, info);
          return 1;
        },
      },
      apps: {
        ownIds: () => [OWN_ID],
        script: async () => ({ stdout: behind ? JSON.stringify(behind) : "", stderr: "" }),
      },
    }),
  });
  frontApps.watch();
  void frontApps.findLast();
  return { frontApps, comesForward: (app) => tell({ NSWorkspaceApplicationKey: app }) };
}
