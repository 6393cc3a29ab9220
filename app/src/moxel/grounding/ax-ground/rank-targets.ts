/**
 * NAME     rank-targets: ranks and formats the elements sent to a model
 * PURPOSE  A busy window has hundreds. Those that the user named come first, so that a short list
 *          has what matters.
 * SCOPE    rankAxTargets and namedBy; formatAxTargets, the list of a turn that has no scene block
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { wordsOf } from "./label-match.ts";
import { NAME_FUNCTION_WORDS, NAME_KIND_WORDS } from "./role-words.ts";

/** The maximum list length. It fits one decision request even with long names in any script. */
export const AX_TARGET_LIMIT = 80;
const BLOCK_LABEL_MAX = 80;

/** An element from any source: the frontmost app, its whole scene, or a page. */
export interface GroundTarget {
  token?: string;
  role?: string;
  label?: string;
  enabled?: boolean;
  bounds?: Box | null;
}

export interface GroundRead<T extends GroundTarget = GroundTarget> {
  app?: string;
  scale?: number;
  windowBounds?: Box | null;
  targets: readonly T[];
}

/** Order: elements that the user named, then enabled ones, then the read's order. */
export function rankAxTargets<T extends GroundTarget>(
  targets: readonly T[],
  limit = AX_TARGET_LIMIT,
  words = "",
): T[] {
  const said = saidWords(words);
  const most = wholeLimit(limit);
  return targets
    .filter(({ label }) => label?.trim())
    .map((target) => ({
      target,
      named: countNamed(target.label, said),
      off: target.enabled === false ? 1 : 0,
    }))
    .sort((a, b) => b.named - a.named || a.off - b.off)
    .slice(0, most)
    .map(({ target }) => target);
}

export function wholeLimit(limit: number): number {
  return Number.isFinite(limit) && limit > 0 ? Math.trunc(limit) : AX_TARGET_LIMIT;
}

/** How many words of the control's own name the user said. */
export function namedBy(label: string, words: string): number {
  return countNamed(label, saidWords(words));
}

/** Precomputes the word set, for matching many labels against it. */
export function saidWords(words: string): ReadonlySet<string> {
  return new Set(nameWords(words));
}

export function countNamed(label: string | undefined, said: ReadonlySet<string>): number {
  if (!label || said.size === 0) return 0;
  const own = nameWords(label);
  return [...new Set(own)].filter((word) => {
    if (NAME_KIND_WORDS.has(word) || NAME_FUNCTION_WORDS.has(word)) return false;
    if (word.length < 3) return own.length === 1 && said.has(word);
    return (
      said.has(word) || said.has(`${word}s`) || (word.endsWith("s") && said.has(word.slice(0, -1)))
    );
  }).length;
}

function nameWords(text: string): string[] {
  return wordsOf(text.toLowerCase().normalize("NFKC"));
}

/**
 * `imageScale`: native pixels per pixel of the attached screenshot. The display's origin is not
 * subtracted: for a secondary display, pass coordinates relative to it.
 */
export function formatAxTargets(
  read: GroundRead | null | undefined,
  imageScale = 1,
  words = "",
): string {
  const listed = rankAxTargets(read?.targets ?? [], AX_TARGET_LIMIT, words);
  if (!read || listed.length === 0) return "";
  const isScale = (value: number): boolean => Number.isFinite(value) && value > 0;
  const { scale = 1, app = "" } = read;
  const by = (isScale(scale) ? scale : 1) / (isScale(imageScale) ? imageScale : 1);
  const shown = (value = 0): number => Math.round(value * by);
  const lines = listed.map(({ token = "", role = "", label = "", enabled, bounds }) => {
    const { x, y, w, h } = bounds ?? {};
    const at = `bounds=${shown(x)},${shown(y)},${shown(w)}x${shown(h)}`;
    const off = enabled === false ? "  disabled" : "";
    return `  ${token} ${role}  "${cutText(label, BLOCK_LABEL_MAX)}"  ${at}${off}`;
  });
  const head =
    `[MOXEL_AX_TARGETS] app=${app} scale=${scale || 1} — ${listed.length} interactive elements from the macOS ` +
    "Accessibility tree of the frontmost window. Bounds are in the SCREENSHOT IMAGE's pixel space (the same space you " +
    "answer in). Prefer pointing at one of these by its EXACT label so the point lands on ground truth.";
  return `\n\n${[head, ...lines, "[/MOXEL_AX_TARGETS]"].join("\n")}\n`;
}
