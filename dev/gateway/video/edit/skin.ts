/**
 * NAME     skin: the skin touch-up of an edit as effects of Final Cut Pro
 * PURPOSE  An effect goes into the edit once the user's Final Cut has shown that it keeps it. Until then it waits in
 *          a check project.
 * SCOPE    keptSteps and heldSteps of a touch-up, and how they stand in a project
 */
import { EFFECTS as SIMULATED } from "#dev/editors/final-cut-effects.ts";
import {
  type EffectId,
  EFFECTS,
  MASK_KEYS,
  STEP_NAMES,
  type StepId,
} from "#main/editing/fcp/proof/read-back/effect-tables.ts";
import type { MaskEllipse } from "#main/editing/analysis/skin/masks.ts";
import type { FaceShapes } from "#main/editing/analysis/skin/skin-facts.ts";
import { isRecord, recordsIn, toText } from "#main/shared/values.ts";
import type { EditParams, RecordingFacts } from "#main/shared/video-wire.ts";
import type { TouchUp } from "./touch-up.ts";
import { xml } from "../projects/xml-text.ts";

export interface SkinStep {
  step: StepId;
  effect: EffectId;
  /** By their ids. */
  values: Readonly<Record<string, string>>;
}

/** In the order in which they work. */
function stepsOf({ smooth, lift, redness, shine, hue, isNoisy }: TouchUp): SkinStep[] {
  const curve = (...points: number[][]) =>
    points.map((point) => point.map((value) => Math.round(value * 1000) / 1000).join()).join(" ");
  const red = Math.min(0.99, Math.max(0.01, hue));
  const soft = { amount: String(smooth), sharpness: isNoisy ? "2" : "3" };
  const luma = (...points: number[][]) => ({ luma: curve([0, 0], ...points) });
  const dull = { hueVsSat: curve([0, 0.5], [red, 0.5 - redness], [1, 0.5]) };
  return [
    { step: "even", effect: "color-curves", values: luma([0.5, 0.5 + lift], [1, 1]) },
    { step: "smooth", effect: "noise-reduction", values: soft },
    ...(shine > 0
      ? [
          {
            step: "shine" as const,
            effect: "color-curves" as const,
            values: luma([0.7, 0.7], [1, 1 - shine]),
          },
        ]
      : []),
    { step: "redness", effect: "hs-curves", values: dull },
  ];
}

export const keptSteps = (params: EditParams, touchUp: TouchUp | null): SkinStep[] =>
  touchUp ? stepsOf(touchUp).filter((step) => isKept(params, step)) : [];
export const heldSteps = (params: EditParams, touchUp: TouchUp | null): SkinStep[] =>
  touchUp ? stepsOf(touchUp).filter((step) => !isKept(params, step)) : [];

/** Without the masks or the smoothing, nothing goes into the edit. */
function isKept({ skin }: EditParams, { effect, values }: SkinStep): boolean {
  const { maskShape, effects = {} } = skin ?? {};
  const proven = effects[effect];
  return (
    maskShape !== undefined &&
    effects["noise-reduction"]?.uid !== undefined &&
    proven?.uid !== undefined &&
    Object.keys(values).every((id) => proven.params[id])
  );
}

/** What the plan says of it. `touchUp` is null once no face was found. */
export function skinNote({ retouch, skin }: EditParams, touchUp?: TouchUp | null): string {
  if (touchUp === null) return "Skin: no touch-up, as no face could be read.";
  const isProven = skin?.maskShape && skin.effects?.["noise-reduction"];
  const rest = isProven ? "" : " The steps wait in a scratch project.";
  return (
    `Skin: a ${retouch} touch-up keeps eyes, brows and lips sharp. Nothing changes where no face is found.` +
    rest
  );
}

// ---- In a project

const idOf = (effect: EffectId): string => `r-${effect}`;

export function skinResources({ skin }: EditParams, steps: readonly SkinStep[]): string[] {
  return [...new Set(steps.map(({ effect }) => effect))].map((effect) => {
    const { label } = EFFECTS[effect];
    const uid = skin?.effects?.[effect]?.uid ?? SIMULATED[label]?.uid ?? "";
    return `<effect id="${idOf(effect)}" name="${label}" uid="${xml(uid)}"/>`;
  });
}

export function skinFilters(
  { skin, source }: EditParams,
  steps: readonly SkinStep[],
  shapes: FaceShapes,
): string {
  const { face, eyes = [], lips = [] } = shapes;
  const masks = [
    maskShape("Face", face, { source, isOut: false }),
    ...eyes.map((eye) => maskShape("Eye and brow", eye, { source, isOut: true })),
    ...lips.map((lip) => maskShape("Lips", lip, { source, isOut: true })),
    pickedColour(skin?.skinColourMask),
  ].join("");
  return steps
    .map(({ step, effect, values }) => {
      const params = Object.entries(values).map(([id, value]) => {
        const key = skin?.effects?.[effect]?.params[id]?.key;
        const at = key ? ` key="${xml(key)}"` : "";
        return `<param name="${EFFECTS[effect].values[id]}"${at} value="${value}"/>`;
      });
      return (
        `<filter-video-mask><filter-video ref="${idOf(effect)}" name="${STEP_NAMES[step]}">${params.join("")}` +
        `</filter-video>${masks}</filter-video-mask>`
      );
    })
    .join("");
}

/** Final Cut counts from the middle of the picture, to the right and up. */
function maskShape(
  name: string,
  { cx, cy, rx, ry, rot, feather = 0 }: MaskEllipse,
  { source, isOut }: { source: RecordingFacts; isOut: boolean },
): string {
  const numbers = (...values: number[]) => values.map((value) => Math.round(value)).join(" ");
  const place = numbers(cx - source.width / 2, source.height / 2 - cy);
  const param = (label: string, key: string, value: string) =>
    `<param name="${label}" key="${key}" value="${value}"/>`;
  return (
    `<mask-shape name="${name}" blendMode="${isOut ? "subtract" : "add"}">` +
    param("Radius", MASK_KEYS.radius, numbers(rx, ry)) +
    param("Curvature", MASK_KEYS.curvature, "1") +
    param("Feather", MASK_KEYS.feather, numbers(feather)) +
    `<param name="Transforms" key="${MASK_KEYS.transforms}">` +
    param("Position", MASK_KEYS.position, place) +
    param("Rotation", MASK_KEYS.rotation, numbers(-rot)) +
    "</param></mask-shape>"
  );
}

/** The skin that the user once picked in this recording, as Final Cut wrote it. */
function pickedColour(mask: unknown): string {
  if (!isRecord(mask) || typeof mask["data"] !== "string") return "";
  const { type, data, dataKey, params } = mask;
  const key = typeof dataKey === "string" ? ` key="${xml(dataKey)}"` : "";
  const values = recordsIn(params).map((one) => {
    const given = ["name", "key", "value"].filter((name) => typeof one[name] === "string");
    return `<param ${given.map((name) => `${name}="${xml(toText(one[name]))}"`).join(" ")}/>`;
  });
  const kind = type === "HSL" ? "HSL" : "3D";
  return `<mask-isolation type="${kind}"><data${key}>${xml(data)}</data>${values.join("")}</mask-isolation>`;
}
