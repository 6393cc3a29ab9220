/**
 * NAME     no-field: tells whether dictated text has nowhere to go
 * PURPOSE  Windows sends keys to whatever has the focus: over a list or a web page the text is lost, and its letters act
 *          as shortcuts.
 * SCOPE    hasNoField, isUnreadable and isOnlyRead, for dictation/callbacks.ts and session.ts.
 * NOTES    Terminals, editors that draw their text and Chromium apps without accessibility take text, but show no field.
 *          So an element without text counts as none only if the controls inside it can be read.
 */
import { CONTROL_ROLES, TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import {
  isChatApp,
  isCodeEditor,
  isEditor,
  isTerminal,
} from "#main/agents/gates/step-effect/index.ts";
import { docApp, sheetApp } from "#main/moxel/routing/talk-intent/apps.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { FieldContext } from "#main/screen/ax/focused-field.ts";
import { boxCenter, containsPoint } from "#page/lib/common/geometry.ts";

/** Elements whose letters select an entry. The selected cell of a spreadsheet is a row too, and takes text. */
const LIST_ROLES: ReadonlySet<string> = new Set([
  "AXRow",
  "AXList",
  "AXOutline",
  "AXTable",
  "AXTab",
  "AXTabGroup",
  "AXMenu",
  "AXMenuBar",
  "AXToolbar",
]);

/** On a page, a button counts too. Elsewhere a title bar and a scroll bar have some in every app. */
const SHOWN_ROLES: ReadonlySet<string> = new Set([
  ...TEXT_ROLES,
  "AXLink",
  "AXRow",
  "AXCheckBox",
  "AXRadioButton",
  "AXPopUpButton",
]);

const PAGE_ROLES: ReadonlySet<string> = new Set(["AXDocument", "AXWebArea"]);

/** Office suites whose one program shows texts and spreadsheets. */
const OFFICE_RE = /libreoffice|^(?:soffice\.bin|wps\.exe|et\.exe)$/i;

/** A window whose controls take longer to read has many. */
const CONTROLS_READ_MS = 1500;

/** Only Windows gives these reasons, the second for a text without a caret. On a Mac the text inserter itself refuses. */
const UNREADABLE: ReadonlySet<string> = new Set(["no-text-pattern", "bad-reply"]);
export const isUnreadable = (field: FieldContext): boolean =>
  !field.ok && UNREADABLE.has(field.reason);

/** Most chat apps pass what is typed anywhere in their window to the message box. */
const takesKeys = (app: string): boolean => isTerminal(app) || isCodeEditor(app) || isChatApp(app);

/**
 * Call it only if the focused element `isUnreadable`: it takes further reads. `isInsisted`: the user wants the text typed
 * there although no field was found, which only an element that can't hold text prevents.
 */
export async function hasNoField(
  reader: Pick<AxReader, "readSelection" | "readFrontmost">,
  { isInsisted = false } = {},
): Promise<boolean> {
  const { app, role, field } = await reader.readSelection();
  if (CONTROL_ROLES.has(role)) return true;
  const hasCells = sheetApp(app) || OFFICE_RE.test(app);
  if (LIST_ROLES.has(role)) return !hasCells;
  const drawsText = hasCells || takesKeys(app) || isEditor(app) || docApp(app);
  if (isInsisted || drawsText || TEXT_ROLES.has(role)) return false;
  const front = await reader.readFrontmost({ timeoutMs: CONTROLS_READ_MS });
  if (!front.available) return front.reason === undefined; // a read that was refused shows nothing
  const within = field?.frame ?? front.windowBounds;
  const counts = (shown: string) =>
    SHOWN_ROLES.has(shown) || (shown === "AXButton" && PAGE_ROLES.has(role));
  const isShown = front.targets.some(
    ({ role: shown, bounds }) =>
      counts(shown) && (!within || !bounds || containsPoint(within, boxCenter(bounds))),
  );
  // Chromium shows its fields only once it has been read, and until then the page has the focus.
  return isShown && !TEXT_ROLES.has((await reader.readSelection()).role);
}

/**
 * Call it only if a text was typed and doesn't show. A received mail has a caret and a text, but takes none. Some fields
 * that take text report a caret that never moves.
 */
export async function isOnlyRead(reader: Pick<AxReader, "readSelection">): Promise<boolean> {
  const { app, role } = await reader.readSelection();
  return PAGE_ROLES.has(role) && !takesKeys(app);
}
