/**
 * NAME     new-edit: whether words want something edited anew, instead of changing an edit that is there
 */
import { anyOf, holds, opens, someWords } from "../patterns.ts";
import { readOrder } from "./edit-asked.ts";
import { RECORDING } from "./movie-parts.ts";

const FILM = anyOf`film|movie|video|vlog`;
const NEW_EDIT = holds`(?:make|start|do|create) (?:me )?(?:a )?new (?:video )?edit|edit (?:my|our|a new) ${someWords(0, 3)}${RECORDING}
  |(?:make|create) (?:me )?(?:another ${FILM} (?:from|out of|of)
    |an? (?:[^ ]+ )?${FILM} (?:from|out of|of|with) (?:all )?(?:my|our|these|the) ${someWords(0, 2)}(?:clips|footage|videos|recordings|photos))`;

const OTHER = anyOf`(?:(?:my|the|an?) )?(?:another|other|different|next|new|(?:yesterday|last (?:week|month|night|year))'s)`;
/** A timeline has clips, too. */
const WHOLE = anyOf`(?!clips?)${RECORDING}`;
const OTHER_RECORDING = opens`(?:edit|cut|trim|shorten|tighten|caption|subtitle|make|do(?: the same)?|start|begin)(?: (?:for|on|to|with))? ${OTHER} (?:one|(?:[^ ]+ )?${WHOLE})
  |(?:for )?${OTHER} (?:one|${WHOLE})$|edit ${OTHER} clips?|(?:use|take) ${OTHER} (?:[^ ]+ )?${WHOLE}$
  |(?:edit|use|take) (?:the|my|this|that) ${someWords(0, 2)}${RECORDING} (?:that|that's|which|called|named|from|in|on|i|we)`;

export const editedAnew = (text: string): boolean => NEW_EDIT.test(readOrder(text));

/** "Edit my other video", "now do the next one" */
export const otherRecording = (text: string): boolean => OTHER_RECORDING.test(readOrder(text));

export function startsEdit(text: string): boolean {
  const order = readOrder(text);
  return order.startsWith("edit ") || NEW_EDIT.test(order) || OTHER_RECORDING.test(order);
}
