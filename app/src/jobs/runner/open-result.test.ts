import { expect, test } from "vitest";
import { createResultOpener } from "./open-result.ts";
import type { JobRecord } from "./types.ts";

test("opens the newest project before the captions, and only kinds that a job writes", async () => {
  const written = [
    { path: "/edits/Talk.srt", role: "captions" },
    { path: "/edits/Talk r1.fcpxml", role: "project" },
    { path: "/edits/Talk.fcpxml", role: "project" },
    { path: "/edits/run.app", role: null },
  ];
  const opened: string[] = [];
  const open = createResultOpener({
    store: { load: async (id) => (id === "job-1" ? ({ written } as JobRecord) : null) },
    openPath: async (path) => {
      opened.push(path);
      return "";
    },
    openWithApp: async () => "it did not open",
  });
  expect(await open({ jobId: "job-1" })).toEqual({ ok: true, path: "/edits/Talk.fcpxml" });
  expect(await open({ jobId: "job-1", path: "/edits/run.app" })).toMatchObject({ ok: false });
  expect(await open({ jobId: "job-2" })).toEqual({ ok: false, error: "no result to open" });
  expect(await open({ jobId: "job-1" }, "com.apple.FinalCut")).toMatchObject({ ok: false });
  expect(opened).toEqual(["/edits/Talk.fcpxml"]);
});
