import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import {
  docxFile,
  iwaChunk,
  pagesArchive,
  pagesFile,
  xlsxFile,
  zipFile,
} from "#dev/test-kit/office-files.ts";
import { growth } from "#dev/test-kit/growth.ts";
import { docxXmlToText, extractDocx } from "./docx.ts";
import { extractPages } from "./pages/index.ts";
import { snappy } from "./pages/snappy.ts";
import { capUtf8, FAILED, MAX_OUTPUT_BYTES } from "./plain-text.ts";
import { extractRtf, rtfToText } from "./rtf.ts";
import { colIndex, extractXlsx, parseSharedStrings, parseSheet, SAMPLE_ROWS } from "./xlsx.ts";
import { MAX_ENTRY_BYTES } from "./zip.ts";

const EMPTY = { text: null, reason: "empty" };

test("a workbook is read sheet by sheet, each under its own name", () => {
  const file = zipFile({
    "xl/workbook.xml":
      '<sheet name="Chart" r:id="c"/><sheet name="A &amp; B" r:id="x"/><sheet name="Late" r:id="y"/>',
    "xl/_rels/workbook.xml.rels":
      '<Relationship Id="x" Target="worksheets/sheet2.xml"/><Relationship Id="y" Target="/xl/worksheets/sheet10.xml"/>',
    "xl/sharedStrings.xml": "<si/><si><r><t>Ber</t></r><r><t>gen</t></r></si>",
    "xl/worksheets/sheet10.xml": '<row r="1"><c r="A1"><v>14.5</v></c></row>',
    "xl/worksheets/sheet2.xml":
      '<row r="1"/><row r="2"><c r="C2" t="s"><v>1</v></c><c r="A2"><v>7</v></c><c r="D2" t="s"><v>0</v></c></row>',
  });
  expect(extractXlsx(file)).toEqual({
    text: expect.stringMatching(
      /^## A & B\n[^]*\| 7 \| {3}\| Bergen \| {3}\|[^]*\n\n## Late\n\n\| 14.5 \|\n$/,
    ),
  });
});

test("a large sheet is described by its size, its columns and its first rows", () => {
  const rows = Array.from({ length: 99_999 }, (_, i) => [`Ship ${i}`, i]);
  const { text } = extractXlsx(xlsxFile({ Fleet: [["Name", "Berth"], ...rows] }));
  expect(text).toContain(
    "## Fleet\n\n100,000 rows, 2 columns.\n\nColumns: Name, Berth\n\nFirst 40 rows:\n\n| Name | Berth |\n",
  );
  expect(text).toContain("| Ship 38 | 38 |\n\n(sampled — 99,960 further rows not indexed)\n");
  expect(text).not.toContain("Ship 39");
});

test("a large sheet never passes for a small one, even if its rows have no numbers", () => {
  const sheet = parseSheet("<row><c><v>7</v></c></row>".repeat(50), []);
  expect([sheet.rows.length, sheet.total, sheet.truncated]).toEqual([SAMPLE_ROWS, 50, true]);
});

test.each([
  ['<c r="BM1"><v>far</v></c><c r="ABCD1"><v>word</v></c><c><v>near</v></c>', [["near"]]],
  ['<c t="s"><v/></c><c t="s"><v>9</v></c><c t="s"><v>0</v></c>', [["", "", "Oslo"]]],
  ['<c t="b"><v>1</v></c><c t="str"><f>A1</f><v>a  &lt;\n b</v></c>', [["1", "a < b"]]],
])("cells %s", (cells, rows) => {
  expect(parseSheet(`<row r="1">${cells}</row>`, ["Oslo"]).rows).toEqual(rows);
});

