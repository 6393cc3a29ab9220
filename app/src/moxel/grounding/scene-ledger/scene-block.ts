/**
 * NAME     scene-block: formats the screen's elements as text for a model
 * PURPOSE  An answer can name a control by its token and be drawn exactly there.
 * SCOPE    formatLedger, escapeSceneText
 * NOTES    One line per element. On-screen text is escaped so that it cannot form a tag or open a
 *          fence.
 */
import {
  type CaptureFrame,
  dipBoundsToImagePx,
  makeFrame,
} from "#main/screen/capture/coord-transform.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { onScreen, overlap, rankControls, rankMenus, requestWords } from "./rank.ts";
import type { LedgerMenu, LedgerTarget, SceneLedger } from "./types.ts";

const NAME_MAX = 120;
const VALUE_MAX = 60;
/** In UTF-16 units: about as much as a picture costs. */
const BLOCK_MAX = 16_000;
/** Reserved for menus that the request mentions, however busy the window is. */
const MENUS_MAX = 3_000;

export interface SceneRequest {
  /** What the user said or typed. */
  said?: string;
  /** Extra words relevant to the request, such as the active skill's verbs. */
  flowWords?: string;
}

/** Coordinates are in screenshot pixels. */
export function formatLedger(
  ledger: SceneLedger,
  { said = "", flowWords = "" }: SceneRequest = {},
): string {
  const words = requestWords(said, flowWords);
  const focused = ledger.windows?.find((window) => window.focused)?.index ?? null;
  const frame = makeFrame(ledger.frame);
  const { titles, items } = rankMenus(ledger.menus, words, ledger.targets);
  const wanted = new Set(words);
  const isMeant = ({ path }: LedgerMenu): boolean => overlap(path, wanted) > 0;

  // Budgeted by weight: what the request names, then the window, then all other commands.
  const titleLines = titles.map(({ token, path }) => `${token && `${token} `}"${name(path)}" menu`);
  const meant = within(MENUS_MAX, [...titleLines, ...items.filter(isMeant)], (it) =>
    typeof it === "string" ? it : menuLine(it),
  );
  const ranked = rankControls(ledger, words, focused, said);
  const controls = within(BLOCK_MAX - lengthOf(meant), ranked, (target) =>
    controlLine(target, ledger, frame),
  );
  const room = BLOCK_MAX - lengthOf(meant) - lengthOf(controls);
  const unmeant = items.filter((item) => !isMeant(item));
  const others = within(room, unmeant, menuLine);

  const { appName, bundle = "", windowTitle = "" } = ledger;
  const title = [appName || bundle, windowTitle].filter(Boolean).map(name).join(" · ");
  return [`[MOXEL_SCENE] ${title}`, ...controls, ...meant, ...others, "[/MOXEL_SCENE]"].join("\n");
}

function controlLine(
  target: LedgerTarget,
  ledger: SceneLedger,
  frame: CaptureFrame | null,
): string {
  const { token, role = "", label = "", value = "", enabled, selected, bounds } = target;
  const isSeen = onScreen(bounds, ledger);
  const at = isSeen ? dipBoundsToImagePx(bounds, frame) : null;
  const [x, y, w, h] = at ? [at.x, at.y, at.w, at.h].map(Math.round) : [];
  const own = value.trim() === label.trim() ? "" : escapeSceneText(value, VALUE_MAX).trim();
  return [
    `${token} ${role} "${name(label)}"`,
    at && `bounds=${x},${y},${w}x${h}`,
    !isSeen && "out-of-view",
    enabled === false && "disabled",
    selected && "selected",
    own && `value="${own}"`,
  ]
    .filter(Boolean)
    .join(" ");
}

function menuLine({ token, path, shortcut, enabled }: LedgerMenu): string {
  const keys = shortcut && ` ${escapeSceneText(shortcut, VALUE_MAX)}`;
  return `${token} "${name(path)}"${keys}${enabled ? "" : " disabled"}`;
}

function name(text: string): string {
  return escapeSceneText(text, NAME_MAX).trim();
}

/** The lines of the first entries that fit. */
function within<T>(room: number, entries: readonly T[], lineOf: (entry: T) => string): string[] {
  const lines: string[] = [];
  let left = room;
  for (const entry of entries) {
    const line = lineOf(entry);
    left -= line.length + 1;
    if (left < 0) break;
    lines.push(line);
  }
  return lines;
}

function lengthOf(lines: readonly string[]): number {
  return lines.reduce((sum, line) => sum + line.length + 1, 0);
}

export function escapeSceneText(value: unknown, max?: number): string {
  const text = (typeof value === "string" ? value : "")
    .replace(/[\r\n\t\f\v \u00A0\u2028\u2029]+/g, " ")
    .replaceAll("[", "⟦")
    .replaceAll("]", "⟧")
    .replace(/`{3,}/g, (fence) => Array.from(fence).join(" "));
  return max !== undefined && Number.isFinite(max) && max > 0 ? cutText(text, max) : text;
}
