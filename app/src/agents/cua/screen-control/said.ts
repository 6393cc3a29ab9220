/**
 * NAME     said: remembers which call wrote each text for the screen-control model
 * PURPOSE  The app sends the call in place of the words, so that no client can put words into the gateway's mouth.
 * SCOPE    text and prompt, the wording functions that remember their calls; specOf, which the model provider asks
 *          for each text of a step; remember, for the app guide
 * NOTES    A text without a spec is sent as it is.
 */
import { isRecord } from "#main/shared/values.ts";
import * as computerPrompt from "../computer-prompt/index.ts";
import * as computerText from "../computer-text/index.ts";

/** A wording function's name and its arguments as JSON. */
export interface SaidSpec {
  f: string;
  a: unknown[];
}

/** The functions whose calls the gateway can write. "line" stands for the fixed lines. */
export const WORDING = {
  text: [
    "line",
    "openOnly",
    "openOnlyNotUrl",
    "openUrlIn",
    "keyUnavailable",
    "modifierUnavailable",
    "coordGive",
    "outsideShot",
    "outsideDisplay",
    "typeAtMost",
    "clickedNote",
    "done",
    "opened",
    "pointerAt",
    "lookedAgain",
    "userSays",
  ],
  prompt: [
    "uiBlock",
    "openBlock",
    "screenBlock",
    "pointerBlock",
    "guideBlock",
    "folderBlock",
    "axHintsBlock",
    "firstTurn",
    "rollover",
    "reminderText",
    "openItemsText",
    "jobBlockText",
    "progressBlockText",
    "joinBlocks",
  ],
} as const;

/** A long job writes a new text at every step. */
export const CALLS_MAX = 4096;
const ZOOM_SIDE_MIN = 8;

const fixed = new Map<string, SaidSpec>();
/** Oldest first. */
const calls = new Map<string, SaidSpec>();

for (const [group, lines] of Object.entries(computerText.LINES)) {
  for (const [key, line] of Object.entries(lines))
    remember(line, { f: "line", a: [group, key] }, true);
}
remember(computerText.zoomTooSmall(ZOOM_SIDE_MIN), { f: "zoomTooSmall", a: [ZOOM_SIDE_MIN] }, true);

export const text: Readonly<typeof computerText> = Object.freeze({
  ...computerText,
  ...remembering(computerText, WORDING.text),
});
export const prompt: Readonly<typeof computerPrompt> = Object.freeze({
  ...computerPrompt,
  ...remembering(computerPrompt, WORDING.prompt),
});

/** Returns the call that wrote a text, or null. */
export function specOf(said: unknown): SaidSpec | null {
  if (typeof said !== "string" || said === "") return null;
  return fixed.get(said) ?? calls.get(said) ?? null;
}

/** Returns the text. The first call that wrote it stays its spec. */
export function remember(said: string, spec: SaidSpec, isFixed = false): string {
  if (said === "" || fixed.has(said)) return said;
  const known = calls.get(said);
  calls.delete(said);
  if (isFixed) fixed.set(said, spec);
  else calls.set(said, known ?? spec);
  const [oldest] = calls.keys();
  if (calls.size > CALLS_MAX && oldest !== undefined) calls.delete(oldest);
  return said;
}

type Wording = (...args: unknown[]) => string;

function remembering<M extends object>(
  module: M,
  names: readonly string[],
): Record<string, Wording> {
  const functions = new Map(Object.entries(module));
  return Object.fromEntries(
    names
      .filter((name) => name !== "line")
      .map((name) => {
        const write: unknown = functions.get(name);
        if (typeof write !== "function") throw new Error(`said: ${name} is not a wording function`);
        return [name, wrap(name, write)];
      }),
  );
}

/** Calls the function with what the gateway will read, so that both write the same text. */
function wrap(name: string, write: Function): Wording {
  return (...args) => {
    const a: unknown[] = JSON.parse(JSON.stringify(args));
    const said: string = Reflect.apply(write, undefined, a);
    return remember(said, { f: name, a: a.map(encode) });
  };
}

/** Replaces each remembered text with its spec, at any depth. */
function encode(value: unknown): unknown {
  if (typeof value === "string") {
    const spec = specOf(value);
    return spec ? { $said: spec } : value;
  }
  if (Array.isArray(value)) return value.map(encode);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, encode(one)]));
}
