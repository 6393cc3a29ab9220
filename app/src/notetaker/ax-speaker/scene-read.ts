/**
 * NAME     scene-read: reads the windows of the call app that uses the microphone
 * PURPOSE  They show who is speaking, and where each participant's tile is.
 * SCOPE    createSceneRead, for the wiring of the call watch
 */
import type { AxScene, AxTarget, AxWindow } from "#main/screen/ax/reader/types.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { classifyMicApp, isTeams } from "../call-apps/index.ts";
import type { MicApp } from "../gates/mic-apps.ts";
import { showsCall } from "./teams.ts";

interface Deps {
  micApps: () => readonly MicApp[];
  /** The app of a process. Only that has windows. */
  ownerPidOf: (pid: number) => Promise<number>;
  axNameRead: (pid: number) => Promise<AxScene>;
}

export interface SceneRead {
  /** Resolves null if no supported call is on, or its windows may not be read. */
  readonly read: () => Promise<readonly AxTarget[] | null>;
  /** Where the last read found the call's window; null for a window with another title, such as a chat. */
  readonly windowBounds: (title: string) => Box | null;
}

export function createSceneRead({ micApps, ownerPidOf, axNameRead }: Deps): SceneRead {
  let callWindow: AxWindow | null = null;
  return {
    async read() {
      const app = micApps().find((one) => isTeams(classifyMicApp(one).appBundle));
      if (!app?.pid) {
        callWindow = null;
        return null;
      }
      const scene = await axNameRead(await ownerPidOf(app.pid));
      if (scene.available) callWindow = findCallWindow(scene, callWindow); // a failed read tells nothing
      return scene.granted ? scene.targets : null;
    },
    windowBounds: (title) => (callWindow?.title === title ? callWindow.bounds : null),
  };
}

/** While nobody speaks, the window that showed the call before is still the call's. */
function findCallWindow(
  { granted, windows, targets }: AxScene,
  before: AxWindow | null,
): AxWindow | null {
  if (!granted) return null;
  const calls = new Set(targets.filter(showsCall).map(({ win }) => win));
  const shown = windows.find(({ index }) => calls.has(index));
  return shown ?? windows.find(({ title }) => title === before?.title) ?? null;
}
