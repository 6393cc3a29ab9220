/**
 * NAME     selection-read: what a read of the selected text proves
 * PURPOSE  "Nothing is selected" and "the selection could not be read" get different answers.
 * SCOPE    selectionUnseen, refusedAsPasswordField, selectionAppName; pure
 */

/** A completed read, or the record of one that broke (`failed`). */
export interface SelectionFacts {
  available: boolean;
  granted?: boolean;
  failed?: true;
  pid?: number | null;
  text: string;
  secure: boolean;
  secureBy?: string;
  role?: string;
}

/** Containers whose text the reader cannot reach. */
const OPAQUE_ROLES = new Set(["", "AXScrollArea", "AXLayoutArea"]);

/** True when the reader could not see into the app, so an empty selection proves nothing. */
export function selectionUnseen(selection: SelectionFacts | null): boolean {
  if (!selection) return false;
  if (selection.failed) return true;
  if (!selection.available || !selection.granted) return false;
  if (selection.secure) return selection.secureBy === "unknown";
  return !selection.text.trim() && OPAQUE_ROLES.has(selection.role ?? "");
}

/** Secure keyboard entry alone, as a terminal uses it, is not a password field. */
export function refusedAsPasswordField({ secure, secureBy, role = "" }: SelectionFacts): boolean {
  if (!secure || secureBy === "unknown") return false;
  if (secureBy === "role" || secureBy === "both") return true;
  return role === "" || role === "AXSecureTextField" || (!secureBy && role === "AXTextField");
}

/** The app's display name, or empty unless the scene was read from the same process. */
export function selectionAppName(
  { pid }: SelectionFacts,
  scene: { pid?: number | null; appName?: string } | null,
): string {
  return pid && pid > 0 && scene?.pid === pid ? (scene.appName?.trim() ?? "") : "";
}
