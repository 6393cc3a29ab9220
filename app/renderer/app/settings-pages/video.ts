/**
 * NAME     video: the folder and the learned style on the Video editing page
 * PURPOSE  Edits go beside the recording, or into the folder that is chosen here.
 * SCOPE    bindVideoFolder, fillVideoFolder, startStyleRow, refreshVideoPage, readGate. The page's switches are in
 *          switches.ts.
 */
import type { PublicSettings } from "#bridge/types/settings.ts";
import { createLog } from "#page/lib/common/log.ts";
import { isRecord } from "#page/lib/common/records.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { MyStyle } from "#page/lib/video-lane/style-row.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { commitControl, sendPatch } from "../saving/index.ts";

const log = createLog("settings");

export function bindVideoFolder(): void {
  byId("video-folder-default").addEventListener("click", () => void save(null));
  byId("video-folder-choose").addEventListener("click", () => void choose());
}

async function choose(): Promise<void> {
  const answer: unknown = await window.jobs.pickFolder();
  if (isRecord(answer) && typeof answer["dir"] === "string") await save(answer["dir"]);
}

export function fillVideoFolder({ video: { outDir } }: PublicSettings): void {
  const { text, tooltip } = SettingsNav.folderLabel(outDir);
  const shown = outDir ? text : PlatformFace.say("settings.video-folder-default");
  byId("video-folder").textContent = shown;
  byId("video-folder").dataset["tip"] = tooltip;
  byId("video-folder-default").hidden = !outDir;
}

async function save(outDir: string | null): Promise<void> {
  await commitControl("video-folder", () => sendPatch({ video: { outDir } }));
  if (pageState.settings) fillVideoFolder(pageState.settings);
}

let styleRow: ReturnType<typeof MyStyle.create> | null = null;

export function startStyleRow(): void {
  const { jobs } = window;
  styleRow = MyStyle.create({ byId, learnStyle: jobs.learnStyle, styles: () => jobs.styles() });
  styleRow.wire();
}

/** A style can also be learned by voice, and the account's offer can change. */
export async function refreshVideoPage(): Promise<void> {
  await Promise.all([readGate(), styleRow?.fill()]);
}

/** Incremented by every read, so that only the latest answer is shown. */
let readingGate = 0;

/** Hides the Edit Studio's switch only where the account clearly isn't offered the Studio. Never rejects. */
export async function readGate(): Promise<void> {
  const mine = ++readingGate;
  try {
    const answer: unknown = await window.editing.studioGate();
    if (mine !== readingGate) return;
    byId("video-studio-row").hidden = isRecord(answer) && answer["offered"] === false;
  } catch (error) {
    log.warn("the Edit Studio's offer was not read:", error);
  }
}
