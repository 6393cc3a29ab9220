/**
 * NAME     ax-sheets: uses accessibility to tell an app's ordinary windows from its sheets
 * PURPOSE  In the window list, a second window, a popover or a suggestion list looks like a sheet.
 * SCOPE    Exports axSheetsOf.
 * NOTES    If the app has any password field, no window is cleared, because a popover may offer a stored login.
 */
import { toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { TEXT_ROLES } from "../element-roles.ts";
import { isSecure } from "../needs-you/typing.ts";
import { isBrowser } from "../platform-browsers.ts";
import { isTextField, keptForPerson, plainField } from "./plain-field.ts";
import { isFiniteRect, isInside } from "../rects.ts";
import type { SurfaceElement, SurfaceScene } from "./scene.ts";

export type AxSheetRead =
  | { readonly ok: false }
  | {
      readonly ok: true;
      /** The app's windows that are not sheets. */
      readonly notSheet: readonly Box[];
      /** The ordinary field being typed in. Comes with the frames of the elements reserved for the user. */
      readonly field?: Box;
      readonly keptWin?: readonly Box[];
      readonly keptAt?: readonly Box[];
    };

/** An "AXDialog" may be any small window. */
const MODAL_SUBROLES: ReadonlySet<unknown> = new Set(["AXSystemDialog", "AXSheet"]);
/** The macOS identifiers of file panels. */
const FILE_PANEL_RE = /^(?:open|save)-?panel$/iu;

/** True when accessibility reports a sheet or a macOS file panel. */
const isModal = (one: SurfaceElement): boolean =>
  one.role === "AXSheet" ||
  MODAL_SUBROLES.has(one.subrole) ||
  FILE_PANEL_RE.test(toText(one.identifier));

/** The ids that Windows gives to the name, the type and the folder in its file dialogs. */
const FILE_FIELD_IDS: ReadonlySet<unknown> = new Set([
  "FileNameControlHost",
  "FileTypeControlHost",
  "1148",
  "1152",
]);
/** For dialogs that an app has made itself. */
const FILE_FIELD_RE =
  /^(?:file ?name|dateiname|nom d[eu] fichier|nombre d(?:e|el) archivo|nome (?:del )?file|nome do (?:arquivo|ficheiro)|bestandsnaam|filnamn|filnavn|tiedostonimi|nazwa pliku|název souboru|имя файла)(?!\p{L})|^(?:ファイル名|文件名|檔案名稱|파일 이름)/iu;

const isFileField = ({ role, label, nativeId }: SurfaceElement): boolean =>
  TEXT_ROLES.has(toText(role)) &&
  (FILE_FIELD_IDS.has(nativeId) || FILE_FIELD_RE.test(toText(label)));

const boundsOf = (elements: readonly { bounds?: Box | null | undefined }[]): Box[] =>
  elements.map(({ bounds }) => bounds).filter(isFiniteRect);

/** `scene`: a read of every element in every window of the app. */
export function axSheetsOf(scene: SurfaceScene | null | undefined, pid: number): AxSheetRead {
  const { windows, targets } = scene ?? {};
  if (scene?.granted !== true || !Number.isInteger(pid) || scene.pid !== pid) return { ok: false };
  if (!Array.isArray(windows) || !Array.isArray(targets)) return { ok: false };
  // A stored login may be offered beside any password field, visible or not.
  const clears = !targets.some(isSecure) && (!isBrowser(scene.app) || pageWasRead(targets));
  const listed = windows.filter(({ index }) => Number.isInteger(index));
  const focused = listed.filter((window) => window.focused === true);
  const front = focused[0] ?? null;
  const inside = (index: number): SurfaceElement[] => targets.filter(({ win }) => win === index);
  const kept = new Set(targets.filter((one) => isModal(one) || keptForPerson(one)));
  const frontHolds = front !== null && inside(front.index).length > 0;

  // Windows also reports an app's own dialogs as modal, and these belong to the task.
  const isPanel = (window: (typeof listed)[number]): boolean =>
    isModal(window) || (window.modal === true && inside(window.index).some(isFileField));

  const free: Box[] = [];
  const keptWin: Box[] = [];
  for (const window of listed) {
    if (!isFiniteRect(window.bounds)) continue;
    const elements = inside(window.index);
    const holdsKept = isPanel(window) || elements.some((element) => kept.has(element));
    // some apps keep an empty window over their content; a sheet would have the focus itself
    const isIdle = elements.length === 0 && window !== front && !window.focused && frontHolds;
    if ((elements.length > 0 && !holdsKept) || isIdle) free.push(window.bounds);
    else if (holdsKept && window !== front) keptWin.push(window.bounds);
  }
  const notSheet = clears ? free : [];

  const fields = targets.filter((element) => element.focused === true && isTextField(element));
  const [field] = fields;
  const isTyping =
    focused.length === 1 &&
    fields.length === 1 &&
    field !== undefined &&
    field.win === front?.index &&
    plainField(field);
  if (!isTyping || !field.bounds || listed.some(isPanel) || targets.some(isModal))
    return { ok: true, notSheet };
  return { ok: true, notSheet, field: field.bounds, keptWin, keptAt: boundsOf([...kept]) };
}

/** A page whose content is missing could hide a password field. */
function pageWasRead(targets: readonly SurfaceElement[]): boolean {
  return targets.some(
    (page) =>
      page.role === "AXWebArea" &&
      targets.some((one) => one !== page && one.win === page.win && isIn(one, page.bounds)),
  );
}

const isIn = ({ bounds }: SurfaceElement, page: Box | null | undefined): boolean =>
  isFiniteRect(bounds) && isFiniteRect(page) && isInside(bounds, page);
