import { mkdirSync, symlinkSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { findFolders } from "./find-folders.ts";

const folder = testFolder();

test("a folder is not said to be missing if its place can't be read now", async () => {
  mkdirSync(folder("home", "Desktop"), { recursive: true });
  symlinkSync(folder("drive"), folder("drive")); // leads nowhere, like a network drive that is away
  const places = { documents: folder("drive") };
  const looking = findFolders("tax 2025", { home: folder("home"), places });
  await expect(looking).rejects.toThrow("could not be searched");
});
