/*
 * Runs two tables of front contexts through the pill and destination-name lookups and compares
 * each result with the value in its row. A row is self-contained, so adding a case means adding a
 * row.
 */
import { expect, test } from "vitest";
import {
  ALLOWED_IDS,
  destinationName,
  type FrontContext,
  pillsForContext,
} from "./context-pills.ts";

const BROWSER = "com.google.Chrome";

// An address without a scheme still has to match, and one that can't be parsed must fall back to
// the bundle instead of throwing.
test.each<{ said: string; front: FrontContext; pills: string[] }>([
  {
    said: "a mail tab, as the address bar shows it",
    front: { bundle: BROWSER, url: "mail.google.com/mail/u/0" },
    pills: ["Draft a reply", "Summarise this"],
  },
  {
    said: "an unknown site",
    front: { bundle: BROWSER, url: "https://example.org" },
    pills: [],
  },
  {
    said: "an address that can’t be read, in a known app",
    front: { bundle: "com.microsoft.VSCodeInsiders", url: "http://[" },
    pills: ["Explain this code", "Why is this failing?"],
  },
  { said: "another case", front: { bundle: "COM.APPLE.preview" }, pills: ["Explain this page"] },
  { said: "a program of Windows", front: { bundle: "EXCEL.EXE" }, pills: ["Explain this formula"] },
  { said: "slides", front: { bundle: "com.apple.Keynote" }, pills: ["Tighten this slide"] },
  { said: "a site that only ends alike", front: { url: "notgithub.com" }, pills: [] },
  { said: "nothing", front: {}, pills: [] },
])("$said: $pills", ({ front, pills }) => {
  const offered = pillsForContext(front);
  // Order counts here: a mail tab must give "Draft a reply" before "Summarise this".
  expect(offered.map(({ label }) => label)).toEqual(pills);
  // Passes for a row with no pills, since an empty list is contained in any array.
  expect(ALLOWED_IDS).toEqual(expect.arrayContaining(offered.map(({ id }) => id)));
});

// The rows fix the precedence: the site beats the bundle, a known bundle beats the localized
// "Notas", and an unknown one falls back to the trimmed app name. A name that looks like a bundle
// id gives an empty string, which %j keeps visible in the title.
test.each<[string, FrontContext]>([
  ["Gmail", { bundle: "com.apple.Notes", url: "mail.google.com" }],
  ["Notes", { bundle: "com.apple.Notes", appName: "Notas" }],
  ["Accounts", { bundle: "com.example.accounts", appName: " Accounts " }],
  ["", { appName: "com.example.accounts" }],
])("names the dictation destination %j", (name, front) => {
  expect(destinationName(front)).toBe(name);
});
