/**
 * NAME     scene-block: the screen as a model reads it
 * PURPOSE  an answer can name a control by its token and be drawn exactly there
 * SCOPE    formatLedger, escapeSceneText
 * NOTES    one line for each element; nothing that stands on the screen can be read as a tag or open a fence
 */
import type { AxBounds, AxTarget } from "#main/screen/ax/reader/types.ts";

export interface SceneToFormat {
  appName: string;
  windowTitle: string;
  targets: readonly AxTarget[];
}

const NAME_MAX = 120;
/** About as much as a picture costs. */
const BLOCK_MAX = 16_000;

/** `place`: where the picture shows an element; null for one that is not on it. */
export function formatLedger(
  { appName, windowTitle, targets }: SceneToFormat,
  place: (bounds: AxBounds) => AxBounds | null,
): string {
  const title = [appName, windowTitle].filter(Boolean).map((it) => escapeSceneText(it, NAME_MAX));
  const lines = [`[MOXEL_SCENE] ${title.join(" · ")}`];
  let length = 0;
  for (const target of targets) {
    const line = lineOf(target, place);
    length += line.length + 1;
    if (length > BLOCK_MAX) break;
    if (line) lines.push(line);
  }
  return lines.join("\n");
}

function lineOf(target: AxTarget, place: (bounds: AxBounds) => AxBounds | null): string {
  const { token, role, label, value, enabled, selected, bounds } = target;
  const name = escapeSceneText(label || value, NAME_MAX).trim();
  const at = bounds && place(bounds);
  if (!name || !at) return "";
  const [x, y, w, h] = [at.x, at.y, at.w, at.h].map(Math.round);
  const marks = `${enabled ? "" : " disabled"}${selected ? " selected" : ""}`;
  return `${token} ${role} "${name}" bounds=${x},${y},${w}x${h}${marks}`;
}

export function escapeSceneText(value: unknown, max?: number): string {
  const text = (typeof value === "string" ? value : "")
    .replace(/[\r\n\t\f\v \u00A0\u2028\u2029]+/g, " ")
    .replaceAll("[", "⟦")
    .replaceAll("]", "⟧")
    .replace(/`{3,}/g, (fence) => Array.from(fence).join(" "));
  return max !== undefined && max > 0 ? text.slice(0, max) : text;
}
