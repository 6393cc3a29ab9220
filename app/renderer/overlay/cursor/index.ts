/**
 * NAME     cursor: the small Moxel that points and draws
 * PURPOSE  Keeps the latest pointer position, and tells other modules where Moxel is.
 * SCOPE    startCursor
 */
import { api } from "../bridge.ts";
import { pieces } from "../registry.ts";
import { sceneRoot } from "../page-state.ts";
import { noteCursorTick } from "./live-pointer.ts";
import { teachCursorBox } from "./teach-cursor.ts";

export function startCursor(): void {
  pieces.characterAwayBox = teachCursorBox;
  const ov = api();
  ov?.on("overlay:cursor-tick", ({ x, y, run }) => {
    noteCursorTick({ x, y });
    // A live scene always has something in the root.
    if (sceneRoot().childElementCount === 0) ov.cursorIdle(run);
  });
}
