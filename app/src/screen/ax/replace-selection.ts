/**
 * NAME     replace-selection: types over selected text, but not over the line breaks around it
 * PURPOSE  A triple click selects the paragraph's line break too. Replacing it would join two paragraphs, and typing
 *          it again could send a message or run a command.
 * SCOPE    createSelectionReplacer, for the text injector; splitOuterBreaks
 */
import { ERASE_MAX } from "#main/platform/contract.ts";
import type { InputArea } from "#main/platform/types.ts";
import type { FieldContext, InsertResult, TextInjector } from "./focused-field.ts";

interface Deps extends Pick<TextInjector, "insertText" | "replaceText" | "readFieldContext"> {
  pressKey: InputArea["postKey"];
}

const BREAK_RE = /[\n\r\u2028\u2029]/;
/** An indented empty line takes a key press for each of its spaces. */
const MAX_PRESSES = 40;
const REFUSED: InsertResult = { ok: false, reason: "line-break" };

export function createSelectionReplacer(deps: Deps): TextInjector["replaceSelection"] {
  const { insertText, replaceText } = deps;

  async function press(key: string, times: number, shift = false): Promise<InsertResult> {
    for (let count = 0; count < times; count++) {
      const sent = await deps.pressKey(key, { shift });
      if (!sent.ok) return { ok: false, reason: sent.detail ?? sent.reason };
    }
    return { ok: true, tier: "keys" };
  }

  return async (text, selected, profile) => {
    const { leading, core, trailing } = splitOuterBreaks(selected);
    if (!leading && !trailing) return insertText(text, profile);
    // Every step is checked by reading the field, since apps differ in how the keys move a selection.
    const presses = trailing.replaceAll("\r\n", "\n").length;
    if (!core || presses > MAX_PRESSES) return REFUSED;
    if (partsOf(await deps.readFieldContext()).selected !== selected) return REFUSED;

    if (!leading) {
      const shrunk = await press("left", presses, true);
      if (!shrunk.ok) return shrunk;
      if (partsOf(await deps.readFieldContext()).selected === core)
        return insertText(text, profile);
    }
    // On macOS a selection made with the mouse has no direction, and has just grown at its start.
    const collapsed = await press("right", 1);
    const placed = collapsed.ok ? await press("left", presses) : collapsed;
    if (!placed.ok) return placed;
    const now = partsOf(await deps.readFieldContext());
    const isPlaced = now.selected === "" && now.before.endsWith(core) && core.length <= ERASE_MAX;
    return isPlaced ? replaceText(text, core.length, profile) : REFUSED;
  };
}

function partsOf(field: FieldContext): { before: string; selected: string } {
  if (!field.ok) return { before: "", selected: "" };
  const { value, cursor, selLength } = field;
  return { before: value.slice(0, cursor), selected: value.slice(cursor, cursor + selLength) };
}

/** `leading` and `trailing` are empty, or hold a line break and the white space outside it. */
export function splitOuterBreaks(selected: string): {
  leading: string;
  core: string;
  trailing: string;
} {
  const end = selected.trimEnd().length;
  const trailingAt = selected.slice(end).search(BREAK_RE);
  const to = trailingAt < 0 ? selected.length : end + trailingAt;
  const blank = selected.slice(0, selected.length - selected.trimStart().length);
  const from =
    Math.max(...["\n", "\r", "\u2028", "\u2029"].map((each) => blank.lastIndexOf(each))) + 1;
  return {
    leading: selected.slice(0, from),
    core: selected.slice(from, to),
    trailing: selected.slice(to),
  };
}