test.each([
  { name: "the usual calendar", is1904: 0, epoch: 0 },
  { name: "the calendar of old Macs", is1904: 1, epoch: 1462 },
])("dates read as dates in $name, and numbers as they are shown", ({ is1904, epoch }) => {
  const cells = [
    { style: 1, value: 42_379 - epoch, shown: "2016-01-10" },
    { style: 2, value: 46_082.604_17 - epoch, shown: "2026-03-01 14:30" },
    { style: 3, value: 0.5, shown: "12:00" },
    { style: 4, value: 1.25, shown: "1.25" }, // 30 hours
    { style: 5, value: "4.4000000000000004", shown: "4.4" }, // euros and days
  ];
  const file = zipFile({
    "xl/workbook.xml": `<workbookPr date1904="${is1904}"/><sheet name="Due"/>`,
    "xl/styles.xml":
      '<numFmts><numFmt numFmtId="164" formatCode="[$-407]d/\\ mmm\\ yy\\ h:mm;@"/><numFmt numFmtId="165" formatCode="h:mm"/>' +
      '<numFmt numFmtId="166" formatCode="[h]:mm"/><numFmt numFmtId="167" formatCode="[Red]0.0&quot; €/day&quot;"/></numFmts>' +
      `<cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs>${[0, 14, 164, 165, 166, 167]
        .map((id) => `<xf numFmtId="${id}"/>`)
        .join("")}</cellXfs>`,
    "xl/worksheets/sheet1.xml": `<row r="1">${cells
      .map(({ style, value }) => `<c s="${style}"><v>${value}</v></c>`)
      .join("")}</row>`,
  });
  expect(extractXlsx(file).text).toContain(`| ${cells.map(({ shown }) => shown).join(" | ")} |`);
});

test("says when a sheet has more columns than are read", () => {
  const days = (count: number) => xlsxFile({ Days: [Array.from({ length: count }, (_, i) => i)] });
  expect(extractXlsx(days(65)).text).toMatch(
    / 63 \|\n\n\(only the first 64 columns are indexed\)\n$/,
  );
  expect(extractXlsx(days(64)).text).toMatch(/ 63 \|\n$/);
});

test("names the sheets of a large workbook that it leaves out", () => {
  const months = Array.from({ length: 26 }, (_, i) => [`Month ${i + 1}`, [[i + 1]]]);
  const { text } = extractXlsx(xlsxFile(Object.fromEntries(months)));
  expect(text).toMatch(/\n\| 24 \|\n\n\(further sheets, not read: Month 25, Month 26\)\n$/);
});

test("column names", () => {
  expect(["A1", "z9", "AA1", "ZZZ1", "ABCD1", "A"].map(colIndex)).toEqual([
    0, 25, 26, 18277, -1, -1,
  ]);
});

test("a workbook may write its tags with a prefix, and its first sheet without a number", () => {
  const file = zipFile({
    "xl/workbook.xml": `<x:workbook xmlns:x="m"><x:sheets><x:sheet name="Fleet"/></x:sheets></x:workbook>`,
    "xl/sharedStrings.xml": `<x:sst xmlns:x="m"><x:si><x:t>Marigold</x:t></x:si></x:sst>`,
    "xl/worksheets/sheet.xml": `<x:worksheet xmlns:x="m"><x:row r="1"><x:c t="s"><x:v>0</x:v></x:c></x:row></x:worksheet>`,
  });
  expect(extractXlsx(file)).toEqual({ text: "## Fleet\n\n| Marigold |\n" });
});

test("a Word document is read without what its author deleted, and without its markup's own texts", () => {
  const xml = `<w:p><w:pPr><w:tabs><w:tab w:val="left"/></w:tabs></w:pPr><w:r><w:t>See </w:t><w:tab/><w:t xml:space="preserve">page </w:t></w:r>
    <w:r><w:instrText>PAGE</w:instrText></w:r><w:r><w:t>3</w:t></w:r><w:del><w:r><w:delText>gone</w:delText></w:r></w:del>
    <w:moveFrom><w:r><w:t>moved</w:t></w:r></w:moveFrom>
    <w:ins><w:r><w:t> &amp; on</w:t></w:r></w:ins>
    <mc:AlternateContent><mc:Choice><w:txbxContent><w:p><w:r><w:t>Boxed</w:t></w:r></w:p></w:txbxContent></mc:Choice>
    <mc:Fallback><w:txbxContent><w:p><w:r><w:t>Boxed</w:t></w:r></w:p></w:txbxContent></mc:Fallback></mc:AlternateContent></w:p>
    <w:tbl><w:tr><w:tc><w:p><w:r><w:t>a</w:t></w:r></w:p><w:p><w:r><w:t>b</w:t></w:r></w:p></w:tc><w:tc><w:p><w:r><w:t>c</w:t></w:r></w:p></w:tc></w:tr>
    <w:tr><w:tc><w:p/></w:tc><w:tc><w:p><w:r><w:t>d</w:t></w:r></w:p></w:tc></w:tr></w:tbl>`;
  expect(docxXmlToText(xml)).toBe("See \tpage 3 & on\nBoxed\n\na b\tc\n\td");
});

