/**
 * NAME     projects-root: finds the folder of the current account's projects
 * PURPOSE  Another account never sees them.
 * SCOPE    projectsRootFor. Call it at every use, because the account can change.
 */
import { renameSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { pathExists } from "#main/shared/files.ts";

const FOLDER = "projects";

/** `accountDir` is null before the first sign-in. The first account takes over the projects made until then. */
export function projectsRootFor({
  userData,
  accountDir,
}: {
  userData: string;
  accountDir: string | null;
}): string {
  const shared = join(userData, FOLDER);
  if (!accountDir) return shared;
  const own = join(accountDir, FOLDER);
  attempt(() => {
    if (!pathExists(own) && pathExists(shared)) renameSync(shared, own);
  });
  return own;
}
