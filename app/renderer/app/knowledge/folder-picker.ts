/**
 * NAME     folder-picker: chooses a folder from a list inside the page
 * PURPOSE  Every folder is a button, so it works from the keyboard, and only folders that may be chosen are listed.
 * SCOPE    createFolderPicker, for the knowledge folder and the persona folder
 */
import type { FolderListing } from "#bridge/types/content-sources.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { whileBusy } from "../controls/busy.ts";
import { byId, glyph } from "../elements.ts";

const log = createLog("folders");

const NOT_FOUND = "That folder can’t be opened. Check the path, or choose one in your home folder.";

interface Options {
  /** The row that holds the picker: `#<id>-picker`. Its button `#<id>-browse` opens it. */
  id: string;
  /** Names the path field. */
  label: string;
  browse: (folder?: string) => Promise<FolderListing | null>;
  /** Resolves to whether the folder is in use now. It tells the user either way. */
  adopt: (folder: string) => Promise<boolean>;
  onFailure?: () => void;
}

export interface FolderPicker {
  close(): void;
}

export function createFolderPicker({ id, label, browse, adopt, onFailure }: Options): FolderPicker {
  const row = byId(`${id}-picker`);
  const opener = byId(`${id}-browse`);
  const up = make(
    document,
    "button",
    {
      class: "ot-icon",
      id: `${id}-up`,
      "aria-label": "Parent folder",
      "data-tip": "Parent folder",
    },
    glyph("up", 16),
  );
  const path = make(document, "input", {
    class: "ot-field",
    id: `${id}-cur`,
    placeholder: label,
    "aria-label": label,
    spellcheck: "false",
  });
  const folderList = make(document, "div", {
    class: "set-folders",
    id: `${id}-folders`,
    role: "group",
    "aria-label": "Subfolders",
  });
  const cancel = make(
    document,
    "button",
    { class: "ot-btn is-quiet", id: `${id}-cancel` },
    "Cancel",
  );
  const use = make(
    document,
    "button",
    { class: "ot-btn is-primary", id: `${id}-use` },
    "Use This Folder",
  );
  row.append(
    make(document, "div", { class: "set-path" }, up, path),
    folderList,
    make(document, "div", { class: "set-acts" }, cancel, use),
  );
  let parent: string | null = null;

  /** Starts at the folder in use. If that is hidden, nobody would look for another one from there. */
  async function list(folder?: string): Promise<FolderListing | null> {
    const listing = await browse(folder);
    const isHidden = folder === undefined && /[\\/]\./.test(listing?.path ?? "");
    return listing && isHidden ? browse(listing.home) : listing;
  }

  async function openPicker(folder?: string, isTyped = false): Promise<void> {
    const listing = await list(folder).catch((error: unknown) => {
      log.warn("not listed:", error);
      return null;
    });
    if (!listing) return onFailure?.();
    if (isTyped && folder && isReplaced(folder, listing)) {
      folderList.replaceChildren(make(document, "p", {}, NOT_FOUND));
      return;
    }
    const hadFocus = folderList.contains(document.activeElement) || document.activeElement === up;
    path.value = listing.path;
    parent = listing.path === listing.home ? null : listing.parent; // nothing above it may be chosen
    up.disabled = parent === null;
    const folders = listing.folders.map((child) => {
      const button = make(
        document,
        "button",
        { class: "set-folder" },
        glyph("folder", 16),
        child.name,
      );
      onSinglePress(button, () => void openPicker(child.path));
      return button;
    });
    folderList.replaceChildren(
      ...(folders.length > 0 ? folders : [make(document, "p", {}, "No subfolders here.")]),
    );
    folderList.scrollTop = 0;
    const isNew = row.hidden;
    row.hidden = false;
    opener.setAttribute("aria-expanded", "true");
    if (isNew || hadFocus) (folders[0] ?? path).focus({ preventScroll: !isNew });
  }

  function close(): void {
    const hadFocus = row.contains(document.activeElement);
    row.hidden = true;
    opener.setAttribute("aria-expanded", "false");
    if (hadFocus) opener.focus();
  }

  async function adoptTyped(): Promise<void> {
    await whileBusy(use, "Indexing…", async () => {
      if (await adopt(path.value.trim())) close();
    });
  }

  opener.setAttribute("aria-expanded", "false");
  opener.setAttribute("aria-controls", row.id);
  onSinglePress(opener, () => void (row.hidden ? openPicker() : close()));
  up.addEventListener("click", () => void (parent !== null && openPicker(parent)));
  path.addEventListener("keydown", ({ key, isComposing }) => {
    if (key === "Enter" && !isComposing) void openPicker(path.value.trim(), true);
  });
  cancel.addEventListener("click", close);
  row.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing) return;
    event.preventDefault(); // or the window would close, and the list still be open in it
    close();
  });
  use.addEventListener("click", () => void adoptTyped());
  return { close };
}

/** The home folder is listed in place of one that can't be, and would be used if the user didn't notice. */
function isReplaced(typed: string, { path, home }: FolderListing): boolean {
  const isHome = ["~", home].includes(typed.replace(/[\\/]+$/, ""));
  return path === home && !isHome;
}