test("Japanese text is read without its reading aids", () => {
  const strings =
    '<si><t>東京</t><rPh sb="0" eb="2"><t>トウキョウ</t></rPh><phoneticPr/></si><si><t>港</t></si>';
  expect(parseSharedStrings(strings)).toEqual(["東京", "港"]);
  const ruby =
    "<w:p><w:ruby><w:rt><w:t>とうきょう</w:t></w:rt><w:rubyBase><w:t>東京</w:t></w:rubyBase></w:ruby></w:p>";
  expect(docxXmlToText(ruby)).toBe("東京");
});

test("footnotes follow the body, and a damaged footnote part costs only itself", () => {
  const parts = {
    "word/footnotes.xml": "<w:p><w:r><w:t>Note</w:t></w:r></w:p>",
    "word/document.xml": "<w:p><w:r><w:t>Body</w:t></w:r></w:p>",
  };
  expect(extractDocx(zipFile(parts))).toEqual({ text: "Body\n\nNote" });
  const sizes = { "word/footnotes.xml": MAX_ENTRY_BYTES + 1 };
  expect(extractDocx(zipFile(parts, { sizes }))).toEqual({ text: "Body" });
});

test("a Pages document gives its body first, and neither headers nor attachment marks", () => {
  const file = pagesFile(
    { kind: 2, text: "Footnote" },
    { kind: 1, text: "Header" },
    { text: "Box" },
    { kind: 0, text: "One\u2029Two\ufffc\u0004" },
  );
  expect(extractPages(file)).toEqual({ text: "One\nTwo\n\nFootnote\n\nBox" });
});

test("a Pages package keeps its document in an inner archive, one level deep", () => {
  const inner = zipFile({ "Index/Document.iwa": pagesArchive([{ kind: 0, text: "Inside" }]) });
  expect(extractPages(zipFile({ "Index.zip": inner }))).toEqual({ text: "Inside" });
  expect(extractPages(zipFile({ "Index.zip": zipFile({ "Index.zip": inner }) }))).toEqual(FAILED);
});

test.each([
  ["a copy that repeats its own output", [11, 0, 0x78, 0x19, 1], "xxxxxxxxxxx"],
  ["a copy from before the start", [11, 0, 0x78, 0x19, 2], null],
  ["a copy with offset 0", [11, 0, 0x78, 0x19, 0], null],
  ["a literal that is cut off", [3, 8, 0x78], null],
  ["too little output", [12, 0, 0x78], null],
  ["a huge declared size", [0xff, 0xff, 0xff, 0xff, 0x0f], null],
])("compressed block: %s", (_, bytes, text) => {
  const read = () => snappy(Buffer.from(bytes), 100).toString();
  if (text === null) expect(read).toThrow();
  else expect(read()).toBe(text);
  const pages = zipFile({ "Index/Document.iwa": iwaChunk(Buffer.from(bytes)) });
  expect(extractPages(pages)).toEqual(FAILED);
});

