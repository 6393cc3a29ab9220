/**
 * NAME     file-panels: the file panels of video editing
 * PURPOSE  A request made from inside an editor must not wait for a panel that is hidden behind it.
 * SCOPE    pickerOptions for a panel's words, createFilePanels to open one
 * NOTES    The system's panel can't be closed from here. An answer that comes too late is dropped.
 */
import { platform } from "#main/platform/index.ts";
import { deferred } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Shell } from "#main/shell/contract.ts";

type Options = Electron.OpenDialogOptions;
type Property = NonNullable<Options["properties"]>[number];
interface Row {
  prompt: string;
  button?: string;
  choose: readonly Property[];
  filter?: readonly [name: string, ...extensions: string[]];
}

/** macOS once never answered a panel that was cancelled. */
export const PICK_WAIT_MS = 10 * 60_000;

const VIDEO = ["Video", "mov", "mp4", "m4v"] as const;
/** Final Cut Pro keeps its copies of recordings inside the library's package. */
const IN_PACKAGES = ["openFile", "treatPackageAsDirectory"] as const;
/** The library is read from the alias's own path. */
const MEDIA = [...IN_PACKAGES, "noResolveAliases"] as const;
const RECORDING: Row = { prompt: "Choose a recording to edit", choose: MEDIA, filter: VIDEO };

const PANELS = {
  recording: RECORDING,
  "edit-folder": {
    prompt: "Where should the edit go?",
    choose: ["openDirectory", "createDirectory"],
  },
  "broll-folders": {
    prompt: "Choose the folders your B-roll comes from",
    button: "Use These Folders",
    choose: ["openDirectory", "multiSelections", "treatPackageAsDirectory"],
  },
  samples: {
    prompt: "Choose your past projects or finished videos",
    choose: ["openFile", "multiSelections"],
    filter: ["Projects and videos", "fcpxml", "fcpxmld", "mov", "mp4", "m4v"],
  },
  "match-colour": {
    prompt:
      "Choose the video whose colour to match. Only its colour is used; the recording you are editing stays as it is.",
    button: "Match Its Colour",
    choose: IN_PACKAGES,
    filter: VIDEO,
  },
  "match-style": {
    prompt:
      "Choose the video to edit like. Only its style is used; the recording you are editing stays as it is.",
    button: "Use Its Style",
    choose: IN_PACKAGES,
    filter: VIDEO,
  },
  story: {
    prompt:
      "Choose the clips for your story: folders, a camera card, clips, or an event in your library",
    button: "Use These",
    // Windows shows folders only.
    choose: ["openFile", "openDirectory", "multiSelections", "treatPackageAsDirectory"],
  },
  cameras: {
    prompt: "Choose the other cameras of this recording",
    choose: [...MEDIA, "multiSelections"],
    filter: VIDEO,
  },
  recordings: {
    prompt: "Choose the recordings to edit the same way",
    choose: [...MEDIA, "multiSelections"],
    filter: VIDEO,
  },
  subtitles: {
    prompt: "Choose your subtitle file. Its words become the captions.",
    button: "Use These Captions",
    choose: ["openFile"],
    filter: ["Subtitles", "srt", "vtt"],
  },
  "brand-logo": {
    prompt: "Choose your logo",
    choose: IN_PACKAGES,
    filter: ["Pictures", "png", "jpg", "jpeg", "heic", "tif", "tiff"],
  },
  "brand-clip": {
    prompt: "Choose a clip or a picture to open or close your edits",
    choose: IN_PACKAGES,
    filter: ["Movies and pictures", "mov", "mp4", "m4v", "png", "jpg", "jpeg", "heic"],
  },
  music: {
    prompt: "Choose music for under the voice",
    choose: IN_PACKAGES,
    filter: ["Audio", "m4a", "mp3", "wav", "aif", "aiff", "caf", "aac"],
  },
} satisfies Record<string, Row>;

export type PanelKind = keyof typeof PANELS;

/** macOS decodes these. On Windows, only what a page can decode reaches a movie. */
const MAC_ONLY = new Set(["caf", "aac", "heic", "tif", "tiff"]);

/** `title` replaces the prompt. */
export function pickerOptions(
  kind: PanelKind,
  title?: string,
  isWindows = platform().id === "windows",
): Options {
  const { prompt, button, choose, filter }: Row = PANELS[kind];
  const [name, ...known] = filter ?? [];
  const extensions = known.filter((extension) => !isWindows || !MAC_ONLY.has(extension));
  const text = title || prompt;
  return {
    title: text,
    message: text, // macOS shows no title
    ...(button && { buttonLabel: button }),
    properties: [...choose],
    ...(name && { filters: [{ name, extensions }] }),
  };
}

export interface PanelAnswer {
  canceled: boolean;
  filePaths: string[];
  /** The panel did not answer in time. */
  unanswered?: true;
  /** The user has moved on to another request. */
  yielded?: true;
}

export interface PanelWait {
  /** The panel belongs to a spoken or typed request. One that a click opened stays. */
  yields?: boolean;
  waitMs?: number;
}

export interface FilePanels {
  showPicker: (options: Options, wait?: PanelWait) => Promise<PanelAnswer>;
  pickerOpen: () => boolean;
  /** Cancels the panels of earlier requests. Returns how many there were. */
  yieldPickers: () => number;
}

export function createFilePanels(deps: {
  shell: Pick<Shell, "app" | "dialog">;
  clock: Pick<Clock, "after">;
  /** Our app came forward for the panel. */
  returnFront?: () => void;
}): FilePanels {
  const { app, dialog } = deps.shell;
  const waiting = new Set<() => void>();
  let open = 0;

  return {
    async showPicker(options, { yields, waitMs } = {}) {
      const early = deferred<PanelAnswer>();
      const cancelled = { canceled: true, filePaths: [] };
      const moveOn = () => early.resolve({ ...cancelled, yielded: true });
      const isWait = waitMs !== undefined && Number.isFinite(waitMs) && waitMs > 0;
      const stopTimer = deps.clock.after(isWait ? waitMs : PICK_WAIT_MS, () =>
        early.resolve({ ...cancelled, unanswered: true }),
      );
      attempt(() => app.focus({ steal: true }));
      open++;
      if (yields === true) waiting.add(moveOn);
      try {
        const message = options.message || options.title;
        const panel = dialog.showOpenDialog({ ...options, ...(message && { message }) });
        return await Promise.race([panel, early.promise]);
      } finally {
        stopTimer();
        waiting.delete(moveOn);
        open--;
        attempt(() => deps.returnFront?.());
      }
    },
    pickerOpen: () => open > 0,
    yieldPickers() {
      const panels = [...waiting];
      waiting.clear();
      for (const moveOn of panels) moveOn();
      return panels.length;
    },
  };
}
