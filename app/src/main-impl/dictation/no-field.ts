/**
 * NAME     no-field: tells whether dictated text has nowhere to go
 * PURPOSE  Windows sends keys to whatever has the focus: over a web page or a button the text is lost, and its letters
 *          act as shortcuts.
 * SCOPE    createNoField, for dictation/session.ts.
 * NOTES    Some apps draw their text themselves, and show only a window. There, text is typed once the user has asked
 *          for it twice: the first time, many have not clicked a field yet.
 */
import { CONTROL_ROLES } from "#main/agents/gates/element-roles.ts";
import { isCodeEditor, isTerminal } from "#main/agents/gates/step-effect/index.ts";
import { isFileManager } from "#main/moxel/routing/turn/folder-read.ts";
import type { FieldContext } from "#main/screen/ax/text-inject.ts";

const OTHER_ROLES: ReadonlySet<string> = new Set([
  "AXDocument",
  "AXWebArea",
  "AXImage",
  "AXList",
  "AXOutline",
  "AXMenu",
  "AXMenuBar",
  "AXTab",
  "AXTabGroup",
  "AXToolbar",
  "AXSlider",
  "AXScrollBar",
]);

export interface Focus {
  /** The app in front; "" if unknown. */
  app: string;
  role: string;
}

/** Only Windows gives this reason. On a Mac the text inserter itself refuses. */
export const isUnreadable = (field: FieldContext): boolean =>
  !field.ok && field.reason === "no-text-pattern";

export interface NoField {
  /**
   * Returns the check for one run, meant for a focused element that `isUnreadable`. `isRetry`: the user has asked for
   * kept words to be typed.
   */
  forRun: (isRetry: boolean) => (focus: Focus) => boolean;
}

export function createNoField(): NoField {
  const asked = new Set<string>();
  const drawsItsText = new Set<string>();
  return {
    forRun(isRetry) {
      const askedBefore = new Set(asked);
      return ({ app, role }) => {
        // The selected cell of a spreadsheet is a row too, and takes text.
        if (role === "AXRow") return isFileManager(app);
        if (role !== "AXWindow") return CONTROL_ROLES.has(role) || OTHER_ROLES.has(role);
        if (isRetry) asked.add(app);
        if (isRetry && askedBefore.has(app)) drawsItsText.add(app);
        return !isTerminal(app) && !isCodeEditor(app) && !drawsItsText.has(app);
      };
    },
  };
}
