/*
 * Sends events to a test page and reads the notice row: the start of an update check clears a
 * notice only if it carries the update key.
 */
import { expect, test } from "vitest";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { UPDATE_NOTICE } from "#page/lib/words/update-words.ts";
import { byId } from "../elements.ts";
import { startNotices } from "../listeners/notices.ts";
import { startUpdates } from "./updates.ts";

test("a new check removes the warning of the last one, and no other notice", () => {
  openMainWindow();
  startNotices();
  startUpdates();
  const isShownAfterCheck = (notice: { key?: string }) => {
    push("notice", { message: "Couldn’t do it.", kind: "warning", ...notice });
    // Without this, a notice that never appeared would count as cleared.
    expect(byId("notice").hidden).toBe(false);
    push("update:state", { status: "checking" });
    return !byId("notice").hidden;
  };
  expect(isShownAfterCheck({ key: UPDATE_NOTICE })).toBe(false);
  expect(isShownAfterCheck({})).toBe(true);
});
