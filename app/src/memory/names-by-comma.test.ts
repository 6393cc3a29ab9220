import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { loadPersona } from "./persona.ts";
import { readPersonaForm, savePersonaForm } from "./persona-form.ts";

const folder = testFolder();

test("names that were pasted in one line are all kept", () => {
  const names = Array.from({ length: 20 }, (_, at) => `Kowalczyk ${at}`).join(", ");
  expect(savePersonaForm(folder(), { words: names })).toEqual({ ok: true, empty: false });
  expect(loadPersona(folder()).text).toContain("Kowalczyk 19");
  expect(readPersonaForm(folder())?.words.join("\n")).toContain("Kowalczyk 19");
});
