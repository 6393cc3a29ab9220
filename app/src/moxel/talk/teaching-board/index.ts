/**
 * NAME     teaching-board: owns the clean sheet that a lesson goes on when the screen has no room
 * PURPOSE  Opens the board after the plan, moves the turn's scenes onto it, and closes it.
 * SCOPE    createTeachingBoard. There is at most one board, and it belongs to the turn that opened it.
 * NOTES    Opening sends nothing. The first ink shows the board, so that it is never an empty sheet.
 */
import type { BoardMessage, BoardTheme, PageMap } from "#bridge/types/overlay.ts";
import type { EscapeOwner } from "#main/app/escape-owner.ts";
import { roomOfPlan, stripRoom } from "#main/moxel/gates/teaching-board.ts";
import type { HotRect } from "#main/overlay/card-surface/mouse-hold.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import { containsPoint, type Point } from "#page/lib/common/geometry.ts";
import type { PlannedLesson } from "../answer-turn.ts";
import { type MappedScene, sceneOffBoard } from "../engine-events.ts";
import type { TalkShow } from "../talk-mode/types.ts";
import type { TurnState } from "../turn-state.ts";
import {
  boardBeats,
  boardPage,
  closeRect,
  copySlot,
  type Figure,
  figureStep,
  formatBoardBlock,
} from "./board-scene.ts";
import { type BoardGeometry, boardDecide, type DecisionDeps } from "./decision.ts";

const log = createLog("board");

/** The overlay folds the board a minute after the lesson. This releases Escape if its report never comes. */
export const BOARD_CAP_MS = 180_000;

/** A line that the overlay requested just before a dismissal arrives within this time. */
export const LATE_LINE_MS = 2000;

/** The reasons that are the user's wish to leave the lesson. */
const DISMISSALS: ReadonlySet<string> = new Set(["esc", "click-outside", "close", "select"]);

export interface TeachingBoard {
  /** Returns the plan without its room line, and the board's block when the lesson goes on it. */
  readonly boardAfterPlan: (lesson: PlannedLesson) => {
    plan: string;
    space?: string;
  };
  /** Returns null when there is nothing to paint. */
  readonly boardSceneFor: (show: TalkShow) => MappedScene | null;
  readonly boardClose: (why: "select" | "new-turn" | "account") => void;
  readonly closedByPage: (why: string) => void;
  /** Takes a click in global points. Returns true if it was on the board. */
  readonly boardClick: (at: Point) => boolean;
  readonly boardHotRects: () => HotRect[];
  /** Restarts the cap timer. Call it on every sign that the lesson is going on. */
  readonly boardCap: () => void;
  /** True while a line from the overlay can only be one of the lesson that was just dismissed. */
  readonly dropsLines: () => boolean;
}

export interface TeachingBoardDeps extends DecisionDeps {
  turn: TurnState;
  clock: Pick<Clock, "after" | "monotonic">;
  escape: Pick<EscapeOwner, "claim" | "release">;
  overlayFor: (display: Display) => ShellWindow | null;
  send: (win: ShellWindow, message: BoardMessage) => void;
  /** Makes the overlay take the mouse over the board. */
  armPointerHold: () => void;
  /** Stops ink from snapping to lines of the screen, which the board covers. */
  forgetScreenPixels: () => void;
  /** Stops the lesson's model call and voice, and removes its ink. */
  endLesson: (win: ShellWindow) => void;
}

interface Board extends BoardGeometry {
  theme: BoardTheme;
  win: ShellWindow;
  gen: number;
  shown: boolean;
  page: PageMap | null;
  openPayload: BoardMessage;
  figure: Figure | null;
  cancelCap: (() => void) | null;
}

