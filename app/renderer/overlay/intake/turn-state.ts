/**
 * NAME     turn-state: copies a show's facts about the turn into the page state
 * PURPOSE  The painters read the lane, the voice and the page beneath from one place.
 * SCOPE    noteShow, forgetPage, pageSig
 */
import type { OverlayShow, PageMap } from "#bridge/types/overlay.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { page } from "../page-state.ts";

/** As a fraction of the screen. Anything larger is a container. */
const LARGEST_CONTROL = 0.02;

/**
 * A replacing show sets all of the turn's state; an appending one updates only the fields that it
 * has. `bodies` are Moxel's boxes now, in native pixels.
 */
export function noteShow(show: OverlayShow, bodies: readonly Box[]): void {
  const before = page.occupancy;
  if (!show.append) {
    page.showLane = "";
    page.showAsked = "";
    page.spokenTurn = false;
    page.lightBg = null;
    page.occupancy = null;
    page.controls = [];
    page.hasMoved = false;
    page.guidedBy = show.session?.id ?? null;
  }
  page.showLane = show.lane || page.showLane;
  page.showAsked = show.asked || page.showAsked;
  page.spokenTurn = show.spoken ?? page.spokenTurn;
  if (!page.hasMoved) page.lightBg = show.lightBg ?? page.lightBg;
  page.holdForTurn = show.holdForTurn === true;
  page.speechState.endedSinceShow = false;
  if (page.hasMoved) return;
  if (show.axTargets) page.controls = controlsIn(show);

  const map = show.occupancy;
  if (!map) return;
  const same =
    before && pageSig({ ...before, cells: before.page }) === pageSig(map) ? before : null;
  // Fits are cached by the identity of the words list, so a list that is already here is kept.
  const measured = {
    words: same?.words ?? map.words,
    edges: same?.edges ?? map.edges,
    vedges: same?.vedges ?? map.vedges,
    cedges: same?.cedges ?? map.cedges,
  };
  if (same && show.append) {
    Object.assign(same, measured);
    return;
  }
  const moxel = same?.moxel ?? bodies;
  page.occupancy = {
    ...map,
    ...measured,
    cells: Uint8Array.from(map.cells),
    page: map.cells,
    moxel,
  };
}

/** Call it when the window beneath the scene has moved. What was captured no longer lies there. */
export function forgetPage(): void {
  page.hasMoved = true;
  page.occupancy = null;
  page.controls = [];
  page.lightBg = null;
}

/** Equal for two copies of one capture's map, whether or not its words are measured yet. */
export function pageSig({ cols, rows, cellPx, cells, luma }: PageMap): string {
  let hash = 0;
  for (let i = 0; i < cells.length; i++) {
    hash = (Math.imul(hash, 521) + (cells[i] ?? 0) * 256 + (luma[i] ?? 0)) | 0;
  }
  return `${cols}x${rows}@${cellPx}:${hash}`;
}

function controlsIn({ axTargets, viewBox: { w, h } }: OverlayShow): Box[] {
  const boxes = Object.values(axTargets ?? {}).map(({ bounds }) => bounds);
  return boxes.filter((box) => box.w * box.h <= LARGEST_CONTROL * w * h);
}
