// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import { UPDATE_NOTICE } from "#page/lib/words/update-words.ts";
import markup from "../../index.html?raw";
import { byId } from "../elements.ts";
import { startNotices } from "../listeners/notices.ts";
import { startUpdates } from "./updates.ts";

test("a new check removes the warning of the last one, and no other notice", () => {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  const listeners = new Map<string, (payload: unknown) => void>();
  const ov = { on: (channel: string, hear: () => void) => listeners.set(channel, hear) };
  Object.assign(window, { ov } as unknown as MainSurfaces);
  startNotices();
  startUpdates();
  const isShownAfterCheck = (notice: { key?: string }) => {
    listeners.get("notice")?.({ message: "Couldn’t do it.", kind: "warning", ...notice });
    expect(byId("notice").hidden).toBe(false);
    listeners.get("update:state")?.({ status: "checking" });
    return !byId("notice").hidden;
  };
  expect(isShownAfterCheck({ key: UPDATE_NOTICE })).toBe(false);
  expect(isShownAfterCheck({})).toBe(true);
});
