/**
 * NAME     computer-text: what a screen-control run tells the model about its actions
 * PURPOSE  The gateway holds the same functions and writes the same bytes from their arguments.
 * SCOPE    Call these through `text` of screen-control/said.ts, which remembers each call.
 * NOTES    A text depends only on its arguments, and stays the same when they have been through JSON.
 */
import { OPEN_LINES } from "#main/agents/gates/open-target/index.ts";
import { scrub } from "../screen-control/scrub.ts";

export { CLICK_NOTE_MAX_AREA, clickedNote, CONTAINER_ROLES, isArea } from "./clicked-note.ts";
export { DENIED, FAILED, lineFor, LINES, MAPPER, OPEN, RUN } from "./lines.ts";

export const { openOnly, openOnlyNotUrl, openUrlIn } = OPEN_LINES;

const NAME_MAX = 80;

// ---- arguments that are refused -------------------------------------------------------------------------------------

export const keyUnavailable = (raw: string): string =>
  `"${scrub(raw, 64)}" is not a key that can be pressed here.`;

export const modifierUnavailable = (word: string): string =>
  `"${scrub(word, 40)}" is not a modifier key.`;

export const coordGive = (what: string): string =>
  `Give ${what} as [x, y] in the pixels of your last screenshot.`;

export const outsideShot = (x: number, y: number, width: number, height: number): string =>
  `The point ${x}, ${y} is outside the screenshot, which is ${width} by ${height} pixels.`;

export const outsideDisplay = (x: number, y: number): string =>
  `The point ${x}, ${y} is outside the display.`;

export const typeAtMost = (max: number): string =>
  `At most ${max} characters can be typed at once. Type the text in parts.`;

/** The capture writes the same sentence. */
export const zoomTooSmall = (side: number): string =>
  `The zoom region must be at least ${side} px on each side, inside the screenshot.`;

// ---- results --------------------------------------------------------------------------------------------------------

/** An action that was carried out, with what there is to say about it. Empty notes are left out. */
export const done = (notes: readonly string[]): string =>
  ["Done.", ...notes.filter(Boolean)].join(" ");

export const opened = (app: string, width: number, height: number): string =>
  `${scrub(app, NAME_MAX)} is in front now. The screenshot is ${width} by ${height} pixels.`;

export const pointerAt = (x: number, y: number, inside: boolean): string =>
  inside ? `X=${x}, Y=${y}` : `X=${x}, Y=${y}, outside the screenshot`;

/** A look that the run took itself, after a step that changed the app. */
export const lookedAgain = (app: string, width: number, height: number): string =>
  `This is ${scrub(app, NAME_MAX)} now, ${width} by ${height} pixels.`;

/** The user's own answer to a question of the model. */
export const userSays = (words: string): string => `The user says: ${words.trim()}`;
