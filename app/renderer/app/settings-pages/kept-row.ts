/**
 * NAME     kept-row: the Account page's row for data that was set aside
 * PURPOSE  Says so if the data could not be brought back.
 * SCOPE    startKeptRow, refreshKeptRow
 */
import { KeptView } from "#page/lib/settings/kept-view.ts";
import { showStatus } from "../status.ts";

const FAILED = "Couldn’t do that with your kept data. Try again.";

let row: ReturnType<typeof KeptView.mount> | null = null;

export function startKeptRow(): Promise<void> {
  row = KeptView.mount(document, window.ov, () => showStatus(FAILED, { kind: "error" }));
  return refreshKeptRow();
}

export async function refreshKeptRow(): Promise<void> {
  await row?.refresh();
}
