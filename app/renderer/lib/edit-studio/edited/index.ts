/**
 * NAME     edited: a made edit for the Studio's timeline and player
 * PURPOSE  The edit is laid out once for each version. Any frame of it can then be asked about.
 * SCOPE    EditStudioEdited, and the layout's types
 * NOTES    Pure. Every question about a layout that is not `ok` has an empty answer.
 */
import { captionAt, clipAt, cutsOf, titlesAt, zoomAt } from "./at-frame.ts";
import { fromSpec, TITLE_KINDS } from "./from-spec.ts";
import { logoBoxOf } from "./logo-box.ts";
import { fpsOf, ticksOf, timecodeOf } from "./ruler.ts";

export type * from "./types.ts";

export const EditStudioEdited = Object.freeze({
  fromSpec,
  clipAt,
  zoomAt,
  captionAt,
  titlesAt,
  cutsOf,
  timecodeOf,
  fpsOf,
  ticksOf,
  logoBoxOf,
  TITLE_KINDS,
});
