/**
 * NAME     label-match: finds the element that a name means
 * PURPOSE  Of two buttons with the same name, the one nearer the pointer is marked.
 * SCOPE    disambiguateLabel
 */
import type { OverlayShow, SceneTarget } from "#bridge/types/overlay.ts";

/** How likely a mark is meant for an element of that kind. */
const ROLE_WEIGHTS: ReadonlyMap<string, number> = new Map([
  ["AXButton", 1],
  ["AXMenuItem", 1],
  ["AXMenuBarItem", 0.9],
  ["AXPopUpButton", 0.95],
  ["AXCheckBox", 0.95],
  ["AXRadioButton", 0.95],
  ["AXTextField", 0.9],
  ["AXTextArea", 0.8],
  ["AXComboBox", 0.9],
  ["AXLink", 0.85],
  ["AXTab", 0.85],
  ["AXCell", 0.6],
  ["AXRow", 0.5],
  ["AXStaticText", 0.45],
  ["AXImage", 0.45],
  ["AXGroup", 0.2],
  ["AXWindow", 0.05],
]);
const UNKNOWN_ROLE = 0.4;
/** A window-sized element never matches, even if its name is unique. */
const LARGEST_SHARE = 0.35;

type Facts = Pick<OverlayShow, "axTargets" | "cursorPos" | "viewBox">;

export function disambiguateLabel(label: string, facts: Facts): SceneTarget | null {
  const wanted = label.trim().toLowerCase();
  const { w, h } = facts.viewBox;
  let best: SceneTarget | null = null;
  let most = -Infinity;
  for (const target of Object.values(facts.axTargets ?? {})) {
    if (!wanted || target.label.trim().toLowerCase() !== wanted) continue;
    const area = target.bounds.w * target.bounds.h;
    if (w > 0 && h > 0 && area > LARGEST_SHARE * w * h) continue;
    const score = scoreOf(target, area, facts);
    if (score > most) [best, most] = [target, score];
  }
  return best;
}

function scoreOf({ bounds, role, enabled }: SceneTarget, area: number, facts: Facts): number {
  const { cursorPos, viewBox } = facts;
  const [W, H] = [viewBox.w || 1920, viewBox.h || 1080];
  const [cx, cy] = [bounds.x + bounds.w / 2, bounds.y + bounds.h / 2];
  const near = cursorPos
    ? unit(1 - Math.hypot(cx - cursorPos.x, cy - cursorPos.y) / Math.hypot(W, H))
    : 0.5;
  const central = unit(1 - (Math.abs(cx - W / 2) / (W / 2) + Math.abs(cy - H / 2) / (H / 2)) / 2);
  const size = area < 100 ? 0.2 : area > 200_000 ? 0.3 : Math.min(1, area / 5000);
  return (
    0.35 * near +
    0.25 * (ROLE_WEIGHTS.get(role) ?? UNKNOWN_ROLE) +
    0.15 * central +
    0.1 * size +
    (enabled === false ? 0 : 0.15)
  );
}

function unit(value: number): number {
  return Math.min(1, Math.max(0, value));
}