test.each([
  [
    "escaped characters",
    String.raw`caf\'e9 \'93q\'94 \'81 \{x\}\~\\`,
    "café “q” \ufffd {x}\u00a0\\",
  ],
  ["a unicode escape and its replacement", String.raw`it\u8217?s \u-3913?`, "it’s \uf0b7"],
  [
    "replacements of two characters, or none",
    String.raw`\uc2\u26085\'93\'fa!{\uc0\u26412 x}`,
    "日!本x",
  ],
  ["a surrogate pair", String.raw`\u-10180?\u-8385?`, "🌿"],
  ["a table row", String.raw`a\cell b\cell\row c`, "a\tb\nc"],
  [
    "groups without words",
    String.raw`{\fonttbl{\f0 Arial;}}{\*\new x}{\field{\*\fldinst PAGE}{\fldrslt 3}}`,
    "3",
  ],
  [
    "a nested table and a footnote",
    String.raw`{a}\nestcell{b}\nestcell{\*\nesttableprops\nestrow}{\*\footnote \tab note.}`,
    "a\tb\t\tnote.",
  ],
  [
    "another code page",
    String.raw`\ansicpg1251 \'cc\'ee\'f1\'ea\'e2\'e0 \ansicpg99 \'e9`,
    "Москва é",
  ],
  [
    "fonts of other scripts",
    String.raw`\ansicpg932{\fonttbl{\f0\fcharset0 A;}{\f1\fcharset204 B;}{\f2\fcharset128 C;}}` +
      String.raw`{\f1 \'cc\'e8\'f0} caf\'e9 \f2\'93\'fa\'83A`,
    "Мир café 日ア",
  ],
  ["a picture's raw bytes", String.raw`a{\x\bin5 }}}{{}b`, "ab"],
  ["an unmatched brace", String.raw`a}b\'zz\page c`, "ab\n\nc"],
])("rich text: %s", (_, text, expected) => {
  expect(rtfToText(text)).toBe(expected);
  expect(extractRtf(Buffer.from(`\n{\\rtf1 ${text}}`, "latin1"))).toEqual({ text: expected });
});

test("a document that Word on the web saved under a numbered name is read", () => {
  const part = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  const file = zipFile({ "word/document2.xml": part("Body"), "word/footnotes2.xml": part("Note") });
  expect(extractDocx(file)).toEqual({ text: "Body\n\nNote" });
});

test("a long document is cut at its limit, between two characters", () => {
  const { text } = extractDocx(docxFile("日".repeat(MAX_OUTPUT_BYTES / 2)));
  expect(Buffer.byteLength(text ?? "")).toBe(MAX_OUTPUT_BYTES - 1);
  expect(capUtf8("a🛟", 4)).toBe("a");
});

const readers = { extractXlsx, extractDocx, extractPages, extractRtf };

test.each(Object.entries(readers))("%s refuses what is no such file", (_, read) => {
  const word = docxFile("words");
  for (const bytes of [Buffer.alloc(0), randomBytes(5000), word.subarray(0, -30), zipFile({})]) {
    expect(read(bytes)).toEqual(FAILED);
  }
});

test("files without words are empty", () => {
  expect(extractDocx(docxFile(" "))).toEqual(EMPTY);
  expect(extractXlsx(xlsxFile({ One: [["", ""]] }))).toEqual(EMPTY);
  expect(extractPages(pagesFile({ kind: 1, text: "Header" }))).toEqual(EMPTY);
  expect(extractRtf(Buffer.from("{\\rtf1\\par}"))).toEqual(EMPTY);
});

test("an entry that inflates past its limit is refused", () => {
  const xml = Buffer.alloc(MAX_ENTRY_BYTES + 1, " ");
  const bomb = zipFile({ "word/document.xml": xml }, { sizes: { "word/document.xml": 1024 } });
  expect(extractDocx(bomb)).toEqual(FAILED);
});

test.each([
  ["unclosed tags", (xml: string) => xml],
  [
    "nested tags",
    (xml: string, count: number) => xml + "</w:tc></si></row></c></t>".repeat(count / 5),
  ],
])("%s are read in time proportional to their number", (_, close) => {
  const read = (count: number) => {
    const open = (tag: string) => close(tag.repeat(count), count);
    docxXmlToText(open("<w:tc><w:del>"));
    docxXmlToText(open("<w:t"));
    parseSharedStrings(open("<si><t>"));
    parseSheet(open("<row ><c>"), []);
    rtfToText(open("{\\a "));
  };
  expect(growth(20_000, read)).toBeLessThan(40);
});
