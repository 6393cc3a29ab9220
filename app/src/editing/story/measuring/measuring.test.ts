import { rmSync, writeFileSync } from "node:fs";
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { buildChild } from "#dev/test-kit/run-child.ts";
import { gradeTarget } from "../../analysis/colour/grade-need.ts";
import { matchToStats } from "../../analysis/colour/match.ts";
import { labStats } from "../../analysis/colour/pool.ts";
import { onsetEnvelope } from "../../analysis/sound/index.ts";
import { measure } from "./index.ts";

let built = "";
let thread = "";
beforeAll(async () => {
  built = await mkdtemp(join(tmpdir(), "ottervale-measuring-"));
  thread = await buildChild("app/src/editing/story/measuring/worker.ts", built);
});
afterAll(() => rmSync(built, { recursive: true }));

test("measures as the same code does here, and says why it can't", async () => {
  const mono = Int16Array.from({ length: 16_000 }, (_, i) => (i * 7919) % 3000);
  const onsets = await measure("onsets", { mono, rate: 16_000 }, { thread });
  expect(onsets).toEqual(onsetEnvelope(mono, 16_000));

  const rgb = Float32Array.from({ length: 3000 }, (_, i) => ((i * 7919) % 100) / 100);
  const pool = { rgb, n: 1000, used: 1, skipped: 0 };
  const colours: Parameters<typeof matchToStats> = [pool, gradeTarget(labStats(pool), "warm")];
  const { cube, check } = matchToStats(...colours);
  expect(await measure("grade", { colours }, { thread })).toEqual({ cube, check });

  const path = join(built, "Flat.cube");
  writeFileSync(path, "LUT_3D_SIZE 2\n0 0 0\n");
  const why = "not a 3D .cube: expected 8 rows, found 1";
  await expect(measure("cube", { path }, { thread })).rejects.toThrow(why);
  const signal = AbortSignal.abort(new Error("stopped"));
  await expect(measure("cube", { path }, { thread, signal })).rejects.toThrow("stopped");
});
