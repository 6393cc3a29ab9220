/**
 * NAME     tray-icon: draws the tray icon
 * PURPOSE  One file holds an image per display scale, with a bolder face at small sizes.
 * SCOPE    node dist/dev/previews/moxel/tray-icon.js FILE.ico. Run it again when Moxel's look changes.
 */
import { writeFileSync } from "node:fs";
import { chromium } from "playwright";
import { findChromium } from "#dev/shell/browser.ts";

/** 16 points, at 100 to 400 %. */
const SIZES = [16, 20, 24, 32, 40, 48, 64];

const browser = await chromium.launch({ executablePath: findChromium() ?? "" });
const page = await browser.newPage();
const frames: Buffer[] = [];
for (const size of SIZES) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<body style="margin:0">${head(size)}</body>`);
  frames.push(await page.screenshot({ omitBackground: true }));
}
await browser.close();
writeFileSync(process.argv[2] ?? "tray-icon.ico", icon(frames));

/** Drawn on a 32-unit grid, so that at 16 pixels each eye covers exactly two pixels. */
function head(size: number): string {
  const [eye, apart, edge] = size <= 20 ? [4, 8, 4] : [4.6, 8.6, 3.4];
  const eyes = [16 - apart / 2, 16 + apart / 2].map(
    (x) =>
      `<rect x="${x - eye / 2}" y="14" width="${eye}" height="${eye + 2}" rx="${eye / 3}" fill="#F4F6F6"/>`,
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 32 32" style="display:block">
    <linearGradient id="clay" x2=".5" y2="1"><stop stop-color="#63F0E1"/><stop offset=".5" stop-color="#3DDFCF"/><stop offset="1" stop-color="#17B5A6"/></linearGradient>
    <rect x="0" y="11" width="6" height="10" rx="3" fill="#17A597"/><rect x="26" y="11" width="6" height="10" rx="3" fill="#17A597"/>
    <rect x="2" y="4" width="28" height="24" rx="9" fill="url(#clay)"/>
    <rect x="${2 + edge}" y="${4 + edge}" width="${28 - 2 * edge}" height="${24 - 2 * edge}" rx="${9 - edge / 1.5}" fill="#142422"/>
    ${eyes.join("")}
  </svg>`;
}

/** Each frame is a PNG of its own. */
function icon(pictures: readonly Buffer[]): Buffer {
  const [HEAD, ENTRY] = [6, 16];
  const table = Buffer.alloc(HEAD + ENTRY * pictures.length);
  table.writeUInt16LE(1, 2);
  table.writeUInt16LE(pictures.length, 4);
  let from = table.length;
  for (const [i, picture] of pictures.entries()) {
    const at = HEAD + ENTRY * i;
    const side = SIZES[i] ?? 0;
    table.set([side, side], at);
    table.writeUInt16LE(1, at + 4);
    table.writeUInt16LE(32, at + 6);
    table.writeUInt32LE(picture.length, at + 8);
    table.writeUInt32LE(from, at + 12);
    from += picture.length;
  }
  return Buffer.concat([table, ...pictures]);
}
