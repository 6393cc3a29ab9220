/**
 * NAME     bridges: types of the bridges on `window`
 * PURPOSE  Pages call the main process by typed members, and nothing else is looked up on `window`.
 * SCOPE    Types only. The main bridge is exposed in the main window, the overlays and the marking
 *          window; each other bridge in its own page.
 */
import type { MainSurfaces } from "#bridge/main/surfaces.ts";
import type { Panel } from "#bridge/panel/panel.ts";
import type { RenderEngine } from "#bridge/render-engine/engine.ts";
import type { Studio } from "#bridge/studio/studio.ts";

export type { MainSurfaces } from "#bridge/main/surfaces.ts";

declare global {
  interface Window extends Readonly<MainSurfaces> {
    readonly panel: Panel;
    readonly studio: Studio;
    readonly renderEngineBridge: RenderEngine;
  }
}
