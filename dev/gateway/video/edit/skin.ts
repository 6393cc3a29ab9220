/**
 * NAME     skin: the skin touch-up of an edit for Final Cut Pro
 * PURPOSE  Until the user's Final Cut has shown that it keeps the effects, they go into a check project.
 * SCOPE    skinSteps and skinEffects, for the edit's own project or the check project
 */
import { EFFECTS } from "#dev/editors/final-cut-effects.ts";
import type { EditParams } from "#main/shared/video-wire.ts";

const MASK =
  '<mask-shape name="Face"><param name="Radius" key="160" value="120"/><param name="Feather" key="102" value="30"/></mask-shape>';
/** On the face, in the order in which they work. */
const STEPS = [
  { name: "Skin even", effect: "Color Curves", values: { Luma: "0,0 0.5,0.52 1,1" } },
  { name: "Skin smooth", effect: "Noise Reduction", values: { Amount: "4", Sharpness: "3" } },
  {
    name: "Skin redness",
    effect: "Hue/Saturation Curves",
    values: { "Hue vs. Saturation": "0,0.5 0.05,0.46 1,0.5" },
  },
];

/** The proof covers the masks and the smoothing. */
export function isInEdit({ retouch, skin }: EditParams): boolean {
  return Boolean(retouch && skin?.maskShape && skin.effects?.["noise-reduction"]);
}

export function skinNote(params: EditParams): string {
  const rest = isInEdit(params) ? "" : " The steps wait in a scratch project.";
  return `Skin: a ${params.retouch} touch-up keeps eyes, brows and lips sharp.${rest}`;
}

const idOf = (effect: string): string => `r-${EFFECTS[effect]?.uid}`;

export const skinEffects = (): string[] =>
  STEPS.map(
    ({ effect }) => `<effect id="${idOf(effect)}" name="${effect}" uid="${EFFECTS[effect]?.uid}"/>`,
  );

export const skinSteps = (): string =>
  STEPS.map(({ name, effect, values }) => {
    const params = Object.entries(values).map(
      ([value, set]) => `<param name="${value}" value="${set}"/>`,
    );
    return (
      `<filter-video-mask><filter-video ref="${idOf(effect)}" name="${name}">${params.join("")}` +
      `</filter-video>${MASK}</filter-video-mask>`
    );
  }).join("");
