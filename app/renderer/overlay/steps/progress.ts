/**
 * NAME     progress: tells from repeated looks at the screen which steps the user has done
 * PURPOSE  Not every system reports clicks, and forms and dialogs are also used with the keyboard.
 * SCOPE    createProgress, one for each step that is shown; pure
 */
import { isFieldRole } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { Sighting } from "../intake/refresh-targets.ts";

/** A text that has changed counts as written once so many further looks have found it the same. */
const TEXT_RESTS_LOOKS = 3;

export interface StepLook {
  /** The step's control. Null if it has none. */
  own: Sighting | null;
  /** The controls of the following steps. Null for a step without one. */
  later: readonly (Sighting | null)[];
  /** A mark of the step is on the screen. */
  isMarked: boolean;
  /** The next step's control, which was not there when the answer was generated, is on the screen. */
  isNextThere: boolean;
}

/**
 * `first`: the look at which the step was shown. `isOpening`: its control has just appeared, and its dialog may still be
 * opening. The result takes the later looks, and returns how many steps are done.
 */
export function createProgress(
  first: StepLook,
  { isOpening }: { isOpening: boolean },
): (look: StepLook) => number {
  const isWritten = watchText(first.own?.text);
  let role = first.own?.role ?? "";
  // What comes to an opening dialog before the next look is not the user's doing.
  let before: StepLook = { ...first, isNextThere: isOpening || first.isNextThere };
  /** Whether the step's control had the keyboard, or another one. Null until that is certain. */
  let hadKeyboard = first.own?.isFocused ?? null;
  if (isOpening) hadKeyboard ||= null;
  const seen = new Set<number>();
  noteSeen(first);

  function noteSeen({ later }: StepLook): void {
    for (const [at, one] of later.entries()) if (one?.mark) seen.add(at);
  }

  /** A click on a window's background takes the keyboard from all controls, and is no step. */
  function hasKeyboardMoved(isFocused: boolean | null): boolean {
    const had = hadKeyboard;
    hadKeyboard = isFocused ?? had ?? false;
    return had !== null && had !== hadKeyboard && (hadKeyboard || isFieldRole(role));
  }

  /** The dialog with the control has closed. A page that is being redrawn lacks it for one look at most. */
  function hasClosed({ own, later }: StepLook): boolean {
    if (own?.missing !== "gone" || before.own?.missing !== "gone") return false;
    return isFieldRole(role) ? hadKeyboard === true : role === "AXButton" && later.length === 0;
  }

  function countDone(look: StepLook): number {
    const { own, later, isMarked, isNextThere } = look;
    if (own?.mark) {
      role = own.role ?? "";
      const hasMoved = hasKeyboardMoved(own.isFocused);
      if (isWritten(own.text) || hasMoved) return 1;
    }
    // What was so from the beginning is not the user's doing, except when the step's own control can't be seen.
    if (isNextThere && (!before.isNextThere || !isMarked)) return 1;
    if (!hasClosed(look)) return 0;
    // The steps whose controls have closed with it are done, too.
    const open = later.findIndex((one, at) => one?.missing !== "gone" || !seen.has(at));
    return 1 + (open < 0 ? later.length : open);
  }

  return (look) => {
    const done = countDone(look);
    // The user may be in another app, and its control is there again afterwards.
    const isHidden = look.later[0]?.missing === "hidden";
    before = isHidden ? { ...look, isNextThere: before.isNextThere } : look;
    noteSeen(look);
    return done;
  };
}

function watchText(first: string | undefined): (text: string | undefined) => boolean {
  let last = first;
  let rests = 0;
  return (text) => {
    if (text === undefined) return false;
    first ??= text;
    rests = text === last ? rests + 1 : 0;
    last = text;
    return text !== first && text.trim() !== "" && rests >= TEXT_RESTS_LOOKS;
  };
}