export function createTeachingBoard(deps: TeachingBoardDeps): TeachingBoard {
  const { turn, clock, escape } = deps;
  let board: Board | null = null;
  /** The turn whose board has closed. Its later beats are in board pixels, and fit nowhere else. */
  let closedGen: number | null = null;
  let dropLinesUntil = -Infinity;
  const current = (): Board | null => (board?.gen === turn.talkTurnGen ? board : null);

  return {
    boardSceneFor,
    boardClose,
    boardCap,
    dropsLines: () => closedGen === turn.talkTurnGen && clock.monotonic() < dropLinesUntil,
    boardAfterPlan({ plan, ...lesson }) {
      const planRoom = roomOfPlan(plan);
      if (!current() && planRoom === "board") {
        attempt(() => boardOpen(boardDecide({ ...lesson, planRoom }, deps)));
      }
      const opened = current();
      const steps = stripRoom(plan).trim();
      return opened ? { plan: steps, space: formatBoardBlock(opened.sizeImg) } : { plan: steps };
    },
    closedByPage(why) {
      // A board that the page has not seen yet is newer than the one that it reports.
      if (board?.shown) boardClose(why, { fromOverlay: true });
    },
    boardClick(at) {
      if (!board?.shown) return false;
      const isInside = !board.win.isDestroyed() && containsPoint(board.rectDip, at);
      if (!isInside) boardClose("click-outside");
      else if (containsPoint(closeRect(board.rectDip, 1), at)) boardClose("close");
      return isInside;
    },
    boardHotRects: () =>
      board?.shown && !board.win.isDestroyed() ? [{ ...board.rectDip, win: board.win }] : [],
  };

  function boardOpen(decided: ReturnType<typeof boardDecide>): void {
    const win = decided && deps.overlayFor(decided.geo.display);
    if (!decided || !win) return;
    boardClose("new-turn");
    const { geo, theme, page } = decided;
    const { rectNative: rect, resizeScale: k, ds, display } = geo;
    const slot = copySlot(geo.sizeImg);
    const copy = { x: rect.x + slot.x * k, y: rect.y + slot.y * k, w: slot.w * k, h: slot.h * k };
    const control = closeRect(rect, ds);
    board = {
      ...geo,
      theme,
      win,
      gen: turn.talkTurnGen,
      shown: false,
      page: boardPage(page, rect, [copy, control], theme),
      figure: null,
      cancelCap: null,
      openPayload: {
        op: "open",
        theme,
        rect,
        copy,
        close: control,
        view: {
          w: Math.round(display.bounds.width * ds),
          h: Math.round(display.bounds.height * ds),
        },
        shot: geo.image,
        image: { w: geo.imageWidth, h: geo.imageHeight },
      },
    };
    deps.forgetScreenPixels();
  }

  function boardShow(opened: Board): void {
    if (opened.shown) return;
    opened.shown = true;
    send(opened, opened.openPayload);
    escape.claim("board", () => boardClose("esc"));
    attempt(deps.armPointerHold);
  }

  function boardSceneFor(shown: TalkShow): MappedScene | null {
    const opened = current();
    if (opened) return boardScene(opened, shown);
    return closedGen === turn.talkTurnGen ? null : sceneOffBoard(shown);
  }

  /** Moves a show onto the board, and brings the board up with its first ink. */
  function boardScene(opened: Board, shown: TalkShow): MappedScene | null {
    const { beats, copies, paintedCount } = boardBeats(
      shown.beats,
      opened.originImg,
      shown.paintedCount,
    );
    const hasInk = beats.some((beat) => beat.kind === "shape" || "x" in beat);
    if (hasInk || copies.length > 0) boardShow(opened);
    for (const box of copies) send(opened, { op: "copy", box });
    followFigure(opened, beats);
    boardCap();
    if (shown.streamed && beats.length === 0) return null;
    return {
      beats,
      ...(paintedCount !== undefined && { paintedCount }),
      sceneOpts: { lightBg: opened.theme === "paper", occupancy: opened.page },
    };
  }

  function followFigure(opened: Board, beats: TalkShow["beats"]): void {
    const { fig, changed } = figureStep(opened.figure, beats);
    if (!fig || !changed) return;
    opened.figure = fig;
    const k = opened.resizeScale;
    const corners = fig.corners.map(([x, y]) => [Math.round(x * k), Math.round(y * k)] as const);
    send(opened, { op: "figure", corners, labels: fig.labels });
  }

  function boardCap(): void {
    if (!board?.shown) return;
    board.cancelCap?.();
    board.cancelCap = clock.after(BOARD_CAP_MS, () => boardClose("cap"));
  }

  function boardClose(why: string, { fromOverlay = false } = {}): void {
    const closing = board;
    if (!closing) return;
    const isCurrent = closing === current();
    board = null;
    closedGen = closing.gen;
    closing.cancelCap?.();
    if (closing.shown) escape.release("board");
    if (!fromOverlay) send(closing, { op: "close", why });
    // The lesson's remaining lines would describe a drawing that is gone.
    if (isCurrent && DISMISSALS.has(why)) {
      dropLinesUntil = clock.monotonic() + LATE_LINE_MS;
      attempt(() => deps.endLesson(closing.win));
    }
    log.debug(`closed why=${why}`);
  }

  function send({ win }: Board, message: BoardMessage): void {
    if (!win.isDestroyed()) attempt(() => deps.send(win, message));
  }
}
