/**
 * NAME     work: records which app the user is working in
 * PURPOSE  A question is about that app, whichever window takes the words.
 * SCOPE    workOf, for spoken and typed questions; windowDisplay
 */
import type { Work } from "#main/moxel/question/question.ts";
import type { AxScene, AxSelection } from "#main/screen/ax/reader/types.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Display } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";

/** The scene read may wake a browser's accessibility, which the selection read then benefits from. */
export const SCENE_SELECTION_WAIT_MS = 800;

interface Reads {
  scene: Promise<AxScene>;
  /** How the selected text is read. Without it, it isn't. */
  selection?: Parameters<Core["screen"]["axReader"]["readSelection"]>[0];
}

/** The display is the pointer's. */
export function workOf(
  { clock, shell, screen }: Pick<Core, "clock" | "shell" | "screen">,
  { scene, selection }: Reads,
): Work {
  const { id: app, pid } = screen.frontApps.last();
  const cursor = shell.screen.getCursorScreenPoint();
  const seen = scene.then(readable, () => null);
  return {
    app,
    pid,
    display: shell.screen.getDisplayNearestPoint(cursor),
    cursor,
    scene: seen,
    selection: selection ? selected() : Promise.resolve(null),
  };

  async function selected(): Promise<AxSelection | null> {
    await withTimeout(clock, SCENE_SELECTION_WAIT_MS, seen);
    if (selection?.signal?.aborted) return null;
    return screen.axReader.readSelection(selection).catch(() => null);
  }
}

/** The display that the app's window is on. Null if that is not known. */
export function windowDisplay(
  { shell }: Pick<Core, "shell">,
  scene: AxScene | null,
): Display | null {
  const box = scene?.windowBounds;
  if (!box) return null;
  return shell.screen.getDisplayNearestPoint({ x: box.x + box.w / 2, y: box.y + box.h / 2 });
}

export const readable = (scene: AxScene | null): AxScene | null =>
  scene?.available && scene.granted ? scene : null;
