/**
 * NAME     bed-folder: the one folder for previews of a movie's bed of loops
 * PURPOSE  A render spec can't steer a preview anywhere else, and no other user can read or replace it.
 * SCOPE    prepareBedFolder at start, clearBedFolder at quit, isPrivateFolder before each preview
 * NOTES    Windows has no user ids, so there are no previews there.
 */
import { chmodSync, lstatSync, mkdirSync, readdirSync, realpathSync, rmSync } from "node:fs";
import { isAbsolute, join, normalize } from "node:path";
import { attempt } from "#main/shared/errors.ts";

const BED_FILE = /^bed-[0-9a-f]{24}\.m4a$/;
/** The exporter's work folder. One is left when it was killed. */
const BED_PARTIAL = /^\.bed-[0-9a-f]{24}\.partial-[\w.-]{1,64}$/;
const OWNER_ONLY = 0o700;

const ownId = (): number => process.getuid?.() ?? -1;

/** Returns null when there can be no such folder. */
export function prepareBedFolder(dir: string, { uid = ownId() } = {}): string | null {
  if (!isAbsolute(dir) || normalize(dir) !== dir) return null;
  attempt(() => mkdirSync(dir, { recursive: true, mode: OWNER_ONLY }));
  const facts = attempt(() => lstatSync(dir));
  if (!facts?.isDirectory() || facts.uid !== uid) return null;
  if ((facts.mode & 0o777) !== OWNER_ONLY) attempt(() => chmodSync(dir, OWNER_ONLY));
  if (!isPrivateFolder(dir, { uid })) return null;
  clearBedFolder(dir);
  return dir;
}

export function isPrivateFolder(dir: string, { uid = ownId() } = {}): boolean {
  const facts = attempt(() => lstatSync(dir));
  const isOwn = facts?.isDirectory() === true && facts.uid === uid;
  return isOwn && (facts.mode & 0o777) === OWNER_ONLY && attempt(() => realpathSync(dir)) === dir;
}

/** Returns how many previews and work folders were removed. */
export function clearBedFolder(dir: string): number {
  const names = attempt(() => readdirSync(dir)) ?? [];
  return names.filter((name) => {
    const path = join(dir, name);
    const facts = attempt(() => lstatSync(path));
    const isOurs =
      (BED_FILE.test(name) && facts?.isFile()) || (BED_PARTIAL.test(name) && facts?.isDirectory());
    return isOurs && attempt(() => (rmSync(path, { recursive: true }), true));
  }).length;
}
