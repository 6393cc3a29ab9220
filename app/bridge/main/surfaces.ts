/**
 * NAME     surfaces: everything that the main bridge exposes to a page
 * PURPOSE  One list for the bridge, the pages' types and the tests.
 * SCOPE    createMainSurfaces, MainSurfaces
 */
import type { Bound } from "../wire.ts";
import { createCua } from "./agent.ts";
import { createConnectors, createEditing, createJobs } from "./lanes.ts";
import { createOv } from "./ov.ts";
import { createMoxel, createVoice } from "./voice.ts";

export type MainSurfaces = ReturnType<typeof createMainSurfaces>;

export function createMainSurfaces(bound: Bound, host: Parameters<typeof createOv>[1]) {
  return {
    ov: createOv(bound, host),
    cua: createCua(bound),
    jobs: createJobs(bound),
    editing: createEditing(bound),
    connectors: createConnectors(bound),
    voice: createVoice(bound),
    moxel: createMoxel(bound),
  };
}
