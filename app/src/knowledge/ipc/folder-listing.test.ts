import { Dirent, mkdirSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { listFolder } from "./folder-listing.ts";

const folder = testFolder();

test("the folder of a cloud drive can be chosen on Windows", () => {
  for (const name of ["Music", "OneDrive"])
    mkdirSync(folder("home", name, "Documents"), { recursive: true });
  // Node lists every reparse point there as a link. Its status says that it is a folder.
  const isDrive = ({ name }: Dirent) => name === "OneDrive";
  const isDirectory = vi.spyOn(Dirent.prototype, "isDirectory");
  isDirectory.mockImplementation(function (this: Dirent) {
    return !isDrive(this);
  });
  const isSymbolicLink = vi.spyOn(Dirent.prototype, "isSymbolicLink");
  isSymbolicLink.mockImplementation(function (this: Dirent) {
    return isDrive(this);
  });
  const { folders } = listFolder(folder("home"), folder("home"));
  expect(folders.map(({ name }) => name)).toEqual(["Music", "OneDrive"]);
});
