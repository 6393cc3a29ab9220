/**
 * NAME     open-result: opens what a job has written
 */
import { basename, isAbsolute } from "node:path";
import { isRecord } from "#main/shared/values.ts";
import { isBundleId } from "../editor-app.ts";
import { RESULT_KINDS } from "../job-files.ts";
import { type JobStore, refused, type Refused } from "./types.ts";

const MAX_REASON = 200;

export interface OpenDeps {
  store: Pick<JobStore, "load">;
  /** Both resolve to "" once the file is open, else to the reason. */
  openPath: (path: string) => Promise<string>;
  openWithApp: (bundleId: string, path: string) => Promise<string>;
}

export type OpenResult = ReturnType<typeof createResultOpener>;

/** Without an app, the system's own choice opens the file. Pages never name one. */
export function createResultOpener({ store, openPath, openWithApp }: OpenDeps) {
  return async function onOpenResult(
    given: unknown,
    app?: string,
  ): Promise<{ ok: true; path: string } | Refused> {
    const { jobId, path: wanted } = isRecord(given) ? given : {};
    if (app !== undefined && !isBundleId(app)) return refused("unavailable");
    const record = typeof jobId === "string" ? await store.load(jobId).catch(() => null) : null;
    const results = record?.written.filter(({ path }) => isAbsolute(path)) ?? [];
    const result =
      results.find(({ path }) => path === wanted) ??
      results.findLast(({ role }) => role === "project") ?? // of the newest version
      results[0];
    if (!result) return refused("no result to open");
    const { path } = result;
    if (!RESULT_KINDS.test(basename(path))) {
      return refused("that is not a kind of file a job writes");
    }
    const reason = await (app === undefined ? openPath(path) : openWithApp(app, path));
    return reason ? refused(reason.slice(0, MAX_REASON)) : { ok: true, path };
  };
}
