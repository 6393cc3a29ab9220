import { expect, test } from "vitest";
import { control } from "#dev/test-kit/controls.ts";
import { readButtons, standInReason } from "./stand-in.ts";

const ledger = { targets: [control("n1", "Archive"), control("n2", "Print")], menus: [] };

test.each([
  ["where is the export icon", "There’s no export icon, only Print.", "Print", "stand-in"],
  ["where is the inbox icon", "There is no icon beside it, only the text Inbox.", "Inbox", null],
  ["where is export", "There is no export button, only a menu, so use Print.", "Print", null],
  [
    "where is the archive button",
    "It is the Archive mailbox on the left.",
    "Archive",
    "other-kind",
  ],
  ["where is the junk button", "It is the Junk mailbox on the left.", "Junk", null],
])("%j answered by %j", (words, prose, label, verdict) => {
  expect(standInReason(words, prose, label, readButtons(ledger, {}))).toBe(verdict);
});
