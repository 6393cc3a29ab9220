/**
 * NAME     skin: the skin touch-up, and where its one-time check in Final Cut stands
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import type { Row, Section, SkinProofStatus, Spec, StudioContext } from "./contract.ts";
import { choices, computerOf, heldFor, labelOf, SUMMARY_MAX, textAt } from "./helpers.ts";

/**
 * The null choice stands for no touch-up, so an unset field and "Off" are the same state, and
 * `said` gives no words for it.
 */
const STRENGTHS = choices([
  [null, "Off"],
  ["subtle", "Subtle"],
  ["natural", "Natural"],
  ["stronger", "Stronger"],
]);
/** Editors without a touch-up that the edit can carry. */
const NO_TOUCH_UP: ReadonlyMap<string, string> = new Map([
  ["premiere", "Premiere Pro has no skin smoothing of its own"],
  ["resolve", "Resolve’s Face Refinement is added by hand"],
]);

export const skin: Section = {
  id: "skin",
  title: "Skin",
  role: "colourist",
  line: "Your colourist evens the skin and keeps the eyes sharp",
  icon: "skin",
  summary,
  phrase,
  rows,
};

/** "Natural touch-up", or null when it is off. */
function said(spec: Spec): string | null {
  const strength = textAt(spec, "skin.retouch");
  const label = strength && labelOf(STRENGTHS, strength);
  return label ? `${label} touch-up` : null;
}

/** The touch-up goes into the edit itself, not into a check project beside it. */
function isInEdit(proof: SkinProofStatus | undefined): boolean {
  // Both must hold: masks proven and "Noise Reduction" among the proven steps. A missing proof or
  // list gives undefined, which the comparison turns into false.
  return proof?.masks === "proven" && proof.proven?.includes("Noise Reduction") === true;
}

/**
 * The reason the touch-up can't be used, or null. An editor in NO_TOUCH_UP wins over everything
 * else, and a missing editor counts as Final Cut. After that it is held only when the check is off
 * and the proof doesn't yet let it into the edit, so a finished proof keeps it usable even with
 * the check off.
 */
function whyHeld(ctx: StudioContext): string | null {
  const why = NO_TOUCH_UP.get(ctx.editor ?? "finalcut");
  if (why) return why;
  const isCheckOff = ctx.editorOnly || ctx.caps?.skinCheckOff === true;
  if (!isCheckOff || isInEdit(ctx.caps?.skinProof)) return null;
  return `Held in this version. Nothing from your recording leaves ${computerOf(ctx)}`;
}

function summary(spec: Spec, ctx: StudioContext): string {
  const words = said(spec);
  if (!words) return "Off";
  if (whyHeld(ctx)) return cutText(`Held: ${words}`, SUMMARY_MAX);
  // With "natural" set, a finished proof gives "Natural touch-up"; before that it reads "Natural
  // touch-up, in a check".
  return isInEdit(ctx.caps?.skinProof) ? words : cutText(`${words}, in a check`, SUMMARY_MAX);
}

function phrase(spec: Spec, ctx: StudioContext): string {
  const words = said(spec);
  // Speaks only of what ends up in the edit itself, so a touch-up that is held or still bound for
  // the check project adds no words.
  if (!words || whyHeld(ctx) || !isInEdit(ctx.caps?.skinProof)) return "";
  return `a ${words.toLowerCase()}`;
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  const why = whyHeld(ctx);
  const proof = ctx.caps?.skinProof;
  // A held row offers no retry. The list is copied into the row below, so the row never shares its
  // array with the caps.
  const retry = why ? [] : (proof?.retry ?? []);
  return [
    {
      id: "retouch",
      label: "Skin touch-up",
      kind: "segmented",
      path: "skin.retouch",
      value: textAt(spec, "skin.retouch"),
      options: STRENGTHS,
      held: heldFor(why),
      note: why
        ? undefined
        : `${proofLine(proof)}. Eyes, brows and lips stay sharp; none if there’s no face`,
      ...(retry.length > 0 && { retry: [...retry] }),
    },
  ];
}

/**
 * The order of the tests matters: not run yet, then in the edit, then the two unfinished mask
 * answers, and last whatever remains, such as proven masks without "Noise Reduction".
 */
function proofLine(proof: SkinProofStatus | undefined): string {
  if (!proof?.ran)
    return "Until Final Cut confirms it once, the touch-up goes in a separate check project, not your edit";
  if (isInEdit(proof)) {
    // Entries without a `what` are not counted, so a list holding only those still reads as fully
    // confirmed.
    const waiting = (proof.held ?? []).filter(({ what }) => what).length;
    if (waiting === 0) return "Final Cut confirmed it on this Mac";
    const steps = waiting === 1 ? "one step waits" : `${waiting} steps wait`;
    return `Final Cut confirmed it; ${steps} in the check project`;
  }
  if (proof.masks === "said-no")
    return "You said the outlines weren’t on your face; you can look again";
  if (proof.masks === "to-look")
    return "Final Cut kept the outlines; look at them in the check project";
  return "Final Cut didn’t keep every step yet; it goes in the check project";
}
