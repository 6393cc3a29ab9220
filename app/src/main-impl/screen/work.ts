/**
 * NAME     work: records which app the user is working in
 * PURPOSE  A question is about that app, whichever window takes the words.
 * SCOPE    workOf, for spoken and typed questions; windowDisplay
 */
import type { Work } from "#main/moxel/question/question.ts";
import type { AxScene, AxSelection } from "#main/screen/ax/reader/types.ts";
import type { Display } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";

interface Reads {
  scene: Promise<AxScene> | undefined;
  selection: Promise<AxSelection | null>;
}

/** The display is the pointer's. */
export function workOf(
  { shell, screen }: Pick<Core, "shell" | "screen">,
  { scene, selection }: Reads,
): Work {
  const { id: app, pid } = screen.frontApps.last();
  const cursor = shell.screen.getCursorScreenPoint();
  return {
    app,
    pid,
    display: shell.screen.getDisplayNearestPoint(cursor),
    cursor,
    scene: (scene ?? Promise.resolve(null)).then(readable, () => null),
    selection: selection.catch(() => null),
  };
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
