/**
 * NAME     proof-cards: an editor confirms once that it keeps an effect
 * SCOPE    The cards and the lines of Final Cut Pro's and Premiere Pro's proofs
 */
import { isPositiveCount } from "#main/shared/values.ts";
import { type LaneCard, sheet } from "./sheet.ts";
import { capitalised, cleanName, listed } from "./text.ts";

/**
 * Names the effects that need the user's hand. proofHandCard skips a kind that has no entry here,
 * so a new kind needs one to be mentioned.
 */
const HAND_WORDS: ReadonlyMap<string, string> = new Map([
  ["noise-reduction", "Noise Reduction"],
  ["curves", "the curves"],
  ["skin-colour", "your skin colour"],
  ["custom-lut", "the Custom LUT effect"],
]);

export function proofCard({ count }: { count?: number }): LaneCard {
  // A missing count reads as one effect; the plural needs a valid count above 1.
  const several = isPositiveCount(count) && count > 1;
  return sheet("proof", {
    title: `Final Cut needs to confirm ${several ? "some effects" : "an effect"} once.`,
    subline: "In a scratch library, in about a minute. Nothing in your own library changes.",
  });
}

export function proofLookCard({ project }: { project?: string | null }): LaneCard {
  // If nothing is left of the name, the “on …” phrase goes and the sentence still ends properly.
  const name = cleanName(project, 80);
  return sheet("proof-look", {
    title: "Do the outlines sit on the face?",
    subline: `Look in Final Cut’s viewer${name ? `, on “${name}”` : ""}.`,
  });
}

export function proofHandCard({ kinds = [] }: { kinds?: readonly string[] }): LaneCard {
  // Unknown kinds add nothing, and the wording below follows the steps found, not the kinds passed
  // in. Two kinds with one known give “it stays”; none known gives “one effect”.
  const steps = kinds.flatMap((kind) => HAND_WORDS.get(kind) ?? []);
  return sheet("proof-hand", {
    title: `Only you can show Final Cut ${listed(steps) || "one effect"}.`,
    subline: `I point at each step in the scratch library. Until then, ${steps.length > 1 ? "they stay" : "it stays"} out of your edits.`,
  });
}

/**
 * Uses the same sheet kind as proofCard, so both cards get the same icon and actions. Only the
 * words differ.
 */
export function premiereProofCard(): LaneCard {
  return sheet("proof", {
    title: "Premiere Pro needs to show once that it keeps a colour LUT.",
    subline:
      "A check clip goes in as a new item, and you pick one LUT. Your own sequences don’t change.",
  });
}

/**
 * Lines that depend on counts or names are functions, and the rest are plain strings, so a caller
 * must know which kind it is reading.
 */
export const PROOF_LINES = {
  ask: (count: number) =>
    `Final Cut needs to confirm ${count} ${count === 1 ? "effect" : "effects"} once, in a scratch library. Shall I?`,
  askNotice: "The Final Cut check is on screen.",
  running: "Checking with Final Cut in the scratch library.",
  look: "Look at Final Cut's viewer. Do the outlines sit on the face?",
  lookNotice: "The outline question is on screen.",
  hand: "A few steps only you can do. Shall I walk you through them?",
  handNotice: "The walkthrough offer is on screen.",
  // At most three held effects are named, with no sign that there are more. One confirmed A and
  // held B, C, D and E give “Final Cut confirmed A. Still held: B, C, D.”
  proven(names: readonly string[], held: readonly string[] = []) {
    const confirmed = `Final Cut confirmed ${names.join(", ") || "nothing yet"}.`;
    return held.length > 0 ? `${confirmed} Still held: ${held.slice(0, 3).join(", ")}.` : confirmed;
  },
  onFace: "Thanks. Your next edit with a skin touch-up puts it in your project.",
  offFace: "Okay. The touch-up stays out of your edits until the outlines sit right.",
  /** `why` is what the export lacks, in a few words. */
  handDone(ok: number, held: number, why = "") {
    // With nothing held, why is ignored and no later check is promised.
    if (held === 0) return `Done. ${ok} confirmed.`;
    const reason = why && ` ${capitalised(why)}. I'll ask again after your next edit.`;
    return `Done. ${ok} confirmed; ${held} still held.${reason}`;
  },
  declined: "Okay. Nothing goes into your edits that Final Cut hasn't confirmed.",
  failed: "The Final Cut check didn't finish. Those effects stay out of your edits for now.",
} as const;

/**
 * The Premiere Pro counterpart of PROOF_LINES. It has an extra line for when the project must be
 * opened first, and every entry is a plain string.
 */
export const PREMIERE_PROOF_LINES = {
  ask: "Premiere Pro needs to show once that it keeps a colour LUT. Shall I?",
  askNotice: "The Premiere Pro colour check is on screen.",
  running: "Checking colour with Premiere Pro.",
  open: "Open your project in Premiere Pro, and I can bring the check in.",
  declined: "Okay. Colour stays out of your Premiere edits until it's checked.",
  failed:
    "The Premiere Pro colour check didn't finish. Colour stays out of your Premiere edits for now.",
} as const;
