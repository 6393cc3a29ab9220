/**
 * NAME     browser-bridge: merges a page's DOM controls with those from the accessibility reader
 * PURPOSE  While one of our own pages has focus, a walkthrough reads its controls directly from the
 *          page.
 * SCOPE    captureSnapshot, mergeWithAx, isChromiumApp
 * NOTES    No other program's page is ever read. Bounds leave as {x, y, w, h} in global points.
 */
import { withTimeout } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { GroundTarget } from "../ax-ground/index.ts";
import { MAX_LABEL_LEN, MAX_TARGETS, SNAPSHOT_SCRIPT } from "./page-script.ts";

export * from "./page-script.ts";
export const SNAPSHOT_TIMEOUT_MS = 3000;

/** One of our pages, and the screen position of its content. */
export interface HostedPage {
  executeJavaScript(code: string): Promise<unknown>;
  getZoomFactor(): number;
}

export interface PageTarget {
  label: string;
  role: string;
  tag: string;
  bounds: Box | null;
  attrs: Readonly<Record<string, unknown>>;
}

export interface PageSnapshot {
  url: string;
  title: string;
  viewport: { width: number; height: number };
  scrollY: number;
  targetCount: number;
  /** Null when the position is unknown; bounds are then page-relative. */
  origin: Point | null;
  targets: PageTarget[];
}

interface SnapshotOptions {
  timeout?: number;
  origin?: Point | null;
  clock?: Pick<Clock, "after">;
}

/** Returns null when the page is destroyed, throws or times out. */
export async function captureSnapshot(
  page: HostedPage | null,
  { timeout, origin = null, clock = systemClock }: SnapshotOptions = {},
): Promise<PageSnapshot | null> {
  if (!page) return null;
  try {
    const answer = await withTimeout(
      clock,
      timeout || SNAPSHOT_TIMEOUT_MS,
      page.executeJavaScript(SNAPSHOT_SCRIPT),
    );
    if (!isRecord(answer)) return null;
    const zoom = page.getZoomFactor();
    const lift = { origin, zoom: Number.isFinite(zoom) && zoom > 0 ? zoom : 1 };
    const { viewport, targets } = answer;
    const { width, height } = isRecord(viewport) ? viewport : {};
    return {
      url: toText(answer["url"]),
      title: toText(answer["title"]),
      viewport: { width: Number(width) || 0, height: Number(height) || 0 },
      scrollY: Number(answer["scrollY"]) || 0,
      targetCount: Number(answer["targetCount"]) || 0,
      origin,
      targets: (Array.isArray(targets) ? targets.slice(0, MAX_TARGETS) : [])
        .filter(isRecord)
        .map((target) => readTarget(target, lift)),
    };
  } catch {
    return null;
  }
}

function readTarget(
  { label, role, tag, bounds, attrs }: Record<string, unknown>,
  { origin, zoom }: { origin: Point | null; zoom: number },
): PageTarget {
  const inPage = normalizeBounds(bounds);
  const onScreen = inPage &&
    origin && {
      x: Math.round(inPage.x * zoom + origin.x),
      y: Math.round(inPage.y * zoom + origin.y),
      w: Math.round(inPage.w * zoom),
      h: Math.round(inPage.h * zoom),
    };
  return {
    label: cutText(toText(label), MAX_LABEL_LEN),
    role: toText(role),
    tag: toText(tag),
    bounds: onScreen ?? inPage,
    attrs: isRecord(attrs) ? attrs : {},
  };
}

/** Also accepts `width` and `height`; returns only `w` and `h`. */
export function normalizeBounds(bounds: unknown): Box | null {
  if (!isRecord(bounds)) return null;
  const { x, y, w = bounds["width"], h = bounds["height"] } = bounds;
  const whole = (value: unknown): number => {
    const rounded = typeof value === "number" ? Math.round(value) : 0;
    return Number.isFinite(rounded) ? rounded : 0;
  };
  return { x: whole(x), y: whole(y), w: whole(w), h: whole(h) };
}

// ---- both together --------------------------------------------------------------------------------------------------

export type MergedTarget<T extends GroundTarget = GroundTarget> =
  | (PageTarget & { source: "dom" })
  /** Has no accessibility token, since the page also supplies its data. */
  | (PageTarget & { source: "both" })
  | (T & { source: "ax" });

/** Page elements come first. Elements with the same name are merged. */
export function mergeWithAx<T extends GroundTarget>(
  page: readonly PageTarget[],
  read: readonly T[],
): MergedTarget<T>[] {
  const byLabel = new Map<string, T>();
  for (const target of read) if (target.label) byLabel.set(target.label.toLowerCase(), target);
  const seen = new Set<string>();
  const merged = page.map((target): MergedTarget<T> => {
    const key = target.label.toLowerCase();
    const same = byLabel.get(key);
    if (!same) return { ...target, source: "dom" };
    seen.add(key);
    const { label, role, bounds } = same;
    const { tag, attrs } = target;
    return {
      label: label || target.label,
      role: role || target.role,
      bounds: bounds ?? target.bounds,
      source: "both",
      tag,
      attrs,
    };
  });
  const others = read
    .filter(({ label = "" }) => !seen.has(label.toLowerCase()))
    .map((target): MergedTarget<T> => ({ ...target, source: "ax" }));
  return [...merged, ...others].slice(0, MAX_TARGETS);
}

const CHROMIUM = ["chrome", "chromium", "edge", "brave", "arc", "opera", "vivaldi", "electron"];

/** Matches the identifier or process name, including by substring. */
export function isChromiumApp(id: string | null | undefined): boolean {
  const name = id?.toLowerCase() ?? "";
  return CHROMIUM.some((word) => name.includes(word));
}
