/**
 * NAME     paths: the way from one place of the office to another
 * PURPOSE  Every walk follows the lines between the hubs.
 * SCOPE    hubRoute, pathTo. Pure.
 */
import { EDGES, type HqSpot, type HubId, HUBS, type Place } from "./spots.ts";

const HUB_IDS = Object.keys(HUBS).filter((id): id is HubId => id in HUBS);

export function distanceBetween(a: Place, b: Place): number {
  return Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

/** Returns the shortest way, both ends included. Hubs without a connection are joined directly. */
export function hubRoute(from: HubId, to: HubId): HubId[] {
  if (from === to) return [from];
  const distance = new Map<HubId, number>([[from, 0]]);
  const cameFrom = new Map<HubId, HubId>();
  const unvisited = new Set(HUB_IDS);
  for (;;) {
    let nearest: HubId | null = null;
    for (const hub of unvisited)
      if (far(distance, hub) < (nearest ? far(distance, nearest) : Infinity)) nearest = hub;
    if (!nearest) return [from, to];
    if (nearest === to) break;
    unvisited.delete(nearest);
    for (const [a, b] of EDGES) {
      const next = a === nearest ? b : b === nearest ? a : null;
      if (!next || !unvisited.has(next)) continue;
      const through = far(distance, nearest) + distanceBetween(HUBS[nearest], HUBS[next]);
      if (through >= far(distance, next)) continue;
      distance.set(next, through);
      cameFrom.set(next, nearest);
    }
  }
  const route: HubId[] = [to];
  for (let hub = cameFrom.get(to); hub; hub = cameFrom.get(hub)) route.unshift(hub);
  return route;
}

export interface Step extends Place {
  /** Null at the end, which is a spot. */
  hub: HubId | null;
}

/** Starts at the given hub, or at the nearest one. */
export function pathTo(from: Place, spot: HqSpot, fromHub: HubId = nearestHub(from)): Step[] {
  const steps: Step[] = hubRoute(fromHub, spot.hub).map((hub) => ({ ...HUBS[hub], hub }));
  const [first, second] = steps;
  // Do not walk back to a hub that lies behind.
  if (first && second && second.y === from.y)
    if (distanceBetween(from, second) < distanceBetween(from, first) + 0.01) steps.shift();
  return [...steps, { x: spot.x, z: spot.z, y: spot.y, hub: null }];
}

/** Counts the height between the floors. */
function nearestHub(from: Place): HubId {
  return HUB_IDS.reduce((best, hub) =>
    distanceBetween(from, HUBS[hub]) < distanceBetween(from, HUBS[best]) ? hub : best,
  );
}

function far(distance: ReadonlyMap<HubId, number>, hub: HubId): number {
  return distance.get(hub) ?? Infinity;
}
