/*
 * Checks that only a literal packaged true together with the staging channel gives the staging
 * name; the string "true" or a missing build gives the production name.
 */
import { expect, test } from "vitest";
import { processName } from "./process-name.ts";

test.each([
  { build: { packaged: true, channel: "staging" }, name: "Ottervale Staging" },
  { build: { packaged: true, channel: "production" }, name: "Ottervale" },
  { build: { packaged: false, channel: "staging" }, name: "Ottervale" },
  { build: { packaged: "true", channel: "staging" }, name: "Ottervale" },
  { build: undefined, name: "Ottervale" },
])("$build runs as $name", ({ build, name }) => {
  expect(processName(build)).toBe(name);
});
