import { expect, test } from "vitest";
import { folderReply, folderSource } from "./folder-words.ts";

const reads = { make: false, loose: false };
test.each([
  ["Can you summarise the contracts in my Tax 2026 folder?", { ...reads, name: "tax 2026" }],
  ["What’s the total in this folder?", { ...reads, pointed: true }],
  ["read the folder called Q3 old and tell me who signed", { ...reads, name: "q3 old" }],
  ["what's in the folder", reads],
  ["Make a slide deck from the Launch folder", { name: "launch", make: true, loose: false }],
  ["what is the rent in my lease documents", { name: "lease", make: false, loose: true }],
  [
    "What does the contract in Downloads say about notice?",
    { name: "downloads", make: false, loose: true },
  ],
  ["What should I look for in documents like this?", null],
  ["Check the invoices in my downloads, then email them to Maya", null],
  ["Open my Taxes folder", null],
  ["Move this to the Taxes folder", null],
  ["Make a new folder", null],
  ["Create the Taxes folder", null],
  ["How do I share this folder?", null],
  ["What is a smart folder?", null],
  ["Where is my Downloads folder?", null],
  ["What does the folder icon do?", null],
  ["check my spam folder", null],
  ["What’s in my junk folder?", { name: "junk", make: false, loose: true }],
  ["Tell me how to share the Taxes folder", null],
  ["Look in my Taxes folder and delete the old ones", null],
  ["Is the padlock on my Taxes folder normal?", null],
  ["Was ist im Steuern-Ordner?", { name: "steuern", make: false, loose: true }],
  ["Résume le dossier Factures 2024", { name: "factures 2024", make: false, loose: true }],
  ["税金フォルダには何がありますか？", { name: "税金", make: false, loose: true }],
  ["Öffne den Steuern-Ordner", null],
  ["Wie benenne ich einen Ordner um?", null],
  ["Is the lease in my Flat folder signed?", { name: "flat", make: false, loose: true }],
])("%j names the folder %j", (words, expected) => {
  expect(folderSource(words)).toEqual(expected);
});

test.each([
  ["This one.", { pointed: true }],
  ["um, the Tax 2026 folder please", { name: "tax 2026" }],
  ["capital of France?", null],
  ["never mind", null],
  ["Oh, forget it", null],
  ["I changed my mind", null],
  ["I mean Taxes", { name: "taxes" }],
  ["I want the Taxes one", { name: "taxes" }],
  ["rain in Spain falls mainly", null],
  ["Summarise this page", null],
  ["Let me think", null],
  ["Maybe later", null],
  ["ye wala", { pointed: true }],
  ["mera Taxes wala folder", { name: "taxes" }],
  ["gaana bajao", null],
  ["रहने दो", null],
])("%j answers which folder with %j", (words, expected) => {
  expect(folderReply(words)).toEqual(expected);
});

test.each([
  "Should I read my Taxes folder and write a summary?",
  "Why did you read my Taxes folder and make a report?",
  "Does the Taxes folder make sense from an auditor's view?",
  "Don't read my Taxes folder and write about it",
])("%j makes nothing", (words) => {
  expect(folderSource(words)?.make).not.toBe(true);
});
