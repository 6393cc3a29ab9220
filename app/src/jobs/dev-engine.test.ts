/*
 * Checks that the engine is imported at most once and that a failure is remembered. setUp replaces
 * the import with a mock that counts its calls.
 */
import { expect, test, vi } from "vitest";
import { createDevEngine, type DevVideoHost } from "./dev-engine.ts";

/**
 * Only its identity is compared, so it needs no working members.
 */
const host = { runs: null } as unknown as DevVideoHost;
const setUp = (module: () => unknown, packaged = false) => {
  const importModule = vi.fn(async (_url: string) => module());
  return { importModule, engine: createDevEngine({ packaged, appRoot: "/app", importModule }) };
};

// The second call comes while the first import is still pending and must share its promise.
test("loads once for all who ask", async () => {
  const { engine, importModule } = setUp(() => ({ createDevVideoEngine: () => host }));
  expect(engine.host()).toBeNull();
  expect(await Promise.all([engine.loadVideoDev(), engine.loadVideoDev()])).toEqual([host, host]);
  expect(engine.host()).toBe(host);
  expect(importModule).toHaveBeenCalledTimes(1);
});

test.each([
  { build: "without one", packaged: false, module: () => ({}) },
  {
    build: "that a user installed",
    packaged: true,
    // The module does offer an engine, so null can come only from the packaged check, which stops
    // before the import. Hence 0 calls here and 1 in the other case.
    module: () => ({ createDevVideoEngine: () => host }),
  },
])("a build $build has none, and doesn't try again", async ({ packaged, module }) => {
  const { engine, importModule } = setUp(module, packaged);
  expect([await engine.loadVideoDev(), await engine.loadVideoDev()]).toEqual([null, null]);
  expect(importModule).toHaveBeenCalledTimes(packaged ? 0 : 1);
});
