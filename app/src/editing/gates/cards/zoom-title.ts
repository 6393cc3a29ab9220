/**
 * NAME     zoom-title: holds the user's own zoom title back until a render has proven that it zooms
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

export const ZOOM_TITLE_PROVEN = false;
const MAX_NAME = 60;

export interface ZoomTitleUse {
  template: UnknownRecord | null;
  /** Named on the plan card. */
  held: { name: string } | null;
}

export function zoomTitleUse(
  found: unknown,
  { proven = ZOOM_TITLE_PROVEN, zooms = true }: { proven?: boolean; zooms?: boolean } = {},
): ZoomTitleUse {
  if (!isRecord(found) || !zooms) return { template: null, held: null };
  if (proven) return { template: found, held: null };
  const name = typeof found["name"] === "string" ? found["name"].trim().slice(0, MAX_NAME) : "";
  return { template: null, held: { name } };
}
