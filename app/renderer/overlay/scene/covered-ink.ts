/**
 * NAME     covered-ink: hides a scene's marks while nothing that they mark can be seen
 * PURPOSE  The user may close the window beneath, or bring another app's over it.
 * SCOPE    hideCoveredInk, once for every step that plays
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import { api } from "../bridge.ts";
import { page, sceneRoot } from "../page-state.ts";
import { residentAway, residentShow } from "../resident/index.ts";
import { isLiveLayer, type SceneLayer } from "./layer.ts";
import { pause } from "./timing.ts";

/** Soon after a mark is drawn, to learn which app it is in. */
const FIRST_LOOK_MS = 400;
const LOOK_MS = 1500;
const COVERED = "moxel-covered";

/** `layerNow` returns null once another step has replaced this one. */
export async function hideCoveredInk(
  sceneId: number,
  layerNow: () => SceneLayer | null,
): Promise<void> {
  showInk(true);
  /** The app at each marked place when it was first looked at. */
  const apps = new Map<string, number>();
  let waitMs = FIRST_LOOK_MS;
  while (await pause(waitMs, sceneId)) {
    const layer = layerNow();
    if (!layer) return;
    // A lesson is drawn for its own sake, whatever is beneath.
    const marked = layer.look.lesson ? [] : layer.markAreas.map(boxCenter);
    if (marked.length === 0) continue;
    waitMs = LOOK_MS;
    const found = await appsAt(marked.map(({ x, y }) => ({ x: x / layer.k, y: y / layer.k })));
    if (!found || !isLiveLayer(layer)) continue;
    const seen = marked.filter(({ x, y }, at) => {
      const [place, app = 0] = [`${x},${y}`, found[at]];
      if (app !== null && !apps.has(place)) apps.set(place, app);
      return apps.get(place) === app;
    });
    showInk(seen.length > 0);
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

async function appsAt(
  points: readonly { x: number; y: number }[],
): Promise<(number | null)[] | null> {
  try {
    return (await api()?.moxelAppsAt(points)) ?? null;
  } catch {
    return null;
  }
}
