/**
 * NAME     no-field: tells whether dictated text has nowhere to go
 * PURPOSE  Windows sends keys to whatever has the focus: on a button the text is lost, and its spaces press the button.
 * SCOPE    takesNoText and isUnreadable, for dictation/callbacks.ts and session.ts.
 * NOTES    Many apps that take text show only a page or a window to a reader. Only a control that can't hold text counts.
 */
import { CONTROL_ROLES } from "#main/agents/gates/element-roles.ts";
import { isFileManager } from "#main/moxel/routing/turn/folder-read.ts";
import type { FieldContext } from "#main/screen/ax/text-inject.ts";

/** Only Windows gives this reason. On a Mac the text inserter itself refuses. */
export const isUnreadable = (field: FieldContext): boolean =>
  !field.ok && field.reason === "no-text-pattern";

/** `role` is that of a focused element that `isUnreadable`, and `app` the app in front. */
export function takesNoText({ app, role }: { app: string; role: string }): boolean {
  // The selected cell of a spreadsheet is a row too, and takes text.
  return role === "AXRow" ? isFileManager(app) : CONTROL_ROLES.has(role);
}
