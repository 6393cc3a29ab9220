/**
 * NAME     kept-launch: sets aside a vault that cannot be opened, and restores one that opens again
 * PURPOSE  A hardware change or password reset must not lock the user out of the app or destroy their data.
 * SCOPE    keepOrBringBack, once at start-up before the vault is used; madeSince.
 * NOTES    A note is written before anything moves, so an interrupted move is finished at the next start.
 */
import { lstatSync, readdirSync, readFileSync } from "node:fs";
import { basename, join, sep } from "node:path";
import { SECRET_KEY } from "#main/services/settings/account-folder.ts";
import { ACCOUNTS } from "#main/services/settings/namespaces.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { pathExists } from "#main/shared/files.ts";
import { parseRecord, sha256 } from "#main/shared/values.ts";
import {
  dropKept,
  type KeptNote,
  type KeptSet,
  listKept,
  markTold,
  moveAll,
  newKeptDir,
  NOT_NOW_MS,
  SET_ITEMS,
  writeNote,
} from "./kept-vault.ts";
import {
  OttervaleVault,
  PEPPER_FILE,
  readPepper,
  VAULT_FILE,
  type VaultDeps,
} from "#main/services/security/vault.ts";

const log = createLog("vault");

export interface KeptLaunch {
  root: string;
  /** The vault in use, configured on the root's own file. */
  vault: OttervaleVault;
  /** Used to try opening a kept set's vault in place. */
  vaultDeps: VaultDeps;
  clock: Pick<Clock, "now">;
}

export interface KeptOutcome {
  /** A set that opens again and awaits the user's decision. */
  offer: string | null;
  /** A set was restored. */
  back: boolean;
  /** The vault in use was set aside. */
  kept: boolean;
}

export function keepOrBringBack(o: KeptLaunch): KeptOutcome {
  const outcome: KeptOutcome = { offer: null, back: false, kept: false };
  let locked: string | null = null;
  const step = (run: () => void) => {
    try {
      run();
    } catch (error) {
      log.warn("could not move a kept vault:", error);
    }
  };
  step(() => {
    outcome.back = finishMoves(o);
  });
  step(() => {
    const chosen = listKept(o.root).find(({ note }) => note.back);
    if (chosen) outcome.back = swapIn(o, chosen) || outcome.back;
  });
  step(() => {
    if (o.vault.openState().state === "locked") locked = keepAside(o, { why: "locked" });
    outcome.kept = locked !== null;
  });
  step(() => {
    const opens = listKept(o.root).find((set) => opensAgain(o, set));
    if (!opens) return;
    if (!madeSince(o.root, o.vault)) outcome.back = swapIn(o, opens) || outcome.back;
    else if (mayOffer(opens.note, o.clock.now())) outcome.offer = opens.name;
    // If one set replaced the other, report only the restore.
    if (outcome.back && locked) markTold(o.root, basename(locked));
  });
  return outcome;
}

/** Moves what is in use into a folder of its own; null when there was nothing to move. */
function keepAside(o: KeptLaunch, about: Pick<KeptNote, "why" | "empty">): string | null {
  const leaving = SET_ITEMS.filter((item) => pathExists(join(o.root, item)));
  if (leaving.length === 0) return null;
  const now = o.clock.now();
  const keyTag = tagFor(o.root, o.vaultDeps);
  const folder = newKeptDir(o.root, now);
  const at = new Date(now).toISOString();
  const note: KeptNote = { v: 1, ...about, at, ...(keyTag && { keyTag }) };
  try {
    writeNote(folder, { ...note, leaving });
    moveAll(o.root, folder, { items: leaving });
    writeNote(folder, note);
    return folder;
  } catch (error) {
    dropKept(folder); // The folder stays if the rollback failed too; the next start then continues the move.
    throw error;
  } finally {
    readAnew(o);
  }
}

function swapIn(o: KeptLaunch, set: KeptSet): boolean {
  const empty = !madeSince(o.root, o.vault);
  const aside = keepAside(o, { why: "replaced", ...(empty && { empty }) });
  try {
    moveIn(o.root, set);
    return true;
  } catch (error) {
    writeNote(set.folder, set.note);
    if (aside) {
      moveAll(aside, o.root);
      dropKept(aside);
    }
    throw error;
  } finally {
    readAnew(o);
  }
}

function moveIn(root: string, { folder, note }: KeptSet): void {
  writeNote(folder, { ...note, coming: true });
  moveAll(folder, root);
  // Unrelated files in the folder stay, but it no longer counts as a set.
  if (!dropKept(folder)) writeNote(folder, { v: 1, why: note.why, stranded: true });
}

