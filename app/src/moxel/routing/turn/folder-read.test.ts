/*
 * Runs frontFinderFolder on stubbed scenes and front-folder answers, one table row for each shape
 * of path, and checks the folder, null or denial that comes back.
 */
import { expect, test } from "vitest";
import { frontFinderFolder } from "./folder-read.ts";

test.each([
  { path: "/u/Tax 2026/", expected: { path: "/u/Tax 2026", name: "Tax 2026" } },
  { docTitle: "file:///u/My%20Tax/", expected: { path: "/u/My Tax", name: "My Tax" } },
  { path: "C:\\Users\\Tax\\", expected: { path: "C:\\Users\\Tax", name: "Tax" } },
  { path: "C:\\", expected: { path: "C:\\", name: "C:\\" } },
  { path: "/u/com~apple~CloudDocs", expected: { name: "iCloud Drive" } },
  { path: "/", expected: null },
  { path: "\\\\server\\share", expected: null },
  { docTitle: "file://server/share", expected: null },
  { expected: { denied: true } },
])("the folder in front at $path $docTitle", async ({ path, docTitle = "", expected }) => {
  const found = await frontFinderFolder({
    readScene: async () => ({
      granted: true,
      app: "com.apple.finder",
      windowTitle: "Taxes",
      docTitle,
    }),
    // A row without a path gets the refusal, so only the last row, which has no file address
    // either, ends in denied.
    frontFolder: async () => (path ? { ok: true, path } : { ok: false, reason: "not-permitted" }),
  });
  // The wrapper lets one matcher cover null as well as partial rows, such as the iCloud one that
  // leaves out the path.
  expect({ found }).toMatchObject({ found: expected });
});
