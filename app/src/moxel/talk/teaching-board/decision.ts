/**
 * NAME     decision: gathers the facts of a turn for the teaching board's gate
 * PURPOSE  It runs while the user waits for the first stroke, so it reads only what the turn holds.
 * SCOPE    boardDecide and boardGeometry, for the board's owner
 */
import type { BoardTheme, PageMap } from "#bridge/types/overlay.ts";
import {
  boardDecision,
  boardRect,
  boardTheme,
  meanLumaUnder,
  roomsInPoints,
} from "#main/moxel/gates/teaching-board.ts";
import { dipBoundsToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import type { Question, ScreenPicture } from "#main/moxel/question/question.ts";
import { isAppHowTo, isInkAsk } from "#main/moxel/routing/talk-intent/index.ts";
import { freeRegions } from "#main/screen/capture/occupancy/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { type Box, type Point, rectToBox, scaleOf, type Size } from "#page/lib/common/geometry.ts";
import { pageWithControls } from "../turn-view.ts";

const log = createLog("board");

const MAX_ROOMS = 5;

export interface BoardGeometry extends ScreenPicture {
  /** Native pixels per point. */
  ds: number;
  /** In global points. */
  workArea: Box;
  rectDip: Box;
  /** In the display's native pixels. */
  rectNative: Box;
  /** In the screenshot's pixels. */
  originImg: Point;
  sizeImg: Size;
}

export interface DecisionDeps {
  fillsDisplay: (window: Box, display: Box) => boolean | null;
}

export interface BoardRequest {
  question: Question;
  walkResume: boolean;
  planRoom: string | null;
}

/** The board goes on the display that the turn captured. */
export function boardGeometry(picture: ScreenPicture | null | undefined): BoardGeometry | null {
  if (!picture || !(picture.resizeScale > 0)) return null;
  const { display, resizeScale } = picture;
  const workArea = rectToBox(display.workArea);
  const rectDip = boardRect(workArea);
  if (!rectDip) return null;
  const rectNative = dipBoundsToSceneLocal(rectDip, display);
  const { x, y, w, h } = rectNative;
  return {
    ...picture,
    ds: scaleOf(display.scaleFactor),
    workArea,
    rectDip,
    rectNative,
    originImg: { x: x / resizeScale, y: y / resizeScale },
    sizeImg: { w: Math.round(w / resizeScale), h: Math.round(h / resizeScale) },
  };
}

/** Returns null when the lesson stays on the screen. */
export function boardDecide(
  { question, walkResume, planRoom }: BoardRequest,
  deps: DecisionDeps,
): { geo: BoardGeometry; theme: BoardTheme; page: PageMap | null } | null {
  const { words, drawnOn } = question;
  const geo = boardGeometry(drawnOn.picture);
  if (!geo) return null;
  const { page, light, ledger } = drawnOn;
  const { workArea, ds: displayScale } = geo;
  const display = rectToBox(geo.display.bounds);
  const rooms =
    attempt(() => {
      const grid = pageWithControls(drawnOn);
      if (!grid?.cols) return null;
      const regions = freeRegions(grid, { max: MAX_ROOMS });
      return roomsInPoints(regions, { displayScale, display, workArea });
    }) ?? null;
  const focused = ledger?.windows?.find((window) => window.focused)?.bounds;
  const fullScreen = attempt(() => focused && deps.fillsDisplay(focused, display)) === true;
  const { board, why } = boardDecision({
    intent: "teach",
    appHowTo: attempt(() => isAppHowTo(words, { app: ledger?.bundle })) === true,
    inkAsk: attempt(() => isInkAsk(words)) === true,
    appSubject: walkResume,
    rooms,
    workArea,
    fullScreen,
    planRoom,
  });
  const luma = meanLumaUnder(page, geo.rectNative);
  const theme = boardTheme(luma, light);
  log.debug(
    `board=${board} why=${why} theme=${theme} luma=${luma === null ? "-" : Math.round(luma)}` +
      ` full=${fullScreen} rooms=${describeRooms(rooms)} plan=${planRoom ?? "-"}`,
  );
  return board ? { geo, theme, page } : null;
}

function describeRooms(rooms: readonly Size[] | null): string {
  const sizes = rooms?.slice(0, 3).map(({ w, h }) => `${Math.round(w)}x${Math.round(h)}`);
  return sizes ? sizes.join(",") || "none" : "unmeasured";
}
