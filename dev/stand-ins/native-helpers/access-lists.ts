/**
 * NAME     access-lists: stand-ins for the Windows tools that read and change file permissions
 * PURPOSE  A file's mode simulates its access list, so a file that the app makes private is private
 *          on this computer too.
 * SCOPE    whoami.exe and icacls.exe. install.ts puts them into `tools`.
 * NOTES    Both are called synchronously, so neither contacts the simulated desktop. Group bits
 *          simulate an explicit entry, and other bits an inherited one. Mode 0777 is a file without
 *          any list.
 */
import { chmodSync, lstatSync, writeFileSync } from "node:fs";
import { basename } from "node:path";
import { print } from "./helper.ts";

const USER = "S-1-5-21-1004336348-1177238915-682003330-1001";
const OTHER_USER = "S-1-5-21-1004336348-1177238915-682003330-1002";
const EVERYBODY = 0o777;
const GROUP = 0o070;
const OTHERS = 0o007;

type Tool = (args: string[]) => Promise<void> | void;

export const accessTools = new Map<string, Tool>([
  ["whoami.exe", () => print(`"desk\\ada","${USER}"\r\n`)],
  [
    "icacls.exe",
    ([path = "", ...args]) => {
      const after = (option: string) => args.slice(args.indexOf(option) + 1);
      if (args.includes("/save")) {
        const text = `${basename(path)}\r\n${listOf(modeOf(path))}\r\n`;
        return writeFileSync(after("/save")[0] ?? "", text, "utf16le");
      }
      let mode = modeOf(path);
      if (args.includes("/inheritance:r")) mode &= mode === EVERYBODY ? ~(GROUP | OTHERS) : ~OTHERS;
      if (args.includes("/remove:g") && after("/remove:g").includes(`*${OTHER_USER}`))
        mode &= ~GROUP;
      chmodSync(path, mode);
    },
  ],
]);

const modeOf = (path: string): number => lstatSync(path).mode & EVERYBODY;

function listOf(mode: number): string {
  if (mode === EVERYBODY) return "D:NO_ACCESS_CONTROL";
  const entry = (flags: string, bits: number, account: string): string => {
    const rights = `${bits & 4 ? "FR" : ""}${bits & 2 ? "FW" : ""}${bits & 1 ? "FX" : ""}`;
    return rights && `(A;${flags};${rights};;;${account})`;
  };
  return [
    "D:AI",
    entry("", (mode & GROUP) >> 3, OTHER_USER),
    `(A;ID;FA;;;SY)(A;ID;FA;;;BA)(A;ID;FA;;;${USER})`,
    entry("ID", mode & OTHERS, "BU"),
  ].join("");
}
