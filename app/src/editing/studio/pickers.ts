/**
 * NAME     pickers: file panels for a song, other cameras, a video to match and B-roll folders
 * PURPOSE  The page names only what to pick. It gets the picked names, never a path.
 * SCOPE    createStudioPickers, nameOf
 * NOTES    What was picked may be read for a plan, through the app's record of picked files.
 */
import { basename, dirname, isAbsolute, normalize } from "node:path";
import { cleanName } from "#main/editing/cards/text.ts";
import { type PanelKind, pickerOptions } from "#main/jobs/file-panels.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import { createLog } from "#main/shared/log.ts";
import type { Shell, ShellWindow } from "#main/shell/contract.ts";

const log = createLog("studio");

/** How many of each an edit takes. */
export const PICKS = { music: 1, cameras: 8, reference: 1, broll: 32 } as const;
export type PickKind = keyof typeof PICKS;
/** A video is matched for its whole style, or only for its colour. */
export type ReferenceUse = "style" | "colour";

export type Picked =
  | { ok: true; kind: PickKind; paths: string[] }
  | { ok: false; why: "bad-kind" | "cancelled" | "failed" };

export interface StudioPickers {
  pick(kind: string, options?: { use?: ReferenceUse }): Promise<Picked>;
}

const MAX_PATH = 4096;
const MAX_NAME = 60;
/** Final Cut keeps an event's media in a folder of this name. */
const ORIGINAL_MEDIA = "Original Media";

export const isPickKind = (kind: unknown): kind is PickKind =>
  typeof kind === "string" && Object.hasOwn(PICKS, kind);

function panelFor(kind: PickKind, use: ReferenceUse | undefined): PanelKind {
  if (kind === "broll") return "broll-folders";
  if (kind === "reference") return use === "style" ? "match-style" : "match-colour";
  return kind;
}

export function createStudioPickers(deps: {
  dialog: Pick<Shell["dialog"], "showOpenDialog">;
  /** The panel opens attached to it. */
  window: () => ShellWindow | null;
  issued: Pick<IssuedPaths, "issue">;
}): StudioPickers {
  const { dialog, window, issued } = deps;
  return {
    async pick(kind, { use } = {}) {
      if (!isPickKind(kind)) return { ok: false, why: "bad-kind" };
      const options = pickerOptions(panelFor(kind, use));
      const parent = window();
      try {
        const { canceled, filePaths } = await (parent && !parent.isDestroyed()
          ? dialog.showOpenDialog(parent, options)
          : dialog.showOpenDialog(options));
        const paths = canceled ? [] : absolutePaths(filePaths).slice(0, PICKS[kind]);
        if (paths.length === 0) return { ok: false, why: "cancelled" };
        issued.issue(paths);
        return { ok: true, kind, paths };
      } catch (error) {
        log.warn("the file panel failed:", error);
        return { ok: false, why: "failed" };
      }
    },
  };
}

function absolutePaths(paths: readonly string[]): string[] {
  return [...new Set(paths.filter(isPlainPath).map((path) => normalize(path)))];
}

const isPlainPath = (path: string): boolean =>
  path.length <= MAX_PATH && !path.includes("\0") && isAbsolute(path);

/** What the page shows of a picked file or folder. */
export function nameOf(path: string): string {
  if (!isPlainPath(path)) return "";
  const name = basename(path);
  const shown = name === ORIGINAL_MEDIA ? basename(dirname(path)) : name;
  return cleanName(shown, MAX_NAME) || "Untitled";
}
