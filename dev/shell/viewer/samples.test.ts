import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { samplesFor } from "./samples.ts";

const folder = testFolder();

test("a file panel offers the samples that it takes", () => {
  mkdirSync(folder("Day out"));
  for (const name of ["Talk.mov", "Talk.mov.words.json", "Day out/C1.mov"])
    writeFileSync(folder(name), "");
  const names = (options: Partial<Electron.OpenDialogOptions>) =>
    samplesFor(options, folder()).map(({ name }) => name);
  const filters = [{ name: "Video", extensions: ["mov"] }];
  expect(names({ filters })).toEqual(["Talk.mov", "Day out/C1.mov"]);
  expect(names({ properties: ["openDirectory"] })).toEqual(["Day out"]);
});
