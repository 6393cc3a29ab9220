/**
 * NAME     covered-ink: hides a scene's marks while nothing that they mark can be seen
 * PURPOSE  The user may close the window beneath, or bring another app's over it.
 * SCOPE    hideCoveredInk, once for every step that plays
 */
import type { AppsAt } from "#bridge/types/overlay.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import { api } from "../bridge.ts";
import { page, sceneRoot } from "../page-state.ts";
import { residentAway, residentShow } from "../resident/index.ts";
import { isLiveLayer, type SceneLayer } from "./layer.ts";
import { pause } from "./timing.ts";

/** Soon after a mark is drawn, while its app is most likely in front. */
const FIRST_LOOK_MS = 400;
const LOOK_MS = 1500;
const COVERED = "moxel-covered";

/** `layerNow` returns null once another step has replaced this one. */
export async function hideCoveredInk(
  sceneId: number,
  layerNow: () => SceneLayer | null,
): Promise<void> {
  showInk(true);
  /** The app that the answer is about. */
  let app: number | null = null;
  /** The marked places that were seen in its windows. No other mark is known to be covered. */
  const places = new Set<string>();
  let waitMs = FIRST_LOOK_MS;
  while (await pause(waitMs, sceneId)) {
    const layer = layerNow();
    if (!layer) return;
    // A lesson is drawn for its own sake, whatever is beneath, and a note may be copied into another app.
    const isForItself = layer.look.lesson || layer.inkTexts.length > 0;
    const marked = isForItself ? [] : layer.markAreas.map(boxCenter);
    if (marked.length === 0) {
      showInk(true);
      continue;
    }
    waitMs = LOOK_MS;
    const found = await appsAt(marked.map(({ x, y }) => ({ x: x / layer.k, y: y / layer.k })));
    if (!found || !isLiveLayer(layer)) continue;
    // A later question can be about another app.
    app ??= found.asked;
    if (app === null) return;
    const covered = marked.filter(({ x, y }, at) => {
      const place = `${x},${y}`;
      const isInFront = found.inFront[at] === app;
      if (isInFront) places.add(place);
      return places.has(place) && !isInFront;
    });
    showInk(covered.length < marked.length);
  }
}

/** Moxel stands beside his ink, so he goes back to his corner while it is hidden. */
function showInk(isOn: boolean): void {
  const { classList } = sceneRoot();
  if (classList.contains(COVERED) !== isOn) return;
  classList.toggle(COVERED, !isOn);
  if (!isOn) attempt(residentShow);
  else if (page.teach) attempt(residentAway);
}

async function appsAt(points: readonly { x: number; y: number }[]): Promise<AppsAt | null> {
  try {
    return (await api()?.moxelAppsAt(points)) ?? null;
  } catch {
    return null;
  }
}
