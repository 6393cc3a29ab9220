/**
 * NAME     video-turn: whether words want a new edit, or change the one that is kept in the Studio
 */
import { opens, someWords } from "#main/shared/patterns.ts";
import { readOrder } from "#main/shared/video-request/edit-asked.ts";
import { editedAnew, otherRecording, startsEdit } from "#main/shared/video-request/new-edit.ts";
import { speaksOfEdit } from "./names-edit.ts";

/** Over the desktop, they are files. */
const FILES = opens`(?:bring|copy|delete|move|put|remove) ${someWords(0, 4)}(?:clips|videos|films|movies|recordings|pictures|songs)`;

/** Asked only while the Studio is in front. `studioFront`: words that name another recording count too. */
export function isNewEditAsk(text: string, { studioFront = false } = {}): boolean {
  return editedAnew(text) || (studioFront && otherRecording(text));
}

/**
 * Whether words said over another app change the edit that the Studio's editor keeps. `edit`: they ask for an edit. `named`:
 * they say its name.
 */
export function keptEditChange(
  text: string,
  {
    edit,
    named = false,
    quietFront,
    recent,
  }: { edit: boolean; named?: boolean | undefined; quietFront: boolean; recent: boolean },
): boolean {
  if (!edit || startsEdit(text)) return false;
  const order = readOrder(text);
  return named || speaksOfEdit(order) || (quietFront && recent && !FILES.test(order));
}
