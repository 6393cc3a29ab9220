import { beforeEach, expect, test, vi } from "vitest";
import type { UpdateState } from "#bridge/types/update.ts";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { completeRows } from "../controls/rows.ts";
import { byId } from "../elements.ts";
import { renderUpdate, startUpdateRow } from "./update-row.ts";

const IDLE: UpdateState = {
  status: "idle",
  enabled: true,
  version: null,
  percent: 0,
  error: null,
  poisoned: false,
};
beforeEach(() => {
  openMainWindow();
  completeRows();
});
const shown = (id: string) => (byId(id).hidden ? null : byId(id).textContent);

test.each<{ state: Partial<UpdateState>; line: string; button: string | null; bar?: string }>([
  { state: {}, line: "Not checked yet", button: "Check now" },
  {
    state: { status: "available", version: "2.1.0" },
    line: "A newer version is available (2.1.0)",
    button: "Download",
  },
  {
    state: { status: "downloading", percent: 150 },
    line: "Downloading update",
    button: null,
    bar: "100",
  },
  { state: { status: "error", detail: "" }, line: "Could not check for updates", button: "Retry" },
  {
    state: { status: "error", error: "no update published" },
    line: "Could not check for updates",
    button: "Check again",
  },
])("$line: $button", ({ state, line, button, bar = null }) => {
  renderUpdate({ ...IDLE, ...state });
  expect([shown("update-status"), shown("update-action")]).toEqual([line, button]);
  expect(byId("update-progress").getAttribute("aria-valuenow")).toBe(bar);
});

test("during a call, Download says that it has to wait", async () => {
  // The updater leaves the offer as it is while work is under way.
  const state: UpdateState = { ...IDLE, status: "available", version: "2.1.0" };
  const ov = { on() {}, updateState: async () => state, updateDownload: async () => state };
  Object.assign(window, { ov });
  await startUpdateRow();
  byId("update-action").click();
  await vi.waitFor(() => expect(shown("update-status")).toMatch(/^The download starts once/));
});

test("a build without a release feed offers no check", () => {
  renderUpdate(IDLE);
  renderUpdate({ status: "inert" });
  expect(byId("update-row").hidden).toBe(true);
});
