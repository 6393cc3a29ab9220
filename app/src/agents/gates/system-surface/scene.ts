/**
 * NAME     scene: the accessibility record types that the gate reads
 * PURPOSE  The accessibility reader's records fit these types unchanged. Any field may be missing.
 * SCOPE    Used by the system-surface gate and its callers.
 */
import type { Box } from "#page/lib/common/geometry.ts";

export interface SurfaceElement {
  readonly role?: unknown;
  readonly subrole?: unknown;
  readonly label?: unknown;
  readonly help?: unknown;
  readonly value?: unknown;
  readonly placeholder?: unknown;
  readonly identifier?: unknown;
  /** the element's id on Windows, which no language changes */
  readonly nativeId?: unknown;
  readonly roleDesc?: unknown;
  readonly autocomplete?: unknown;
  readonly focused?: unknown;
  readonly enabled?: unknown;
  /** the `index` of its window */
  readonly win?: number | null | undefined;
  readonly bounds?: Box | null | undefined;
}

export interface SurfaceScene {
  readonly granted?: boolean | undefined;
  readonly pid?: number | null | undefined;
  readonly app?: string | undefined;
  readonly windowTitle?: string | undefined;
  readonly windowBounds?: Box | null | undefined;
  readonly windows?:
    | readonly {
        readonly index: number;
        readonly bounds?: Box | null | undefined;
        readonly focused?: boolean | undefined;
        readonly role?: unknown;
        readonly subrole?: unknown;
        readonly modal?: unknown;
      }[]
    | undefined;
  readonly targets?: readonly SurfaceElement[] | undefined;
}
