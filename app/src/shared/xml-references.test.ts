/*
 * Checks reference decoding against one mixed string.
 */
import { expect, test } from "vitest";
import { decodeReferences } from "./xml-references.ts";

test("references are replaced in one pass", () => {
  // 1114112 is 0x10FFFF plus one, so it stays as written.
  expect(decodeReferences("&#x1F600;&amp;lt;&#1114112;")).toBe("\u{1F600}&lt;&#1114112;");
});
