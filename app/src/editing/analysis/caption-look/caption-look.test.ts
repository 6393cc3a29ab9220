import { writeFileSync } from "node:fs";
import sharp from "sharp";
import { describe, expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { coloursOf, hexOf, otsu, type Rgb } from "./blocks.ts";
import { captionLook, captionTimes, readCaptionLook, type TimedPicture } from "./index.ts";

const [WIDTH, HEIGHT] = [270, 480];
const RATE = 4;
const LINES = [
  ["make", "the", "call"],
  ["before", "you", "go"],
  ["nobody", "told", "me"],
  ["how", "loud", "it", "is"],
];
const folder = testFolder();

interface Style {
  fill: string;
  spoken?: string;
  outline?: string;
  box?: string;
}

async function pictureOf(t: number, drawn: string, width = WIDTH, height = HEIGHT) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${drawn}</svg>`;
  const data = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer();
  return { t, width, height, data, channels: 4 } satisfies TimedPicture;
}
const pictures = (count: number, at: (i: number) => Promise<TimedPicture>) =>
  Promise.all(Array.from({ length: count }, (_, i) => at(i)));

/** A caption for each second, over shapes that move. With a colour for it, one word after another is spoken. */
function pictureAt(i: number, style: Style | null, sign = ""): Promise<TimedPicture> {
  const t = i / RATE;
  const words = LINES[Math.floor(t) % LINES.length] ?? [];
  const spans = words.map((word, at) => {
    const fill = style?.spoken && at === i % words.length ? style.spoken : style?.fill;
    return `<tspan fill="${fill}">${word}</tspan>`;
  });
  const stroke = style?.outline
    ? `stroke="${style.outline}" stroke-width="5" paint-order="stroke" stroke-linejoin="round"`
    : "";
  const box = style?.box
    ? `<rect x="25" y="336" width="220" height="40" rx="6" fill="${style.box}"/>`
    : "";
  const text = `<text x="135" y="364" text-anchor="middle" font-family="DejaVu Sans"
    font-weight="bold" font-size="24" ${stroke}>${spans.join(" ")}</text>`;
  const drawn = `<defs><linearGradient id="g" x2="0" y2="1"><stop stop-color="#7d93a8"/>
    <stop offset="1" stop-color="#8a6f52"/></linearGradient></defs>
    <rect width="100%" height="100%" fill="url(#g)"/>
    <circle cx="${60 + 12 * t}" cy="180" r="70" fill="#c9a27e"/>
    <rect x="${150 - 9 * t}" y="250" width="90" height="230" fill="#3d4a38"/>
    <text x="20" y="60" font-family="DejaVu Sans" font-size="30" fill="#fff">${sign}</text>
    ${style ? box + text : ""}`;
  return pictureOf(t, drawn);
}

const film = (style: Style | null, count = 16, sign = "") =>
  pictures(count, (i) => pictureAt(i, style, sign));

function distanceOf(a: string | null, b: string): number {
  const [from, to] = [a ?? "#000000", b].map((hex) =>
    [1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16)),
  );
  return Math.hypot(...(from ?? []).map((value, i) => value - (to?.[i] ?? 0)));
}

describe("captions", () => {
  test.each<{ name: string; style: Style }>([
    { name: "white letters", style: { fill: "#FFFFFF" } },
    { name: "white with an outline", style: { fill: "#FFFFFF", outline: "#000000" } },
    {
      name: "a spoken word in yellow",
      style: { fill: "#FFFFFF", outline: "#000000", spoken: "#FFD400" },
    },
    { name: "white on a dark box", style: { fill: "#FFFFFF", box: "#101820" } },
    { name: "dark on a light box", style: { fill: "#101010", box: "#FFE14D" } },
  ])("$name are measured as they were drawn", async ({ style }) => {
    const look = captionLook(await film(style));
    if (!look.shown) throw new Error("no captions found");
    for (const part of ["fill", "spoken", "outline", "box"] as const) {
      const drawn = style[part];
      if (drawn) expect(distanceOf(look[part], drawn), `${part} ${look[part]}`).toBeLessThan(45);
      else expect(look[part], part).toBeNull();
    }
    expect(look.share).toBe(1);
    expect(look.spoken_moves).toBe(style.spoken !== undefined);
    expect(look.changes_per_s).toBeCloseTo(3 / 3.75, 1);
    expect(look.band.top).toBeGreaterThan(0.65);
    expect(look.band.top).toBeLessThan(0.73);
    expect(look.band.bottom).toBeGreaterThan(0.75);
    expect(look.band.bottom).toBeLessThan(0.81);
  });

  test("a video without any has none, nor has one with a title at its start", async () => {
    expect(captionLook(await film(null))).toEqual({ v: 1, shown: false });
    const titled = [...(await film({ fill: "#FFFFFF" }, 5)), ...(await film(null)).slice(5)];
    expect(captionLook(titled)).toEqual({ v: 1, shown: false });
    expect(captionLook([])).toEqual({ v: 1, shown: false });
  });

  test("a sign on the wall is none, and does not hide any", async () => {
    const sign = "OTTER BOOKS";
    expect(captionLook(await film(null, 24, sign))).toEqual({ v: 1, shown: false });
    const look = captionLook(await film({ fill: "#FFFFFF" }, 24, sign));
    expect(look.shown && look.band.top).toBeGreaterThan(0.65);
  });

  test("are found in a recording", async () => {
    const [raw, file] = [folder("film.rgba"), folder("film.mp4")];
    const shown = await film({ fill: "#FFFFFF", outline: "#000000" }, 24);
    writeFileSync(raw, Buffer.concat(shown.map(({ data }) => data)));
    const size = `${WIDTH}x${HEIGHT}`;
    ffmpeg(`-f rawvideo -pix_fmt rgba -s ${size} -r ${RATE} -i FILE -pix_fmt yuv420p`, raw, file);
    const source = { width: WIDTH, height: HEIGHT, duration_s: 6 };
    const times = { windows: 1, frames: 6 };
    const look = await readCaptionLook(file, { platform: mediaFramework }, { source, ...times });
    expect(look).toMatchObject({ shown: true, share: 1, spoken: null, box: null });
  });
});

test("books behind a speaker who moves are no captions", async () => {
  const spines = ["#7A2F2A", "#1F3D5C", "#2F5A3A", "#3A3A3A", "#94552F", "#6A4A7A"];
  const books = Array.from({ length: 40 }, (_, book) => {
    const [x, top] = [book * 12, 40 + ((book * 7) % 13)];
    return `<rect x="${x}" y="${top}" width="11" height="${125 - top}" fill="${spines[(book * 5) % 6]}"/>
      <rect x="${x + 3}" y="${top + 9}" width="5" height="40" fill="#F4EFE0"/>`; // its label
  });
  const shown = await pictures(32, (i) => {
    const speaker = `<ellipse cx="${240 + 14 * Math.sin(i * 1.3)}" cy="190" rx="100" ry="140" fill="#C39476"/>`;
    const wall = '<rect width="100%" height="100%" fill="#B0A590"/>';
    return pictureOf(i / RATE, wall + books.join("") + speaker, 480, 384);
  });
  expect(captionLook(shown)).toEqual({ v: 1, shown: false });
});

test.each(["#FFFFFF", "#FFE000"])("the skin behind %s letters is no spoken word", async (fill) => {
  const words = ["MAKE THE", "CALL NOW", "BEFORE YOU", "GO HOME", "NOBODY", "TOLD ME", "HOW LOUD"];
  // A speaker close to the camera, with the letters across the neck.
  const shown = await pictures(20, (i) =>
    pictureOf(
      i / RATE,
      `<rect width="100%" height="100%" fill="#8f9a8c"/>
        <ellipse cx="${134 + (i % 3)}" cy="250" rx="125" ry="190" fill="#B87D5B"/>
        <text x="135" y="300" text-anchor="middle" font-family="DejaVu Sans" font-weight="bold"
        font-size="30" fill="${fill}" stroke="#000" stroke-width="5" paint-order="stroke"
        stroke-linejoin="round">${words[Math.floor(i / 3) % words.length]}</text>`,
    ),
  );
  expect(captionLook(shown)).toMatchObject({ shown: true, spoken: null });
});

test("the times to read are spread in stretches, within the video and the limits", () => {
  const times = captionTimes(60);
  expect([times.length, times[0], times[16], times[32], times.at(-1)]).toEqual([
    48, 14.063, 28.125, 42.188, 45.938,
  ]);
  expect(captionTimes(2)).toHaveLength(24);
  expect(captionTimes(600, { windows: 20, frames: 100, rate: 0 })).toHaveLength(8 * 48);
  expect(() => captionTimes(0)).toThrow("the length is needed");
});

test("colours and thresholds", () => {
  const [white, grey, red]: Rgb[] = [
    [255, 255, 255],
    [235, 235, 235],
    [255, 0, 0],
  ];
  if (!white || !grey || !red) throw new Error("no colours");
  expect(coloursOf([white, white, white, grey, red, red, red, red])).toEqual([
    { c: red, share: 0.5 },
    { c: [250, 250, 250], share: 0.5 },
  ]);
  expect([otsu([]), otsu([7, 7]), otsu([50, 200])]).toEqual([128, 128, 50]);
  expect([hexOf([255, 128.4, -3]), hexOf([255, 128.4, -3], 127.6)]).toEqual([
    "#FF8000",
    "#FF800080",
  ]);
});
