import { expect, test } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { insert, spanOf } from "#dev/desktop/edit-text.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { buzz } from "#dev/test-kit/spoken.ts";
import { dictateMinute, FORM, type Minute, NOTES, recordMinute } from "./dictated-minute.ts";

test("a minute of dictation never changes text that the user wrote", async () => {
  const desktop = createDesktop(scenes.evening, { system: "mac" });
  const textIn = (pid: number) => desktop.focusedField(pid)?.text.value ?? "";
  const replaceText: Minute["typist"]["replaceText"] = async (words, count) => {
    desktop.edit((text) => insert({ ...text, anchor: text.anchor - count }, words));
    return { ok: true, tier: "ax-selection" };
  };
  const typist: Minute["typist"] = {
    replaceText,
    async readFieldContext() {
      const text = desktop.focusedField()?.text;
      if (!text) return { ok: false, reason: "no-focus" };
      const { start, end } = spanOf(text);
      return { ok: true, value: text.value, cursor: start, selLength: end - start };
    },
    typingWhile: (operation) => operation,
  };
  const own = textIn(NOTES);
  const seen: string[] = [];
  const atEnd = "\nP.S. Call Ines.";
  desktop.on(() => {
    if (seen.length > 0 || textIn(NOTES).includes("🌳")) seen.push(textIn(NOTES));
  });

  await dictateMinute({ desktop, typist, recording: recordMinute(() => buzz(720)) });

  const lost = seen.filter((text) => !text.includes(`${own} 🌳 `) || !text.endsWith(atEnd));
  expect(lost).toEqual([]);
  expect(textIn(FORM)).toBe("Ada Winther, FILM THE PLUMB");
  expect(textIn(NOTES)).toBe(
    [
      `Draft: ${own} 🌳 Film the plum tree. It stands by the old crane and in March it is white all over, ` +
        "so we go there in the morning before the wind comes up. " +
        "Ask Marta about the key to the harbour office.",
      "buy tape (gaffer 👍) and two cards. " +
        `End on 🌸 Then fade to black and let the gulls go on.${atEnd}`,
    ].join("\n"),
  );
  for (const onTheWay of [
    "film the plumb\n",
    "um it stands by",
    "It stands by the old\n",
    "drone. delete last",
  ])
    expect(seen).toContainEqual(expect.stringContaining(onTheWay));
});
