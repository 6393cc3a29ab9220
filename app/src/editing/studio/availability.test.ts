/*
 * Feeds one availability object a row of usage answers, in an order that matters, since each
 * answer builds on the state left by the one before.
 */
import { expect, test } from "vitest";
import { createStudioAvailability } from "./availability.ts";

const told = (features: unknown) => ({ ok: true as const, features });

test("only a clear no withdraws the Edit Studio, until a later answer or another account", () => {
  const studio = createStudioAvailability();
  const after = (usage: Parameters<typeof studio.hear>[0]) => {
    studio.hear(usage);
    return studio.isOffered();
  };
  expect(after({ ok: false, error: "network_error" })).toBe(true);
  expect(after(told(undefined))).toBe(true);
  expect(after(told({ edit_studio: false }))).toBe(false);
  // A failed answer changes nothing, so the earlier no still stands.
  expect(after({ ok: false, error: "network_error" })).toBe(false);
  expect(after(told({ account_close: true }))).toBe(true);
  studio.hear(told({ edit_studio: false }));
  studio.reset();
  expect(studio.isOffered()).toBe(true);
});
