/**
 * NAME     scene-read: reads the windows of the call app that uses the microphone
 * PURPOSE  They show who is speaking, and where each participant's tile is.
 * SCOPE    createSceneRead, for the wiring of the call watch
 */
import type { AxScene, AxTarget, AxWindow } from "#main/screen/ax/reader/types.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { classifyMicApp, isTeams } from "../call-apps/index.ts";
import type { MicApp } from "../gates/mic-apps.ts";

interface Deps {
  micApps: () => readonly MicApp[];
  /** The app of a process. Only that has windows. */
  ownerPidOf: (pid: number) => Promise<number>;
  axNameRead: (pid: number) => Promise<AxScene>;
}

export interface SceneRead {
  /** Resolves null if no supported call is on, or its windows may not be read. */
  readonly read: () => Promise<readonly AxTarget[] | null>;
  /** Where the last read found the window with this title. */
  readonly windowBounds: (title: string) => Box | null;
}

export function createSceneRead({ micApps, ownerPidOf, axNameRead }: Deps): SceneRead {
  let windows: readonly AxWindow[] = [];
  return {
    async read() {
      const app = micApps().find((one) => isTeams(classifyMicApp(one).appBundle));
      if (!app?.pid) return null;
      const scene = await axNameRead(await ownerPidOf(app.pid));
      if (scene.available) windows = scene.granted ? scene.windows : []; // a failed read tells nothing
      return scene.granted ? scene.targets : null;
    },
    windowBounds: (title) => windows.find((it) => it.title === title)?.bounds ?? null,
  };
}
