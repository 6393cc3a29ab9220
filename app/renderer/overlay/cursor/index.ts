/**
 * NAME     cursor: the small Moxel that points and draws
 * PURPOSE  Keeps the latest pointer position, and tells other modules where Moxel is.
 * SCOPE    startCursor
 */
import { api } from "../bridge.ts";
import { pieces } from "../page-state.ts";
import { noteCursorTick } from "./live-pointer.ts";
import { teachCursorBox } from "./teach-cursor.ts";

export function startCursor(): void {
  pieces.characterAwayBox = teachCursorBox;
  api()?.on("overlay:cursor-tick", noteCursorTick);
}
