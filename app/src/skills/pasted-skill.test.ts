import { expect, test } from "vitest";
import { prepareSkillImport } from "./import.ts";

test.each([
  ["begins with an empty line", "\n---\nname: Release notes\n---\n\nWrite them short.\n"],
  ["has spaces after its first line", "--- \nname: Release notes\n---\n\nWrite them short.\n"],
])("a pasted skill that %s keeps its name", (_how, text) => {
  expect(prepareSkillImport(text)).toMatchObject({ ok: true, name: "Release notes" });
});
