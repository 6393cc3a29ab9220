import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Root } from "./root.ts";
import { loadWires } from "./wires.ts";

test("a domain that is broken, fails or hangs costs its own feature only", async () => {
  const folder = await mkdtemp(join(tmpdir(), "wires-"));
  const wire = (domain: string, code: string) =>
    writeFile(join(folder, `wire-${domain}.js`), `${code}\nexport {}`);
  await wire("broken", "throw new Error('cannot load')");
  await wire("failing", "export function onReady() { throw new Error('cannot start') }");
  await wire("hanging", "export function onReady() { return new Promise(() => {}) }");
  await wire("notes", "export async function onReady(root) { root.services.notes = 'up' }");
  vi.spyOn(console, "error").mockImplementation(() => {});

  const clock = createTestClock();
  const root = { services: {} } as Root;
  const wires = await loadWires(clock, folder);
  const done = wires.run("onReady", root);
  await clock.advance(5_000);
  await done;
  expect(root.services).toEqual({ notes: "up" });
  expect(vi.mocked(console.error).mock.calls.map(([line]) => line)).toEqual([
    "[broken] could not be loaded:",
    "[failing] onReady failed:",
  ]);
  await rm(folder, { recursive: true });
});
