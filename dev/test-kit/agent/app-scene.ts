/**
 * NAME     app-scene: the accessibility read of a simulated app
 * PURPOSE  Grounding and lessons are tested on realistic windows without starting a reader.
 * SCOPE    Exports appScene and appLedger, and axTarget for elements that a test makes up.
 */
import { createDesktop } from "#dev/desktop/desktop.ts";
import { readApp } from "#dev/desktop/accessibility.ts";
import type { AppData } from "#dev/desktop/scene.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { normalizeScene, type SceneRecord } from "#main/screen/ax/reader/index.ts";
import type { AxTarget } from "#main/screen/ax/reader/types.ts";

/** Reads the app on the first predefined desktop where it has a window. */
export function appScene(name: string): SceneRecord {
  const isOpen = (app: AppData): boolean =>
    app.name === name && app.windows.some((it) => !it.closed);
  const scene = Object.values(scenes).find((it) => it.apps.some(isOpen));
  const app = scene && readApp(createDesktop(scene), scene.apps.find(isOpen)?.pid);
  if (!app) throw new Error(`no scene shows ${name}`);
  return normalizeScene(sceneDocument(app, { menus: true, allRoles: false, woken: false }));
}

/** For a display at 0, 0 and a screenshot at half its resolution. */
export function appLedger(name: string): SceneLedger {
  const display = { bounds: { x: -1600, y: -200, width: 4400, height: 1200 }, scaleFactor: 2 };
  return buildLedger(appScene(name), { display, resizeScale: 2, cursor: null });
}

/** An element of the front window's read, without a name or a place of its own. */
export const axTarget = (given: Partial<AxTarget>): AxTarget => ({
  token: "",
  role: "",
  subrole: "",
  roleDesc: "",
  label: "",
  value: "",
  help: "",
  enabled: true,
  focused: false,
  selected: false,
  win: 0,
  parent: null,
  nameOf: null,
  path: "",
  key: "",
  bounds: null,
  ...given,
});
