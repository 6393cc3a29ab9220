/**
 * NAME     viewer: the preview of a plan, its shape and its transport
 */
import { valueAt } from "#page/lib/common/records.ts";
import { timecodeOf } from "../edited/ruler.ts";
import { EditStudioPreview } from "../preview-card.ts";
import type { Option, Section, Spec, StudioContext } from "../sections/contract.ts";
import { MADE, rowOf } from "./rows.ts";
import type { Button, EditorInput, Preview, Transport } from "./types.ts";
import { durationOf, positive, rateOf } from "./values.ts";

const USUAL_RATE = 25;

export const SHAPE_OPTIONS: readonly Option[] = Object.freeze([
  { value: "source", label: "As recorded" },
  { value: "16:9", label: "Widescreen 16:9" },
  { value: "9:16", label: "Vertical 9:16" },
  { value: "1:1", label: "Square 1:1" },
  { value: "4:5", label: "Portrait 4:5" },
]);

export function previewOf(
  sections: readonly Section[],
  spec: Spec,
  ctx: StudioContext,
  o: Pick<EditorInput, "stills" | "moment" | "reduceMotion">,
  isMade = false,
): Preview {
  const { stills = null, moment = 0 } = o;
  const reduceMotion = Boolean(o.reduceMotion || ctx.reduceMotion);
  // Each layer is copied, tagged with its section and held still when either setting asks for less
  // motion; the section's own object stays as it was.
  const layers = sections.flatMap((page) =>
    (page.preview?.(spec, ctx) ?? []).map((layer) =>
      Object.assign({}, layer, {
        section: page.id,
        still: reduceMotion || layer.still === true,
      }),
    ),
  );
  const usable = (stills || []).filter(
    ({ url, at_s }) => url.startsWith("data:image/jpeg;base64,") && typeof at_s === "number",
  );
  // Stepping may go past either end, and the remainder brings it back: with three stills, 4 gives
  // 1, and -1 stays -1, which at() reads as the last. With no usable still the remainder is NaN,
  // which at() takes as 0 and finds nothing, so at_s is null.
  const at = Number.isInteger(moment) ? moment % usable.length : 0;
  return {
    card: EditStudioPreview.card({ layers, spec, ctx, stills, moment, reduceMotion }),
    shape: rowOf("preview", {
      id: "shape",
      label: "Shape",
      kind: "menu",
      path: "shape.aspect",
      value: valueAt(spec, "shape.aspect"),
      options: SHAPE_OPTIONS,
      held: isMade ? { why: MADE } : undefined,
    }),
    at_s: usable.at(at)?.at_s ?? null,
  };
}

export function transportOf({ card, at_s }: Preview, ctx: StudioContext): Transport {
  // The card decides which controls exist. Its one "moment" control yields both Back and Forward,
  // so they come and go together.
  const another = card.controls.find(({ id }) => id === "moment");
  const play = card.controls.find(({ id }) => id === "play");
  const duration = durationOf(ctx.source);
  return {
    prev: another ? button("prev", "Back", "Show the moment before") : null,
    play: play ? button("play", "Play", play.name) : null,
    next: another ? button("next", "Forward", another.name) : null,
    at: timecode(at_s ?? 0, ctx),
    length: duration ? timecode(duration, ctx) : null,
  };
}

export function editedTransportOf(
  edit: { frames: number; fps: { whole: number } },
  frame: number,
  playing: boolean,
): Transport {
  return {
    prev: button("prev", "Back", "Go to the cut before"),
    play: playing
      ? button("play", "Pause", "Pause your edit")
      : button("play", "Play", "Play your edit"),
    next: button("next", "Forward", "Go to the next cut"),
    at: frameCode(frame, edit.fps),
    length: frameCode(edit.frames, edit.fps),
  };
}

/**
 * The key is what the page finds the button by when it gives focus back.
 */
const button = (id: string, label: string, name: string): Button => ({
  key: `preview.${id}`,
  id,
  label,
  name,
});

/** "HH:MM:SS:FF" at the recording's rate. The small amounts undo what floating point loses. */
export function timecode(seconds: unknown, ctx: StudioContext): string {
  // Rates are rounded to whole frames, so 30000/1001 counts as 30. An unreadable rate counts as
  // 25, and one under 0.5 as 1.
  const whole = Math.max(1, Math.round(rateOf(ctx.source) ?? USUAL_RATE));
  const given = positive(seconds) ?? 0;
  const full = Math.floor(given + 1e-9);
  // At 25 frames a second, 0.03999999 gives 0.99999975 frames, which the small amount lifts to
  // frame 1.
  const part = Math.floor(Math.max(0, given - full) * whole + 1e-6);
  // Without the cap, 1.99999999 would give frame 25 within second 1, a number that a second of 25
  // frames doesn't have; it stays at 24.
  return timecodeOf(full * whole + Math.min(part, whole - 1), { whole });
}

/** "HH:MM:SS:FF" of a frame of the movie. */
export const frameCode = timecodeOf;
