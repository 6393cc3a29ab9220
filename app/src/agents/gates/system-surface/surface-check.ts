/**
 * NAME     surface-check: the screen lane's check for system surfaces before each step
 * PURPOSE  A panel may have appeared since the run's last screenshot.
 * SCOPE    Exports makeSurfaceCheck. The caller supplies the reads.
 * NOTES    Reading every element of every window is slow, so it happens only when the window list shows a sheet.
 */
import { axSheetsOf } from "./ax-sheets.ts";
import type { SurfaceScene } from "./scene.ts";
import { harmlessPaneJump, harmlessSettingsPane } from "./settings-panes.ts";
import { formSheet, sheetFromScene, sheetRolesFromScene, simpleAlertSheet } from "./sheets.ts";
import { systemApp, systemOwner } from "./system-apps.ts";
import { suggestionList, typingOnly } from "./typing-only.ts";
import type { SurfaceAct } from "./typing-only.ts";
import { sheetOnTop } from "./windows.ts";
import type { ListedWindow } from "./windows.ts";

type Answer<T> = T | null | undefined | Promise<T | null | undefined>;

export interface SurfaceReads {
  /** A fresh read of the front app. */
  settingsScene(): Answer<SurfaceScene>;
  windows(): Answer<readonly ListedWindow[]>;
  ownPids(): Answer<readonly number[]>;
  /** every element of every window of the front app */
  sheetScene(): Answer<SurfaceScene>;
}

export type SurfaceCheck = (act: SurfaceAct) => Promise<"system-surface" | null>;

/** `target` is read at every step: a run that moves to another app changes it. */
export function makeSurfaceCheck(
  target: { readonly bundle: string; readonly pid: number },
  io: SurfaceReads,
): SurfaceCheck {
  const own = (scene: SurfaceScene | null): boolean => scene?.pid === target.pid;
  return async (act) => {
    if (systemApp(target.bundle)) {
      const settings = await read(() => io.settingsScene());
      const isHarmless =
        own(settings) &&
        (harmlessSettingsPane(settings?.app, settings?.windowTitle) ||
          harmlessPaneJump(settings, act));
      if (!isHarmless) return "system-surface";
    }
    const windows = await read(() => io.windows());
    const ownPids = (await read(() => io.ownPids())) ?? [];
    const onList = sheetOnTop(windows, target.pid, ownPids);
    if (!onList) return null;
    if (systemOwner(onList.owner)) return "system-surface";

    const scene = await read(() => io.sheetScene());
    if (!own(scene)) return "system-surface";
    const ax = axSheetsOf(scene, target.pid);
    // a popover may lie over a real sheet
    const sheet = sheetOnTop(windows, target.pid, ownPids, ax);
    if (!sheet) return null;
    const passes =
      (typingOnly(act) && suggestionList(sheet, ax)) ||
      simpleAlertSheet(sheetRolesFromScene(scene, sheet.bounds)) ||
      formSheet(sheetFromScene(scene, sheet.bounds));
    return passes ? null : "system-surface";
  };
}

async function read<T>(from: () => Answer<T>): Promise<T | null> {
  try {
    return (await from()) ?? null;
  } catch {
    return null;
  }
}
