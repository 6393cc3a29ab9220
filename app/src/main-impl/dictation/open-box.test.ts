import { expect, test } from "vitest";
import type { InsertResult } from "#main/screen/ax/focused-field.ts";
import type { TextField } from "./callbacks.ts";
import { withOpenBox } from "./open-box.ts";

test("words go into the notch's box while it is open, and into the app in front otherwise", async () => {
  let box: { text: string; write: (text: string) => void } | null = null;
  let app = "Dear Ada,";
  const type = async (words: string, erase: number): Promise<InsertResult> => {
    app = app.slice(0, app.length - erase) + words;
    return { ok: true, tier: "ax" };
  };
  const front: TextField = {
    readFieldContext: async () => ({ ok: true, value: app, cursor: app.length, selLength: 0 }),
    replaceSelection: (words) => type(words, 0),
    replaceText: type,
    typingWhile: (typing) => typing,
  };
  const field = withOpenBox(front, () => box);

  box = { text: "What does quay", write: (text) => box && Object.assign(box, { text }) };
  await field.replaceSelection(" mean.", "");
  await field.replaceText("?", 1);
  const question = "What does quay mean?";
  expect(await field.readFieldContext()).toMatchObject({
    value: question,
    cursor: question.length,
  });
  expect(app).toBe("Dear Ada,");

  box = null;
  await field.replaceText("!", 1);
  expect(await field.readFieldContext()).toMatchObject({ value: "Dear Ada!" });
});
