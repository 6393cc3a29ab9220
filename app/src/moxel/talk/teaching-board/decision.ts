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
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { isAppHowTo, isInkAsk } from "#main/moxel/routing/talk-intent/index.ts";
import { freeRegions } from "#main/screen/capture/occupancy/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { type Box, type Point, rectToBox, scaleOf, type Size } from "#page/lib/common/geometry.ts";
import type { TalkFrameMeta, TurnCapture } from "../turn-state.ts";

const log = createLog("board");

const MAX_ROOMS = 5;

export interface BoardGeometry extends TalkFrameMeta {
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
  turn: TurnCapture;
  ledger: () => Pick<SceneLedger, "windows" | "bundle"> | null;
  talkOccupancyWithControls: () => PageMap | null;
  fillsDisplay: (window: Box, display: Box) => boolean | null;
}

export interface BoardRequest {
  transcript: string;
  walkResume: boolean;
  planRoom: string | null;
}

/** The board goes on the display that the turn captured. */
export function boardGeometry(frame: TalkFrameMeta | null): BoardGeometry | null {
  if (!frame || !(frame.resizeScale > 0)) return null;
  const { display, resizeScale } = frame;
  const workArea = rectToBox(display.workArea);
  const rectDip = boardRect(workArea);
  if (!rectDip) return null;
  const rectNative = dipBoundsToSceneLocal(rectDip, display);
  const { x, y, w, h } = rectNative;
  return {
    ...frame,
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
  { transcript, walkResume, planRoom }: BoardRequest,
  deps: DecisionDeps,
): { geo: BoardGeometry; theme: BoardTheme } | null {
  const { turn } = deps;
  const geo = boardGeometry(turn.talkFrameMeta);
  if (!geo) return null;
  const { workArea, ds: displayScale } = geo;
  const display = rectToBox(geo.display.bounds);
  const ledger = deps.ledger();
  const rooms =
    attempt(() => {
      const grid = deps.talkOccupancyWithControls();
      if (!grid?.cols) return null;
      const regions = freeRegions(grid, { max: MAX_ROOMS });
      return roomsInPoints(regions, { displayScale, display, workArea });
    }) ?? null;
  const focused = ledger?.windows?.find((window) => window.focused)?.bounds;
  const fullScreen = attempt(() => focused && deps.fillsDisplay(focused, display)) === true;
  const { board, why } = boardDecision({
    intent: "teach",
    appHowTo: attempt(() => isAppHowTo(transcript, { app: ledger?.bundle })) === true,
    inkAsk: attempt(() => isInkAsk(transcript)) === true,
    appSubject: walkResume,
    rooms,
    workArea,
    fullScreen,
    planRoom,
  });
  const luma = meanLumaUnder(turn.talkOccupancy, geo.rectNative);
  const theme = boardTheme(luma, turn.talkLightBg);
  log.debug(
    `board=${board} why=${why} theme=${theme} luma=${luma === null ? "-" : Math.round(luma)}` +
      ` full=${fullScreen} rooms=${describeRooms(rooms)} plan=${planRoom ?? "-"}`,
  );
  return board ? { geo, theme } : null;
}

function describeRooms(rooms: readonly Size[] | null): string {
  const sizes = rooms?.slice(0, 3).map(({ w, h }) => `${Math.round(w)}x${Math.round(h)}`);
  return sizes ? sizes.join(",") || "none" : "unmeasured";
}
