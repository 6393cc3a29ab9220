import { normalize } from "node:path";
import { expect, test } from "vitest";
import { helperPath, nativeBinPath, outsideArchive } from "./paths.ts";

test.each([
  { appRoot: "/src/app", resourcesPath: "/res", path: "/src/app/native/bin/ax-reader" },
  {
    appRoot: "/o.app/Resources/app.asar",
    resourcesPath: "/res",
    path: "/res/app.asar.unpacked/native/bin/ax-reader",
  },
  {
    appRoot: "/o.app/Resources/app.asar",
    resourcesPath: null,
    path: "/o.app/Resources/app.asar.unpacked/native/bin/ax-reader",
  },
])("from $appRoot a helper runs at $path", ({ path, ...place }) => {
  expect(helperPath("ax-reader", place)).toBe(normalize(path));
});

test.each(["ottervale-input.exe", "../sh", "a/b", "", "Ax"])(
  "rejects %j as a helper name",
  (name) => {
    expect(() => helperPath(name)).toThrow(TypeError);
  },
);

test("a path outside the archive stays as it is", () => {
  const unpacked = nativeBinPath("/r/app.asar/src", "notch-helper");
  expect(unpacked).toBe(normalize("/r/app.asar.unpacked/native/bin/notch-helper"));
  expect(outsideArchive(unpacked)).toBe(unpacked);
});
