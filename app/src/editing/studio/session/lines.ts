/**
 * NAME     lines: what the Studio says when it refuses a change
 */
import { FIELDS } from "#main/jobs/edit-spec/index.ts";
import type { Platform } from "#main/platform/types.ts";
import type { ChangeState } from "#page/lib/edit-studio/studio-state.ts";

export const ASK_LINES = {
  open: "Open your edit first.",
  making: "This edit is being made. Ask again once it’s there.",
  later: "Moxel couldn’t answer just now. Ask again in a moment.",
} as const;

export const LIVE_LINES: Readonly<Record<ChangeState, string>> = {
  asking: "Your last change is on its way. Give it a moment.",
  waiting: "Your last change waits for your yes on its card.",
  making: "Your last change is still being made. Ask again once it’s there.",
};

export const PRICE_FAILED = "I couldn’t price this edit";

export const chooseAgain = (files: readonly string[]): string =>
  `Please choose the ${files.length > 1 ? "files" : files[0]} again`;

/** What a typed value has to be. Null for a field that takes any text, or one of a list. */
export function valueLine(path: string): string | null {
  const { kind, item, minS } = FIELDS.get(path) ?? {};
  if (kind === "span?") return `Choose at least ${minS} seconds, from an earlier to a later time`;
  if (kind === "texts")
    return "A text stays for at least half a second, from an earlier to a later time";
  if (kind === "name?") return "A name can only have letters, numbers and simple signs";
  if (kind !== "tags") return null;
  return item === "mute" ? "Add single words only" : "Words can’t have slashes or quotes";
}

/** Why Undo or Redo can't show another version. Null for a reason that the user can't act on. */
export function travelLine(reason: string, { id }: Pick<Platform, "id">): string | null {
  switch (reason) {
    case "nothing-to-undo":
      return "This is the first version.";
    case "nothing-to-redo":
      return "This is the newest version.";
    case "changing":
      return "A change to this edit is under way. Try again once it’s done.";
    case "not-kept":
      return `That version isn’t on this ${id === "windows" ? "PC" : "Mac"} any more.`;
    case "not-current":
      return "Another version of this edit has taken its place. Open it again from its card.";
    default:
      return null;
  }
}
