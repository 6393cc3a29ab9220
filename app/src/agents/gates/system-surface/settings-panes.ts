/**
 * NAME     settings-panes: the system Settings pages that a run may act on
 * PURPOSE  A run may change appearance or volume. All other pages are reserved for the user.
 * SCOPE    Exports harmlessSettingsPane and harmlessPaneJump.
 */
import { toText } from "#main/shared/values.ts";
import { boxArea, containsPoint } from "#page/lib/common/geometry.ts";
import { platformSettingsPage } from "../platform-browsers.ts";
import { isFiniteRect } from "../rects.ts";
import type { SurfaceScene } from "./scene.ts";
import type { SurfaceAct } from "./typing-only.ts";

/** In English, German, French, Spanish, Italian, Hindi, Japanese and Chinese. No other page has one of these names. */
const HARMLESS_SETTINGS_PANES: ReadonlySet<string> = new Set(
  (
    "appearance|erscheinungsbild|apparence|apariencia|aspetto|दिखावट|外観|外观|" +
    "displays|moniteurs|pantallas|monitor|schermi|डिस्प्ले|ディスプレイ|显示器|" +
    "sound|ton|son|sonido|suono|ध्वनि|サウンド|声音"
  )
    .normalize("NFKC")
    .split("|"),
);
const MAC_SETTINGS = "com.apple.systempreferences";

const plain = (text: unknown): string => toText(text).normalize("NFKC").trim().toLowerCase();

export function harmlessSettingsPane(app: unknown, windowTitle: unknown): boolean {
  if (typeof app !== "string" || typeof windowTitle !== "string") return false;
  const page =
    platformSettingsPage(app, windowTitle) ??
    (plain(app) === MAC_SETTINGS ? plain(windowTitle) : "");
  return HARMLESS_SETTINGS_PANES.has(page);
}

const PANE_JUMP_CLICKS: ReadonlySet<string> = new Set(["left_click", "double_click", "click"]);
const PANE_JUMP_ROLES: ReadonlySet<unknown> = new Set([
  "AXRow",
  "AXCell",
  "AXStaticText",
  "AXButton",
]);
/** The sidebar takes a third of the window at its default size. */
const SIDEBAR_FRACTION = 0.4;

/** True for a click in the macOS sidebar that goes to a harmless page. */
export function harmlessPaneJump(
  scene: SurfaceScene | null | undefined,
  act: SurfaceAct | null | undefined,
): boolean {
  const window = scene?.windowBounds;
  const point = act?.dip;
  if (scene?.granted !== true || plain(scene.app) !== MAC_SETTINGS) return false;
  if (!point || !PANE_JUMP_CLICKS.has(act.member ?? "")) return false;
  if (!isFiniteRect(window) || window.w <= 0) return false;
  const [hit] = (scene.targets ?? [])
    .flatMap(({ bounds, role, label }) =>
      isFiniteRect(bounds) && containsPoint(bounds, point) ? [{ bounds, role, label }] : [],
    )
    .toSorted((a, b) => boxArea(a.bounds) - boxArea(b.bounds));
  return (
    hit !== undefined &&
    PANE_JUMP_ROLES.has(hit.role) &&
    HARMLESS_SETTINGS_PANES.has(plain(hit.label)) &&
    hit.bounds.x + hit.bounds.w <= window.x + SIDEBAR_FRACTION * window.w
  );
}
