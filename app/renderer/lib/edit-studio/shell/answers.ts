/**
 * NAME     answers: reads the main process's answers to the Studio's page
 */
import { isRecord } from "#page/lib/common/records.ts";
import type { Still } from "../preview-card.ts";
import type { StudioState } from "../studio-state.ts";
import type { PageState, Picture } from "./page-state.ts";

const JPEG = /^data:image\/jpeg;base64,/;
const PNG = /^data:image\/png;base64,/;

export const isOk = (answer: unknown): boolean => isRecord(answer) && answer["ok"] === true;

export const isState = (answer: unknown): answer is StudioState =>
  isOk(answer) && isRecord(answer) && isRecord(answer["spec"]);

/** Why something was refused, in the user's words. Empty when no reason was given. */
export const refusalIn = (answer: unknown): string =>
  !isOk(answer) && isRecord(answer) && typeof answer["line"] === "string" ? answer["line"] : "";

/** The edit that was asked about is no longer open. */
export const isClosed = (answer: unknown): boolean =>
  isRecord(answer) && answer["ok"] === false && answer["why"] === "closed";

/** A refusal changes nothing. */
export function takeState(state: PageState, answer: unknown): void {
  if (isState(answer)) state.st = answer;
  else if (isOk(answer)) state.st = null;
}

/** False when none could be read. */
export function stillsIn(answer: unknown): readonly Still[] | false {
  const given = isRecord(answer) && isOk(answer) ? answer["stills"] : null;
  const stills = (Array.isArray(given) ? given : []).flatMap((still: unknown): Still[] => {
    const { url, at_s, width, height } = isRecord(still) ? still : {};
    if (typeof url !== "string" || !JPEG.test(url) || typeof at_s !== "number") return [];
    return [{ url, at_s, width: Number(width) || 0, height: Number(height) || 0 }];
  });
  return stills.length > 0 && stills;
}

export function pictureIn(answer: unknown): Picture | null {
  const { url, width, height } = isRecord(answer) && isOk(answer) ? answer : {};
  const isSide = (side: unknown): side is number => Number.isInteger(side) && Number(side) > 0;
  if (typeof url !== "string" || !PNG.test(url) || !isSide(width) || !isSide(height)) return null;
  return { url, width, height };
}
