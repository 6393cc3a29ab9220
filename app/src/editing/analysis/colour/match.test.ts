import fs from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { labToDisplay } from "./lab.ts";
import { matchToStats, writeLut } from "./match.ts";
import { type PixelPool, labStats } from "./pool.ts";

function pool(L: number, a: number, b: number, width: number): PixelPool {
  const rgb: number[] = [];
  for (let i = 0; i < 1000; i++)
    rgb.push(
      ...labToDisplay(
        L + width * ((i % 10) - 4.5),
        a + (Math.floor(i / 10) % 10),
        b + Math.floor(i / 100),
      ),
    );
  return { rgb: Float32Array.from(rgb), n: 1000, used: 1, skipped: 0 };
}

const recording = pool(50, -4, -4, 5);

test("brings a recording to its target although bright colours are clipped", () => {
  const target = labStats(pool(78, 2, 12, 7));
  const once = matchToStats(recording, target, { tolerance: 100 });
  const aimed = matchToStats(recording, target, { tolerance: 0.3 });
  const miss = ({ check }: typeof once) =>
    check.meanDeltaE + Math.max(...check.sdGap.map(Math.abs));
  expect(once.passes).toBe(0);
  expect(aimed.passes).toBeGreaterThan(0);
  expect(miss(aimed)).toBeLessThan(miss(once));
  expect(aimed.check.meanDeltaE).toBeLessThan(aimed.check.before / 10);
});

test("goes half the way when asked, in one fit", () => {
  const { check, passes } = matchToStats(recording, labStats(pool(60, 2, 4, 5)), { strength: 0.5 });
  expect(passes).toBe(0);
  expect(check.meanDeltaE / check.before).toBeCloseTo(0.5, 1);
});

/** A face, a grey shirt and the night around them, in shares of ten. */
function portrait(night: number): PixelPool {
  const [skin, shirt, black] = [
    labToDisplay(62, 18, 22),
    labToDisplay(55, 0, 0),
    [0.01, 0.01, 0.02],
  ];
  const one = Array.from({ length: 10 }, (_, i) => (i < night ? black : i % 2 ? skin : shirt));
  const rgb = Float32Array.from(Array.from({ length: 100 }, () => one.flat()).flat());
  return { rgb, n: 1000, used: 1, skipped: 0 };
}

test.each([
  { name: "a warmer face", night: 0, shift: [1.5, 7], ok: true },
  { name: "a warmer face at night", night: 8, shift: [1.5, 7], ok: true },
  { name: "a green face", night: 0, shift: [-40, 10], ok: false },
  { name: "a blue shirt", night: 0, shift: [0, -25], ok: false },
])("judges $name by what it shows", ({ night, shift: [a = 0, b = 0], ok }) => {
  const shown = portrait(night);
  const stats = labStats(shown);
  const [L, ownA, ownB] = stats.mean;
  const target = { ...stats, mean: [L, ownA + a, ownB + b] satisfies [number, number, number] };
  const { check } = matchToStats(shown, target);
  expect(check.ok).toBe(ok);
});

const folder = testFolder();
const text = "LUT_3D_SIZE 2\n";

test("writes one grade once, and never over another file", () => {
  const file = writeLut(folder(), text, {}, "ottervale-grade");
  expect(file).toMatch(/ottervale-grade-[0-9a-f]{12}\.cube$/);
  fs.utimesSync(file, 1, 1);
  expect(writeLut(folder(), text, {}, "ottervale-grade")).toBe(file);
  expect(fs.statSync(file).mtimeMs).toBeGreaterThan(1000); // the newest again
  fs.writeFileSync(file, "changed by hand");
  expect(() => writeLut(folder(), text, {}, "ottervale-grade")).toThrow("EEXIST");
  expect(fs.readFileSync(file, "utf8")).toBe("changed by hand");
  expect(() => writeLut("jobs/1", text)).toThrow("the job folder must be an absolute path");
});

test("a LUT that a crash cut short is completed", () => {
  const file = writeLut(folder(), text);
  fs.writeFileSync(file, text.slice(0, 5));
  expect(writeLut(folder(), text)).toBe(file);
  expect(fs.readFileSync(file, "utf8")).toBe(text);
});

test("a write that fails half-way leaves nothing behind, so that the next one works", () => {
  const fullDisk = {
    ...fs,
    writeFileSync: (file: fs.PathOrFileDescriptor) => {
      fs.writeFileSync(file, "LUT_3D");
      throw new Error("ENOSPC");
    },
  };
  expect(() => writeLut(folder(), text, { fs: fullDisk })).toThrow("ENOSPC");
  expect(fs.readdirSync(folder())).toEqual([]);
  expect(fs.readFileSync(writeLut(folder(), text), "utf8")).toBe(text);
});
