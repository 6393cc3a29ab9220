import { expect, test, vi } from "vitest";
import type { BoardMessage } from "#bridge/types/overlay.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import { createEscapeOwner } from "#main/app/escape-owner.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import { planLineForSpeech } from "../talk-mode/index.ts";
import { createTurnState } from "../turn-state.ts";
import { BOARD_CAP_MS, createTeachingBoard, LATE_LINE_MS } from "./index.ts";

// The board is at -1210,64, 1140 by 622 points. One point is 0.8 pixels of the screenshot.
const display = {
  bounds: { x: -1280, y: 0, width: 1280, height: 800 },
  workArea: { x: -1280, y: 25, width: 1280, height: 700 },
  scaleFactor: 2,
} as Display;
const COPY = {
  kind: "copy",
  coords: [
    [10, 10],
    [50, 40],
  ],
} as const;
const INK = { kind: "text", text: "3 + 4", x: 100, y: 100 } as const;
const LINE = { kind: "narrate", text: "Look." } as const;

function rig(plan = "Overview.\nROOM: board", words = "Teach me Pythagoras") {
  const turn = createTurnState();
  const clock = createTestClock();
  const question = asked(words);
  const size = { imageWidth: 1024, imageHeight: 640, resizeScale: 2.5 };
  question.drawnOn.picture = { image: "data:image/png;base64,", ...size, display };
  const sent: BoardMessage[] = [];
  const endLesson = vi.fn();
  const key = { press: () => {} };
  const escape = createEscapeOwner({
    register: (press) => Boolean((key.press = press)),
    unregister() {},
  });
  const board = createTeachingBoard({
    turn,
    clock,
    escape,
    endLesson,
    fillsDisplay: () => false,
    overlayFor: () => ({ isDestroyed: () => false }) as ShellWindow,
    send: (_win, message) => void sent.push(message),
    armPointerHold() {},
    forgetScreenPixels() {},
  });
  const planned = board.boardAfterPlan({ question, plan, walkResume: false });
  return { board, turn, clock, sent, escape, key, endLesson, planned };
}
type Rig = ReturnType<typeof rig>;

test("the board appears with its first copy or ink, and moves the lesson onto itself", () => {
  const { board, sent, escape, planned } = rig();
  expect(planned).toEqual({ plan: "Overview.", space: expect.stringContaining("912×498 px") });
  expect(board.boardSceneFor({ beats: [LINE], streamed: true })?.beats).toEqual([LINE]);
  expect([board.boardClick({ x: 0, y: 0 }), sent, escape.held()]).toEqual([false, [], false]);

  expect(board.boardSceneFor({ beats: [COPY], streamed: true })).toBeNull();
  expect(sent).toMatchObject([
    {
      op: "open",
      rect: { x: 140, y: 128, w: 2280, h: 1244 },
      copy: { x: 1507.5, y: 195.5, w: 422.5, h: 317.5 },
    },
    { op: "copy", box: { x: 10, y: 10, w: 40, h: 30 } },
  ]);
  expect(board.boardSceneFor({ beats: [LINE, COPY, INK], paintedCount: 2 })).toMatchObject({
    beats: [LINE, { x: 156, y: 151.2 }],
    paintedCount: 1,
  });
  expect([board.boardClick({ x: -1210, y: 64 }), escape.top()]).toEqual([true, "board"]);
});

test.each([
  { name: "a plan for the screen", plan: "Overview.\nROOM: screen", words: undefined },
  { name: "a question about the app", plan: undefined, words: "Where is the share button?" },
])("$name stays on the screen", ({ plan, words }) => {
  const { board, planned, sent } = rig(plan, words);
  expect(planned).toEqual({ plan: "Overview." });
  expect([board.boardSceneFor({ beats: [COPY, INK] }), sent]).toEqual([{ beats: [INK] }, []]);
});

test("the room line is never spoken as the plan's overview", () => {
  expect(planLineForSpeech("ROOM: board", "teach")).toBe("");
});

test.each<{ how: string; act: (it: Rig) => unknown; told: string | null; ends: boolean }>([
  { how: "Escape", act: ({ key }) => key.press(), told: "esc", ends: true },
  {
    how: "a click outside",
    act: ({ board }) => board.boardClick({ x: -1211, y: 64 }),
    told: "click-outside",
    ends: true,
  },
  {
    how: "its close control",
    act: ({ board }) => board.boardClick({ x: -100, y: 94 }),
    told: "close",
    ends: true,
  },
  {
    how: "the page's button",
    act: ({ board }) => board.closedByPage("close"),
    told: null,
    ends: true,
  },
  {
    how: "the page's fold",
    act: ({ board }) => board.closedByPage("done"),
    told: null,
    ends: false,
  },
  { how: "the cap", act: ({ clock }) => clock.advance(BOARD_CAP_MS), told: "cap", ends: false },
])("after $how, nothing more of the lesson is drawn", async ({ act, told, ends }) => {
  const it = rig();
  const { board, sent } = it;
  board.boardSceneFor({ beats: [INK], streamed: true });
  await act(it);
  board.closedByPage("clear");
  expect(sent.slice(1)).toEqual(told ? [{ op: "close", why: told }] : []);
  expect(it.endLesson).toHaveBeenCalledTimes(ends ? 1 : 0);
  expect(board.dropsLines()).toBe(ends);
  expect([it.escape.held(), it.clock.waiting, board.boardHotRects()]).toEqual([false, 0, []]);
  expect(board.boardSceneFor({ beats: [LINE, INK] })).toBeNull();
});

test.each<{ by: string; act: (it: Rig) => unknown }>([
  { by: "a new turn", act: ({ turn }) => (turn.talkTurnGen += 1) },
  { by: "a short wait", act: ({ clock }) => clock.advance(LATE_LINE_MS) },
])("after a dismissal, $by lets the overlay speak again", async ({ act }) => {
  const it = rig();
  it.board.boardSceneFor({ beats: [INK] });
  it.key.press();
  await act(it);
  expect(it.board.dropsLines()).toBe(false);
});

test("closing an earlier turn's board leaves the new turn alone", () => {
  const { board, turn, key, endLesson } = rig();
  board.boardSceneFor({ beats: [INK] });
  turn.talkTurnGen += 1;
  key.press();
  expect(endLesson).not.toHaveBeenCalled();
  expect(board.boardSceneFor({ beats: [INK] })).toEqual({ beats: [INK] });
});
