/**
 * NAME     icons: draws the tray icon, and the app's icon for Windows and macOS
 * PURPOSE  Each file holds an image per size, with a bolder face at small sizes.
 * SCOPE    node dist/dev/previews/moxel/icons.js. Run it again when Moxel's look changes.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { chromium } from "playwright";
import { findChromium } from "#dev/shell/browser.ts";
import { projectRoot } from "#dev/shell/project-root.ts";

interface Frame {
  side: number;
  png: Buffer;
}

/** 16 points, at 100 to 400 %. */
const TRAY_SIZES = [16, 20, 24, 32, 40, 48, 64];
const WINDOWS_SIZES = [16, 20, 24, 32, 40, 48, 64, 128, 256];
/** macOS names each size, and once more as the double of a smaller one. */
const MAC_TYPES = new Map([
  ["icp4", 16],
  ["icp5", 32],
  ["ic11", 32],
  ["ic12", 64],
  ["ic07", 128],
  ["ic13", 256],
  ["ic08", 256],
  ["ic14", 512],
  ["ic09", 512],
  ["ic10", 1024],
]);
/** Below this side, only the head can be recognised. */
const SMALLEST_FIGURE = 48;
/** Of a Mac icon's side: the paper tile, the rounding of its corners, and Moxel on it. */
const TILE = { side: 0.805, corner: 0.181, figure: 0.6 };

const project = (...path: string[]) => [projectRoot(), ...path].join("/");
const browser = await chromium.launch({ executablePath: findChromium() ?? "" });
const page = await browser.newPage();
writeFileSync(project("app/renderer/lib/panel/tray-icon.ico"), ico(await draw(TRAY_SIZES, head)));
writeFileSync(project("tools/package/icon.ico"), ico(await draw(WINDOWS_SIZES, moxel)));
writeFileSync(project("tools/package/icon.icns"), icns(await draw([...MAC_TYPES.values()], tile)));
await browser.close();

async function draw(sides: number[], picture: (side: number) => string): Promise<Frame[]> {
  const frames: Frame[] = [];
  for (const side of sides) {
    await page.setViewportSize({ width: side, height: side });
    await page.setContent(`<body style="margin:0">${picture(side)}</body>`);
    frames.push({ side, png: await page.screenshot({ omitBackground: true }) });
  }
  return frames;
}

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

function moxel(size: number): string {
  if (size < SMALLEST_FIGURE) return head(size);
  const drawing = readFileSync(project("app/renderer/look/moxel/turquoise.svg"), "utf8");
  // The drawing leaves room for his arms. The box is a square around him and his shadow.
  return drawing.replace(
    /viewBox="[^"]+" width="[^"]+" height="[^"]+"/,
    `viewBox="3 27 118 118" width="${size}" height="${size}" style="display:block"`,
  );
}

function tile(size: number): string {
  const [side, corner, figure] = [TILE.side, TILE.corner, TILE.figure].map((part) => part * size);
  const paper = `width:${side}px;height:${side}px;border-radius:${corner}px;background:linear-gradient(#FFFFFF,#EDE9E0)`;
  const shadow = `box-shadow:0 ${size / 100}px ${size / 50}px rgb(0 0 0 / 30%)`;
  return `<div style="display:grid;place-items:center;height:100vh">
    <div style="display:grid;place-items:center;${paper};${shadow}">${moxel(Math.round(figure ?? 0))}</div>
  </div>`;
}

/** Each frame is a PNG of its own. */
function ico(frames: readonly Frame[]): Buffer {
  const [HEAD, ENTRY] = [6, 16];
  const table = Buffer.alloc(HEAD + ENTRY * frames.length);
  table.writeUInt16LE(1, 2);
  table.writeUInt16LE(frames.length, 4);
  let from = table.length;
  for (const [i, { side, png }] of frames.entries()) {
    const at = HEAD + ENTRY * i;
    table.set([side % 256, side % 256], at); // 0 stands for 256
    table.writeUInt16LE(1, at + 4);
    table.writeUInt16LE(32, at + 6);
    table.writeUInt32LE(png.length, at + 8);
    table.writeUInt32LE(from, at + 12);
    from += png.length;
  }
  return Buffer.concat([table, ...frames.map(({ png }) => png)]);
}

function icns(frames: readonly Frame[]): Buffer {
  const types = [...MAC_TYPES.keys()];
  const parts = frames.map(({ png }, i) => section(types[i] ?? "", png));
  return section("icns", Buffer.concat(parts));
}

function section(type: string, content: Buffer): Buffer {
  const start = Buffer.alloc(8, type, "latin1");
  start.writeUInt32BE(start.length + content.length, 4);
  return Buffer.concat([start, content]);
}