/** Finishes moves that an earlier start left incomplete: first setting aside, then restoring. */
function finishMoves(o: KeptLaunch): boolean {
  const sets = listKept(o.root);
  for (const { folder, note } of sets) {
    const { leaving: items, ...rest } = note;
    if (!items) continue;
    moveAll(o.root, folder, { items });
    if (!dropKept(folder)) writeNote(folder, rest);
  }
  const set = sets.find(({ note }) => note.coming);
  readAnew(o);
  if (!set) return false;
  const { coming: _begun, ...rest } = set.note;
  const another = [o.root, set.folder].every((folder) => pathExists(join(folder, VAULT_FILE)));
  if (another) writeNote(set.folder, rest); // its place has been taken since
  else moveIn(o.root, set);
  readAnew(o);
  return !another;
}

/** Reloads the vault, whose file may have been replaced. */
function readAnew({ vault, root }: KeptLaunch): void {
  vault.configure(join(root, VAULT_FILE));
}

// ---- whether a set opens again --------------------------------------------------------------------------------------

/** Tries a locked set once per key tag, and records the result. */
function opensAgain(o: KeptLaunch, { folder, note }: KeptSet): boolean {
  if (note.why !== "locked" || note.stranded) return false;
  const keyTag = tagFor(folder, o.vaultDeps);
  if (!keyTag) return false;
  if (keyTag === note.keyTag) return note.opens === true;
  const vault = new OttervaleVault(o.vaultDeps, join(folder, VAULT_FILE));
  const { state } = vault.openState();
  if (state === "not-yet") return false; // Inconclusive for these keys.
  const opens = state === "open";
  const { opens: _before, ...rest } = note;
  writeNote(folder, { ...rest, keyTag, ...(opens && { opens }) });
  return opens;
}

function mayOffer({ notNowAt }: KeptNote, now: number): boolean {
  const putOff = notNowAt ? Date.parse(notNowAt) : Number.NaN;
  return Number.isNaN(putOff) || now - putOff >= NOT_NOW_MS;
}

/** Changes when this computer's keys do: another machine id, or a pepper that opens where it did not. */
export function tagFor(
  folder: string,
  deps: Pick<VaultDeps, "readMachineId" | "sealer">,
): string | null {
  const installSalt = saltIn(join(folder, VAULT_FILE));
  const machineId = deps.readMachineId();
  const pepper = pepperPart(join(folder, PEPPER_FILE), deps);
  if (installSalt === null || !machineId || pepper === null) return null;
  return sha256([PERSISTED.keepTagLabel, installSalt, machineId, pepper].join("|"));
}

function saltIn(file: string): string | null {
  try {
    const salt = parseRecord(readFileSync(file, "utf8"))?.["installSalt"];
    return typeof salt === "string" ? salt : null;
  } catch {
    return null;
  }
}

function pepperPart(file: string, { sealer }: Pick<VaultDeps, "sealer">): string | null {
  let sealed: Buffer;
  try {
    sealed = readFileSync(file);
  } catch {
    return "none";
  }
  if (!sealer.available()) return null;
  return `${readPepper(file, sealer).state === "open" ? "open" : "locked"}:${sha256(sealed)}`;
}

// ---- whether anybody has worked with what is in use -----------------------------------------------------------------

/** True if the user has created data since the set was moved aside. Anything unrecognised counts as the user's. */
export function madeSince(root: string, vault: Pick<OttervaleVault, "entryNames">): boolean {
  try {
    return (
      vault.entryNames().some((name) => name !== SECRET_KEY) || holdsWork(join(root, ACCOUNTS))
    );
  } catch {
    return true;
  }
}

function holdsWork(accounts: string): boolean {
  if (!pathExists(accounts)) return false;
  return readdirSync(accounts, { recursive: true, encoding: "utf8" }).some((path) => {
    const stat = lstatSync(join(accounts, path));
    return !stat.isDirectory() && stat.size > 0 && !isOurOwn(path.split(sep));
  });
}

/** True for files that the app writes for every account, and for leftovers of interrupted saves. */
function isOurOwn([first = "", second, ...deeper]: string[]): boolean {
  if (second === undefined) return /^index\.json(\.\w+\.tmp)?$/.test(first);
  if (second === "diagnostics") return true;
  return deeper.length === 0 && /^(synced|(profile|prefs-synced)\.json(\.\w+\.tmp)?)$/.test(second);
}
