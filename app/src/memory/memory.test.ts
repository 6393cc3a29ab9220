import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { growth } from "#dev/test-kit/growth.ts";
import { loadPersona, MAX_PERSONA_BYTES } from "./persona.ts";
import { dropAccountCopies, readPersonaForm, savePersonaForm } from "./persona-form.ts";
import { buildProfileBlock } from "./profile-block.ts";

const folder = testFolder();

test("loads a folder's Markdown, or only the marked part of a larger one", () => {
  for (const name of ["b.md", "a.md", ".c.md", "d.txt"])
    writeFileSync(folder(name), `${name} <!-- x -->`);
  writeFileSync(folder("d.txt"), "secret");
  symlinkSync(folder("d.txt"), folder("e.md"));
  expect(loadPersona(folder())).toMatchObject({ text: "a.md\n\nb.md", truncated: false });

  mkdirSync(folder("30_SYSTEM_PROMPT"));
  writeFileSync(folder("30_SYSTEM_PROMPT", "voice.md"), "é".repeat(MAX_PERSONA_BYTES));
  writeFileSync(folder("00_persona.md"), "I");
  const { text, files, bytes, truncated } = loadPersona(folder());
  expect(files.map(({ rel }) => rel)).toEqual(["00_persona.md", "30_SYSTEM_PROMPT/voice.md"]);
  expect([text.slice(0, 4), text.at(-1), bytes, truncated]).toEqual([
    "I\n\né",
    "é",
    MAX_PERSONA_BYTES - 1,
    true,
  ]);
  expect(() => loadPersona(folder("gone"))).toThrow();
  expect(loadPersona("")).toMatchObject({ dir: null, text: "" });
});

test("comments that never end don’t hold the app up", () => {
  const load = (length: number) => {
    writeFileSync(folder("a.md"), `I <!-- x --> am${"<!--".repeat(length)}`);
    expect(loadPersona(folder())).toMatchObject({ bytes: MAX_PERSONA_BYTES, truncated: true });
  };
  expect(growth(100_000, load)).toBeLessThan(40);
});

describe("the persona form", () => {
  const full = {
    name: "Ada",
    role: "Video editor",
    style: "own",
    styleOwn: "Cheerful --> and <!-- quick",
    words: "Lovelace\n\n Babbage ",
    always: "Use metric units.\nBe exact.",
    never: "",
  };

  test("comes back as it was filled in, and says the same to Moxel", () => {
    expect(savePersonaForm(folder("p"), full)).toEqual({ ok: true, empty: false });
    expect(readPersonaForm(folder("p"))).toEqual({ ...full, words: ["Lovelace", "Babbage"] });
    const { text } = loadPersona(folder("p"));
    expect(text).toContain("Video editor");
    expect(text).toContain(
      "quick\n\nGet these words and names right: Lovelace, Babbage\n\nAlways: Use",
    );
    expect(text).not.toContain("{");
  });

  test("gives up a name or work that was copied from the account", () => {
    savePersonaForm(folder("p"), full);
    dropAccountCopies(folder("p"), { name: "Ada", role: "Film editor" });
    expect(readPersonaForm(folder("p"))).toMatchObject({ name: "", role: "Video editor" });
    expect(loadPersona(folder("p")).text).not.toContain("Ada");
  });

  test("is removed when blank, and kept when it cannot be saved", () => {
    vi.spyOn(console, "warn").mockReturnValue();
    savePersonaForm(folder("p"), full);
    writeFileSync(folder("file"), "in the way");
    expect(savePersonaForm(folder("file"), full)).toMatchObject({ ok: false });
    expect(readFileSync(folder("file"), "utf8")).toBe("in the way");
    expect(savePersonaForm(folder("p"), { name: " ", style: "usual" })).toEqual({
      ok: true,
      empty: true,
    });
    expect(readPersonaForm(folder("p"))).toBeNull();
  });
});

test.each([
  { settings: null, block: "" },
  { settings: { userName: " Ada  L. " }, block: "ABOUT THE USER:\nName: Ada L." },
  {
    settings: { userName: "Ada", resume: "Counts.", memoryProfile: "Tea" },
    block: "ABOUT THE USER:\nName: Ada\nCounts.\nMemory: Te",
  },
  {
    settings: { userName: "Ada", resume: "x".repeat(50), memoryProfile: "Tea" },
    block: `ABOUT THE USER:\nName: Ada\n${"x".repeat(10)}`,
  },
])("a profile block keeps the name and stays short: $block", ({ settings, block }) => {
  expect(buildProfileBlock(settings, { maxLen: 20 })).toBe(block);
});

test("names that were pasted in one line are all kept", () => {
  const names = Array.from({ length: 20 }, (_, at) => `Kowalczyk ${at}`).join(", ");
  expect(savePersonaForm(folder(), { words: names })).toEqual({ ok: true, empty: false });
  expect(loadPersona(folder()).text).toContain("Kowalczyk 19");
  expect(readPersonaForm(folder())?.words.join("\n")).toContain("Kowalczyk 19");
});
