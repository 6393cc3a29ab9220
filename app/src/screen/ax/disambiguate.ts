/**
 * NAME     disambiguate: which of several elements of one name is meant
 * PURPOSE  "click Save" finds the button near the pointer, not the word in a list.
 * SCOPE    disambiguate, distScore, roleWeight; pure but for the `_score` it leaves on the records it ranks
 * NOTES    All points and sizes are in one unit.
 */
import type { Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";

export interface Candidate {
  label?: string;
  role?: string;
  bounds?: Partial<Box> | null;
  enabled?: boolean;
  /** 0 to 1, to the thousandth. */
  _score?: number;
}
export type ViewBox = { w?: number; h?: number } | null | undefined;

export const ROLE_WEIGHTS: ReadonlyMap<string, number> = new Map([
  ["AXButton", 1],
  ["AXLink", 0.95],
  ["AXMenuItem", 0.9],
  ["AXPopUpButton", 0.85],
  ["AXCheckBox", 0.85],
  ["AXRadioButton", 0.85],
  ["AXTextField", 0.8],
  ["AXComboBox", 0.8],
  ["AXTextArea", 0.75],
  ["AXSlider", 0.7],
  ["AXTab", 0.7],
  ["AXToolbar", 0.5],
  ["AXStaticText", 0.3],
  ["AXImage", 0.2],
  ["AXGroup", 0.1],
]);
const DEFAULT_ROLE_WEIGHT = 0.4;
/** The score of a factor that cannot be evaluated. */
const UNKNOWN = 0.5;
const VIEW = { w: 1920, h: 1080 };
const VIEW_DIAGONAL = 2200;
/** Square points: smaller is a sliver, larger a container, and a control of about 35 by 35 is best. */
const AREA = { least: 25, best: 1250, most: 50_000 };

/** The elements of that name, likeliest first; a single one is not scored. */
export function disambiguate<T extends Candidate>(
  candidates: readonly T[],
  label: string,
  cursor: Point | null | undefined,
  viewBox: ViewBox,
): T[] {
  const wanted = nameOf(label);
  const matches = candidates.filter((one) => one.label && nameOf(one.label) === wanted);
  if (matches.length < 2) return matches;
  const ranked = matches.map((match) => {
    const score =
      0.35 * distScore(match, cursor, viewBox) +
      0.25 * roleWeight(match.role) +
      0.15 * centreScore(match, viewBox) +
      0.1 * sizeScore(match) +
      0.15 * (match.enabled === false ? 0 : 1);
    match._score = Math.round(score * 1000) / 1000;
    return { match, score: match._score };
  });
  return ranked.sort((a, b) => b.score - a.score).map(({ match }) => match);
}

export function roleWeight(role: string | undefined): number {
  return ROLE_WEIGHTS.get(role ?? "") ?? DEFAULT_ROLE_WEIGHT;
}

/** Proximity to the cursor: 1 at the element's centre, 0 a whole view away. */
export function distScore(
  { bounds }: Pick<Candidate, "bounds">,
  cursor: Point | null | undefined,
  viewBox: ViewBox,
): number {
  if (!cursor || !bounds) return UNKNOWN;
  const { x, y } = middleOf(bounds);
  const diagonal = viewBox ? Math.hypot(viewBox.w ?? VIEW.w, viewBox.h ?? VIEW.h) : VIEW_DIAGONAL;
  return share(1 - Math.hypot(x - cursor.x, y - cursor.y) / diagonal);
}

function centreScore({ bounds }: Candidate, viewBox: ViewBox): number {
  if (!bounds || !viewBox) return UNKNOWN;
  const { x, y } = middleOf(bounds);
  const [halfW, halfH] = [(viewBox.w ?? VIEW.w) / 2, (viewBox.h ?? VIEW.h) / 2];
  return share(1 - (Math.abs(x - halfW) / halfW + Math.abs(y - halfH) / halfH) / 2);
}

function sizeScore({ bounds }: Candidate): number {
  if (!bounds) return UNKNOWN;
  const area = (bounds.w ?? 0) * (bounds.h ?? 0);
  if (area < AREA.least) return 0.2;
  return area > AREA.most ? 0.3 : Math.min(1, area / AREA.best);
}

function middleOf({ x = 0, y = 0, w = 0, h = 0 }: Partial<Box>): Point {
  return { x: x + w / 2, y: y + h / 2 };
}

function share(value: number): number {
  return Math.min(1, Math.max(0, value));
}

function nameOf(label: string): string {
  return label.trim().toLowerCase();
}
