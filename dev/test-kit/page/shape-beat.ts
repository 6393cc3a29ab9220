/**
 * NAME     shape-beat: a shape of a drawing script, without a label
 * SCOPE    Exports shape, for tests of the overlay's geometry and painters.
 */
import type { Pair } from "#page/lib/common/geometry.ts";

export const shape = <Kind extends string>(kind: Kind, ...coords: Pair[]) => ({
  kind: "shape" as const,
  shape: kind,
  coords,
  label: "",
});
