// Writes font-widths.ts: how wide each character of the desktop's typeface is, so that a text can be laid out without
// a browser exactly where a browser will draw it. When the font files change, run
// `node dev/desktop/drawing/measure-font.mjs`.
import { readFile, writeFile } from "node:fs/promises";
import { chromium } from "playwright";
import { findChromium } from "../../../tools/find-chromium.mjs";

const fonts = new URL("../../../app/renderer/fonts/", import.meta.url);
const face = async (file, range) =>
  `@font-face { font-family: U; font-weight: 100 900; unicode-range: ${range};
     src: url(data:font/woff2;base64,${(await readFile(new URL(file, fonts))).toString("base64")}); }`;
const css = [
  await face("urbanist-latin-wght-normal.woff2", "U+0000-00FF, U+2000-206F, U+20AC, U+2122"),
  await face("urbanist-latin-ext-wght-normal.woff2", "U+0100-02BA, U+1E00-1E9F"),
];
const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
await page.setContent(`<style>${css.join("")} span { font: 500 1000px/1 U; white-space: pre;
  text-rendering: geometricPrecision; font-variant-ligatures: none; }</style><span id=s></span>`);
const widths = await page.evaluate(async () => {
  const s = document.getElementById("s");
  const plain = Array.from({ length: 95 }, (_, i) => String.fromCharCode(32 + i));
  const rest = [
    ...Array.from({ length: 350 }, (_, i) => String.fromCharCode(161 + i)),
    ...Array.from("–—‘’“”•…‹›€™"),
  ];
  const measure = (text) => ((s.textContent = text), Math.round(s.getBoundingClientRect().width));
  const out = {};
  for (const weight of [500, 600, 700]) {
    s.style.fontWeight = weight;
    for (const sample of ["a", "ł"]) await document.fonts.load(`${weight} 100px U`, sample);
    const one = Object.fromEntries([...plain, ...rest].map((c) => [c, measure(c)]));
    const pairs = {};
    for (const a of [...plain, "’", "“", "”"])
      for (const b of [...plain, "’", "“", "”"]) {
        const kern = measure(a + b) - one[a] - one[b];
        if (Math.abs(kern) > 4) pairs[a + b] = kern;
      }
    out[weight] = { one, pairs };
  }
  return out;
});
await browser.close();

// One entry a line: the character or the pair, then its width in thousandths of the type size.
const lines = (record) =>
  JSON.stringify(
    Object.entries(record)
      .map(([of, width]) => of + width)
      .join("\n"),
  );
const text = Object.entries(widths).map(
  ([weight, { one, pairs }]) =>
    `  ${weight}: {\n    one: ${lines(one)},\n    pairs: ${lines(pairs)},\n  },`,
);
await writeFile(
  new URL("font-widths.ts", import.meta.url),
  `// Written by measure-font.mjs.\nexport const fontWidths = {\n${text.join("\n")}\n} as const;\n`,
);
