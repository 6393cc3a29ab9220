/**
 * NAME     wire-grounding: what a reply marks, held to the app it was written about
 * PURPOSE  a typed reply's marks stand on what their labels name
 * SCOPE    services.checkTypedLabels
 */
import type { Root } from "../root.ts";
import { _labelCheckTypedTargets } from "#main/moxel/grounding/label-check/typed-target-check.ts";
import type {} from "../overlay/wire.ts";

export function onReady({ services }: Root): void {
  services.checkTypedLabels = (beats) =>
    _labelCheckTypedTargets(beats, services.lastScreenRead?.());
}
