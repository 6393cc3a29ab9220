/*
 * Applies the platform wording for mac and then for windows, each time to a newly opened window,
 * and checks that the drop zone lists PDF for the first and not for the second.
 */
import { expect, test } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { Claims } from "#page/lib/words/claims.ts";
import { createFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";

test("the drop zone invites only kinds of documents that this computer can read", () => {
  const words = (platform: "mac" | "windows") => {
    openMainWindow();
    createFace(platform).apply(document, Claims);
    return byId("prj-drop").textContent;
  };
  expect(words("mac")).toContain("PDF,");
  expect(words("windows")).not.toContain("PDF,"); // Windows has no reader for them
});
