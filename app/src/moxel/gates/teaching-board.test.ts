import { expect, test } from "vitest";
import {
  boardDecision,
  type BoardFacts,
  boardRect,
  boardTheme,
  meanLumaUnder,
  roomOfPlan,
  roomsInPoints,
  stripRoom,
} from "./teaching-board.ts";

const CROWDED: BoardFacts = {
  intent: "teach",
  appHowTo: false,
  inkAsk: false,
  appSubject: false,
  rooms: [{ w: 340, h: 300 }],
  workArea: { x: 0, y: 25, w: 1280, h: 700 },
  fullScreen: false,
  planRoom: "board",
};
const ROOMY = [{ w: 700, h: 500 }];

test.each<[Partial<BoardFacts>, boolean, string]>([
  [{}, true, "no-room"],
  [{ rooms: null }, true, "unmeasured"],
  [{ rooms: ROOMY }, false, "room"],
  [{ rooms: ROOMY, fullScreen: true }, true, "full-screen"],
  [{ inkAsk: true }, false, "ink-ask"],
  [{ inkAsk: true, rooms: [] }, true, "no-room"],
  [{ appHowTo: true, fullScreen: true }, false, "app"],
  [{ appSubject: true }, false, "app"],
  [{ planRoom: null }, false, "plan-screen"],
  [{ intent: "guide" }, false, "not-teach"],
])("a crowded screen with %j gives board=%s (%s)", (facts, board, why) => {
  expect(boardDecision({ ...CROWDED, ...facts })).toEqual({ board, why });
});

test.each([
  [
    { x: -1280, y: 25, w: 1280, h: 700 },
    { x: -1210, y: 64, w: 1140, h: 622 },
  ],
  [
    { x: 0, y: 0, w: 3440, h: 1400 },
    { x: 920, y: 200, w: 1600, h: 1000 },
  ],
  [{ x: 0, y: 0, w: 400, h: 300 }, null],
])("the board in the work area %j is %j", (workArea, expected) => {
  expect(boardRect(workArea)).toEqual(expected);
});

test("the theme contrasts with the cells under the board, or else with the page", () => {
  const grid = { cols: 2, rows: 2, cellPx: 24, luma: [10, 20, 30, 240] };
  const under = (x: number, side: number) => meanLumaUnder(grid, { x, y: x, w: side, h: side });
  expect([under(0, 48), under(0, 24), under(30, 99), under(48, 9)]).toEqual([75, 10, 240, null]);
  expect([boardTheme(75, true), boardTheme(240, false), boardTheme(null, false)]).toEqual([
    "paper",
    "ink",
    "paper",
  ]);
});

test("rooms are cut at the top band and at the work area's edge", () => {
  const display = { x: -1000, y: -100, w: 1000, h: 1000 };
  const regions = [
    { x: 0, y: 0, w: 2000, h: 160 },
    { x: 200, y: 100, w: 400, h: 1900 },
  ];
  const workArea = { ...display, y: -75, h: 900 };
  expect(roomsInPoints(regions, { displayScale: 2, display, workArea })).toEqual([
    { x: 100, y: 90, w: 200, h: 835 },
  ]);
});

test.each([
  ["ROOM: board", "board"],
  ["[ROOM:screen]", "screen"],
  ["4. **Room:** Board.", "board"],
  ["Room: a space with four walls.", null],
  ["2. Leave room: board games need it", null],
])("the plan line %j names the room %s", (line, room) => {
  const plan = `Overview.\n${line}`;
  expect([roomOfPlan(plan), stripRoom(plan)]).toEqual([room, room ? "Overview." : plan]);
});
