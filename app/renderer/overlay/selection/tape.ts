/**
 * NAME     tape: a task's steps, in a balloon beside Moxel
 * PURPOSE  The user sees how far a task has got and what comes next.
 * SCOPE    startTape
 */
import type { TapeMessage } from "#bridge/types/say.ts";
import { build } from "#page/lib/moxel/say-card/index.ts";
import { api } from "../bridge.ts";
import { page } from "../page-state.ts";
import { residentElement } from "../resident/state.ts";
import { removeLocal, sayLocalMount } from "../say/index.ts";

/** The most rows that are shown at once. */
const TAPE_ROWS = 12;
/** Completed steps kept above the current one. */
const ABOVE = 5;

export function startTape(): void {
  const ov = api();
  ov?.on("overlay:tape", renderTape);
  ov?.on("overlay:tape-clear", () => removeLocal("tape"));
}

function renderTape({ steps, title }: TapeMessage): void {
  if (!residentElement()) return;
  if (steps.length === 0) return removeLocal("tape");
  const running = steps.findIndex(({ status }) => status === "running");
  const first = Math.max(0, Math.min(running - ABOVE, steps.length - TAPE_ROWS));
  const card = build(
    document,
    {
      kind: "progress",
      lead: title || "Working on it",
      sub: running < 0 ? "" : `Step ${running + 1} of ${steps.length}`,
      steps: steps.slice(first, first + TAPE_ROWS),
    },
    { moxelSkin: page.residentSkin, idBase: "say.local.tape" },
  );
  card.classList.add("moxel-tape");
  sayLocalMount("tape", card, "progress");
}
