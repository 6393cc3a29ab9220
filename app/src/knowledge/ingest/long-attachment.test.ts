/*
 * Builds a document of 1500 numbered lines and checks which of them reach the written material.
 * The section numbers are read back from the finished text, so the tests depend on what was chosen
 * and not on how.
 */
import { expect, test } from "vitest";
import { chooseAttached, writeAttached } from "../choose/index.ts";

const SECTIONS = 1500;
const text = Array.from({ length: SECTIONS }, (_, i) => {
  return `Section ${i}. The crew mended the mast and sailed on to the next port before the storm.`;
}).join("\n");
const report = { id: "1", name: "Report.pdf", text };
const materialFor = async (words: string, askedBefore = 0) =>
  writeAttached(await chooseAttached([{ ...report, askedBefore }], { words }));
const sectionsIn = (text: string) =>
  [...text.matchAll(/Section (\d+)\./g)].map(([, number]) => Number(number));

test("a summary of a long document is made from all its parts", async () => {
  const given = sectionsIn(await materialFor("Summarise this."));
  for (let part = 0; part < 10; part += 1) {
    const [from, to] = [(part * SECTIONS) / 10, ((part + 1) * SECTIONS) / 10];
    const isGiven = given.some((section) => section >= from && section < to);
    // Soft, so that one run reports each tenth left out, such as sections 450 to 600 for part 3.
    expect.soft(isGiven, `sections ${from} to ${to}`).toBe(true);
  }
});

test("a gap at the end of a long document is marked, like one between two passages", async () => {
  const material = await materialFor("How tall is Everest?", 9);
  // If the last section were given, there would be no gap at the end to mark.
  expect(sectionsIn(material)).not.toContain(SECTIONS - 1);
  expect(material).toMatch(/…\s*<\/document>$/);
});
