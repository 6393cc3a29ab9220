/**
 * NAME     sddl: parses a Windows access list for who besides the user has access
 * PURPOSE  A store learns whether others can reach a file, whatever language Windows speaks and
 *          however it writes a right.
 * SCOPE    othersIn, otherAllowSids, rightsMask for storage.ts
 * NOTES    Unparseable rights count as full access, and an unparseable list as unknown. Deny
 *          entries are ignored, since they only remove access.
 */
import type { Privacy } from "../types.ts";

/** Microsoft's masks of the two-letter rights; the last row are the directory-service bits that file lists reuse. */
const CODES: ReadonlyMap<string, number> = new Map([
  ...Object.entries({ GA: 0x10000000, GR: 0x80000000, GW: 0x40000000, GX: 0x20000000 }),
  ...Object.entries({ FA: 0x1f01ff, FR: 0x120089, FW: 0x120116, FX: 0x1200a0 }),
  ...Object.entries({ KA: 0xf003f, KR: 0x20019, KW: 0x20006, KX: 0x20019 }),
  ...Object.entries({ SD: 0x10000, RC: 0x20000, WD: 0x40000, WO: 0x80000 }),
  ...Object.entries({
    CC: 1,
    DC: 2,
    LC: 4,
    SW: 8,
    RP: 0x10,
    WP: 0x20,
    DT: 0x40,
    LO: 0x80,
    CR: 0x100,
  }),
]);
const EVERY_RIGHT = 0xffffffff;
/** Rights to read a file's data or list a folder. */
const READ = 0x90000001;
/**
 * Rights to change the contents, a folder's entries, the file itself, its access list or its owner.
 */
const WRITE = 0x500d0046;

const ALLOWS = new Set(["A", "OA", "XA", "ZA"]);
/** The system and administrators are always allowed. */
const ALWAYS = new Set(["SY", "S-1-5-18", "BA", "S-1-5-32-544"]);
/** The machine's own administrator account, which SDDL calls LA. */
const BUILT_IN_ADMIN = /^S-1-5-21-\d+-\d+-\d+-500$/i;
const SID = /^S-1-[\d-]+$/i;

/** Accounts whose SID is the same on every computer. */
const ALIAS_SID: ReadonlyMap<string, string> = new Map([
  ["WD", "S-1-1-0"],
  ["AU", "S-1-5-11"],
  ["BU", "S-1-5-32-545"],
  ["BG", "S-1-5-32-546"],
  ["PU", "S-1-5-32-547"],
  ["BO", "S-1-5-32-551"],
  ["IU", "S-1-5-4"],
  ["NU", "S-1-5-2"],
  ["SU", "S-1-5-6"],
  ["AN", "S-1-5-7"],
  ["CO", "S-1-3-0"],
  ["CG", "S-1-3-1"],
  ["OW", "S-1-3-4"],
  ["AC", "S-1-15-2-1"],
  ["RC", "S-1-5-12"],
  ["WR", "S-1-5-33"],
  ["LS", "S-1-5-19"],
  ["NS", "S-1-5-20"],
  ["PS", "S-1-5-10"],
  ["RD", "S-1-5-32-555"],
]);

export type Others = Exclude<
  Extract<Privacy, { private: false }>["why"],
  "missing" | "other-owner"
>;

/** "nobody" besides the user, the system and its administrators; null for a list that cannot be read. */
export function othersIn(sddl: string, userSid: string): Others | "nobody" | null {
  // No list at all is no protection at all.
  if (/^[A-Z]*NO_ACCESS_CONTROL/i.test(daclIn(sddl))) return "others-can-write";
  const entries = otherEntries(sddl, userSid);
  if (!entries) return null;
  const masks = entries.filter((one) => !one.inheritOnly).map(({ rights }) => rightsMask(rights));
  if (masks.some((mask) => mask & WRITE)) return "others-can-write";
  return masks.some((mask) => mask & READ) ? "others-can-read" : "nobody";
}

/** Includes inherit-only entries. `unnamed`: some entry cannot be removed by SID. */
export function otherAllowSids(
  sddl: string,
  userSid: string,
): { sids: string[]; unnamed: boolean } | null {
  const accounts = otherEntries(sddl, userSid)?.map(({ account }) =>
    SID.test(account) ? account.toUpperCase() : ALIAS_SID.get(account.toUpperCase()),
  );
  if (!accounts) return null;
  const sids = new Set(accounts.filter((sid) => sid !== undefined));
  return { sids: [...sids], unnamed: accounts.includes(undefined) };
}

interface Entry {
  inheritOnly: boolean;
  rights: string;
  account: string;
}

/** Returns the allow entries of all other accounts. */
function otherEntries(sddl: string, userSid: string): Entry[] | null {
  const isMe = (account: string): boolean =>
    account === userSid.toUpperCase() || (account === "LA" && BUILT_IN_ADMIN.test(userSid));
  const others: Entry[] = [];
  // an entry may close with a condition in brackets of its own
  for (const [entry] of daclIn(sddl).matchAll(/\((?:[^()]|\([^()]*\))*\)/g)) {
    const [type = "", flags = "", rights = "", , , account] = entry.slice(1, -1).split(";");
    if (account === undefined) return null;
    const name = account.trim().toUpperCase();
    if (!ALLOWS.has(type.trim().toUpperCase())) continue;
    if (ALWAYS.has(name) || isMe(name)) continue;
    const inheritOnly = flags.toUpperCase().match(/../g)?.includes("IO") ?? false;
    others.push({ inheritOnly, rights, account: name });
  }
  return others;
}

function daclIn(sddl: string): string {
  const start = sddl.indexOf("D:");
  return start < 0 ? "" : sddl.slice(start + "D:".length);
}

export function rightsMask(text: string): number {
  if (/^0x[\da-f]+$/i.test(text)) return Number(text) >>> 0;
  const codes = text.toUpperCase().match(/../g) ?? [];
  if (!text || text.length % 2) return EVERY_RIGHT;
  return codes.reduce((mask, code) => (mask | (CODES.get(code) ?? EVERY_RIGHT)) >>> 0, 0);
}
