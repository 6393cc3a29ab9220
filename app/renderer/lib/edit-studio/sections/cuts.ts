/**
 * NAME     cuts: what the editor takes out of the recording
 */
import { valueAt } from "#page/lib/common/records.ts";
import { capitalised, listed } from "#page/lib/common/wording.ts";
import type { Row, Section, Spec, StudioContext } from "./contract.ts";
import { choices, heldFor, isCaptionsOnly, isOn, namesOf, textAt } from "./helpers.ts";

/**
 * Each kind is a row's id and the last part of its path, as in `cut.pauses`. Their order here is
 * the order of the switches and of the words in the summary and the phrase.
 */
const KINDS = ["pauses", "fillers", "retakes"] as const;
const SCOPES = choices([
  ["edit", "The edit"],
  ["captions-only", "Captions only"],
]);
const TIGHTEN = choices([
  ["off", "Off"],
  ["light", "Light"],
  ["medium", "Medium"],
  ["heavy", "Heavy"],
]);
/**
 * Used on the switches alone: the row says "Remove filler words", while the summary and the phrase
 * use the kind itself, "fillers".
 */
const LABELS = { pauses: "pauses", fillers: "filler words", retakes: "retakes" } as const;

export const cuts: Section = {
  id: "cuts",
  title: "Cuts",
  role: "editor",
  line: "Your editor takes out what slows the video down.",
  icon: "cut",
  summary,
  phrase,
  rows,
};

const kindsCut = (spec: Spec) => KINDS.filter((kind) => isOn(spec, `cut.${kind}`));

/** The engine then cuts nothing, whatever else is on. */
const isUncut = (spec: Spec): boolean => textAt(spec, "cut.clarity") === "off";

/**
 * Captions only is tested first, so its own wording wins when Tighten is off too. With pauses and
 * fillers on and clarity "light" the result is "Pauses, fillers, light tighten".
 */
function summary(spec: Spec): string {
  if (isCaptionsOnly(spec)) return "Captions only, nothing cut";
  if (isUncut(spec)) return "Nothing cut";
  // Joining no kinds gives an empty string, which falls through to "nothing taken out".
  const kinds = kindsCut(spec).join(", ") || "nothing taken out";
  const clarity = textAt(spec, "cut.clarity");
  return capitalised(clarity ? `${kinds}, ${clarity} tighten` : kinds);
}

function phrase(spec: Spec): string {
  if (isCaptionsOnly(spec) || isUncut(spec)) return "nothing cut";
  const kinds = listed(kindsCut(spec));
  return kinds ? `cut and tighten the ${kinds}` : "a tighter cut";
}

/**
 * The scope row is never held, since it is the way out of captions only. For the same reason
 * Tighten being off holds the three kinds but not the Tighten row itself. When both reasons apply,
 * the kinds show the captions-only one.
 */
function rows(spec: Spec, { picked }: StudioContext): Row[] {
  const cutsNothing = isCaptionsOnly(spec);
  const held = heldFor(cutsNothing && "captions only cuts nothing");
  const usesCameras = isOn(spec, "cameras");
  const cameras = namesOf(picked?.cameras);
  const styleVideo = picked?.reference || null;
  return [
    {
      id: "scope",
      label: "What to cut",
      kind: "segmented",
      path: "cut.scope",
      value: textAt(spec, "cut.scope"),
      options: SCOPES,
    },
    ...KINDS.map((kind): Row => ({
      id: kind,
      label: `Remove ${LABELS[kind]}`,
      kind: "switch",
      path: `cut.${kind}`,
      value: valueAt(spec, `cut.${kind}`),
      held: held ?? heldFor(isUncut(spec) && "Tighten is off, so nothing is cut"),
    })),
    {
      id: "clarity",
      label: "Tighten",
      kind: "segmented",
      path: "cut.clarity",
      value: textAt(spec, "cut.clarity"),
      options: TIGHTEN,
      held,
    },
    {
      id: "cameras",
      label: "Cut between cameras",
      kind: "switch",
      path: "cameras",
      value: usesCameras,
      held,
      note: cutsNothing ? undefined : "Other recordings of this same moment",
    },
    ...pickRows(),
  ];

  function pickRows(): Row[] {
    if (cutsNothing) return [];
    // This row writes to the same path as the camera switch, so it needs an id of its own; `value`
    // is what keeps the switch on.
    const others: Row = {
      id: "cameraFiles",
      label: "Other cameras",
      kind: "choose",
      path: "cameras",
      value: true,
      pick: "cameras",
      chosen: cameras.join(", ") || null,
      note: cameras.length > 0 ? undefined : "Choose them before you show the plan",
    };
    const reference: Row = {
      id: "styleVideo",
      label: "Video to edit like",
      kind: "choose",
      path: "style.reference",
      value: "style",
      pick: "reference",
      chosen: styleVideo,
      note: styleVideo
        ? "Only its style is used; your recording stays as it is"
        : "Choose it before you show the plan",
    };
    // A file is asked for only while the spec uses it: the cameras when their switch is on, the
    // video when the style comes from a reference.
    return [
      ...(usesCameras ? [others] : []),
      ...(textAt(spec, "style.reference") === "style" ? [reference] : []),
    ];
  }
}
