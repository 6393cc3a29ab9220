import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";
import { buzz } from "#dev/test-kit/spoken.ts";

test.each([
  { how: "a soft sentence", said: "could you call me", voice: () => buzz().map((it) => it / 40) },
  { how: "a short word", said: "no", voice: () => buzz(240) },
])("$how is typed, or the user is told that it wasn't heard", async ({ said, voice }) => {
  const it = dictateInto("|", { voice });
  await it.hold(said);
  expect(it.text() || it.told.join()).not.toBe("");
});
