/**
 * NAME     open-box: types into the notch's open box, which has the keyboard then
 * PURPOSE  macOS reports the app behind the notch as the one in front, and the words would go there.
 * SCOPE    withOpenBox for what is typed, and readerOfOpenBox for what kind of field it is; for dictation/wire.ts.
 * NOTES    The notch reports no caret. It is taken to stand at the end.
 */
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { InsertResult } from "#main/screen/ax/focused-field.ts";
import type { Home } from "../home/contract.ts";
import type { TextField } from "./callbacks.ts";

export function withOpenBox(front: TextField, openBox: Home["openBox"]): TextField {
  function write(words: string, erase: number): InsertResult | null {
    const box = openBox();
    if (!box) return null;
    box.write(box.text.slice(0, box.text.length - erase) + words);
    return { ok: true, tier: "notch" };
  }
  return {
    typingWhile: front.typingWhile,
    async readFieldContext() {
      const text = openBox()?.text;
      if (text === undefined) return front.readFieldContext();
      return { ok: true, value: text, cursor: text.length, selLength: 0 };
    },
    replaceSelection: async (words, ...how) =>
      write(words, 0) ?? front.replaceSelection(words, ...how),
    replaceText: async (words, count, ...how) =>
      write(words, count) ?? front.replaceText(words, count, ...how),
  };
}

type Reader = Pick<AxReader, "readFront" | "readFrontmost" | "readSelection">;

/** The box holds a single line, whatever has the focus in the app behind it. */
export function readerOfOpenBox(front: Reader, openBox: Home["openBox"]): Reader {
  const field = { frame: null, window: null, id: "" };
  return {
    readFront: (options) => front.readFront(options),
    readFrontmost: (options) => front.readFrontmost(options),
    async readSelection(options) {
      const selection = await front.readSelection(options);
      return openBox() ? { ...selection, role: "AXTextField", field } : selection;
    },
  };
}
