/**
 * NAME     screen: parses a request's description of the user's screen
 * PURPOSE  A scripted answer marks real elements by their tokens and boxes.
 * SCOPE    readScreen, findFreeArea
 * NOTES    Requests list the most relevant elements first. This restores the window's own order.
 */
import { readPicture } from "#dev/shell/pixels.ts";
import { freeRegions, occupancyFromBitmap } from "#main/screen/capture/occupancy/index.ts";

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface ScreenElement {
  token: string;
  role: string;
  name: string;
  /** Empty when the element has none, or hides it. */
  value: string;
  enabled: boolean;
  /** In pixels of the request's screenshot. */
  box: Box | null;
}

export interface Screen {
  /** The front app and its window, as in "Charts · Visitors.chart". */
  title: string;
  elements: ScreenElement[];
  /** The largest free area to draw in. */
  free: Box | null;
  /** The area that the user marked. */
  area: Box | null;
  /** The lesson is drawn on a blank board, so elements on the screen cannot be marked. */
  isBoard: boolean;
}

/** Every window has these buttons, so they are never worth mentioning. */
export const WINDOW_BUTTON = /^(close|minimi[sz]e|zoom|maximi[sz]e|restore)$/i;

export const FIELD_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXTextArea",
  "AXComboBox",
  "AXPopUpButton",
  "AXSearchField",
]);

export function readScreen(scene: string, space: string): Screen {
  const board = /\[BOARD\].*?(\d+)×(\d+) px/.exec(space);
  const free = /- from (\d+),(\d+) to (\d+),(\d+)/.exec(space);
  return {
    area: null,
    title: /^\[MOXEL_SCENE\] *(.*)/m.exec(scene)?.[1] ?? "",
    elements: scene.split("\n").flatMap(readLine).toSorted(inWindowOrder),
    isBoard: board !== null,
    free: board
      ? { x: 0, y: 0, w: Number(board[1]), h: Number(board[2]) }
      : free && boxBetween(free.slice(1, 5).map(Number)),
  };
}

/** Strict enough that a window's edge counts as busy, so a figure stays on one background. */
const FAINTLY_BUSY = { edge: 16, busy: 0.02 };

/** Finds the roomiest free area in a screenshot (a data URL). Typed questions list no free areas. */
export function findFreeArea(image: string | null): Box | null {
  const picture = image && readPicture(Buffer.from(image.slice(image.indexOf(",") + 1), "base64"));
  if (!picture) return null;
  const grid = occupancyFromBitmap(picture.data, picture.width, picture.height, FAINTLY_BUSY);
  const side = ({ w, h }: Box) => Math.min(w, h);
  return freeRegions(grid).toSorted((a, b) => side(b) - side(a))[0] ?? null;
}

function inWindowOrder(a: ScreenElement, b: ScreenElement): number {
  const place = ({ token }: ScreenElement): number => Number(token.slice(1));
  return b.token.charCodeAt(0) - a.token.charCodeAt(0) || place(a) - place(b);
}

function readLine(whole: string): ScreenElement[] {
  const [line = ""] = whole.split(' value="');
  const token = /(?:^|[\s{])([nm]\d+)\b/.exec(line)?.[1];
  const words = /"(.+)"/.exec(line)?.[1];
  if (!token || !words) return [];
  const after = line.slice(line.lastIndexOf('"'));
  const box = /(-?\d+),(-?\d+)[, ](\d+)x(\d+)/.exec(after)?.slice(1, 5).map(Number);
  const [x = 0, y = 0, w = 0, h = 0] = box ?? [];
  return [
    {
      token,
      role: /\bAX\w+/.exec(line)?.[0] ?? (token.startsWith("m") ? "AXMenuItem" : ""),
      // A menu entry is named by its path.
      name: token.startsWith("m") ? (words.split(" > ").at(-1) ?? words) : words,
      value: / value="(.*)"/.exec(whole)?.[1] ?? "",
      enabled: !/\bdisabled\b/.test(after),
      box: box ? { x, y, w, h } : null,
    },
  ];
}

export function boxBetween([x0 = 0, y0 = 0, x1 = 0, y1 = 0]: number[]): Box {
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
}
