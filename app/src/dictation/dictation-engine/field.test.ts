import { expect, test } from "vitest";
import { endsAsTyped } from "./field.ts";

test.each(["She said “yes”", "Sie sagte „ja“", "Elle a dit «oui»"])(
  "recognises typed text in which the app has changed the quotes: %s",
  (inField) => {
    expect(endsAsTyped(`Hm. ${inField}`, inField.replace(/[“”„«»]/g, '"'))).toBe(true);
  },
);
