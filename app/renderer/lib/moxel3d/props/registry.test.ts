/*
 * Registers two small sets with deliberate faults and checks what the tables keep, what is refused
 * and which issues are noted.
 */
import { expect, test } from "vitest";
import * as T from "../three.module.ts";
import { ISSUES, ITEMS, KINDS, type PropKind, register, sets } from "./registry.ts";

const mug: PropKind = { mount: "hand", points: [], build: () => new T.Group() };

test("keeps the first entry of a name and reports what is wrong", ({ onTestFinished }) => {
  onTestFinished(() => void ISSUES.splice(-3)); // other test files share the registry
  // Sets come from files that the compiler may not have checked.
  const broken = { mount: "hands", points: [] } as unknown as PropKind;
  // Returns true although `broken` has two faults: false is kept for an empty or taken set name.
  expect(register("first", { kinds: { mug, broken } })).toBe(true);
  expect(
    register("second", {
      kinds: { mug },
      items: { mug: { params: {}, box: [1, 1, 1], build: () => new T.Group() } },
    }),
  ).toBe(true);
  expect(register("first", { kinds: { late: mug } })).toBe(false);
  expect(register("", {})).toBe(false);

  // Props and items have separate tables, so the item `mug` does not clash with the prop.
  expect(KINDS.get("mug")?.set).toBe("first");
  expect(ITEMS.get("mug")?.set).toBe("second");
  expect(KINDS.has("broken")).toBe(true);
  expect(KINDS.has("late")).toBe(false);
  expect(sets().slice(-2)).toEqual(["first", "second"]);
  // The order is fixed: the mount is checked before the build function, and the second set comes
  // later.
  expect(ISSUES.slice(-3)).toEqual([
    `first: prop "broken" mount is 'hand' or 'head'`,
    'first: prop "broken" needs build(K)',
    'prop "mug" is defined twice (first and second)',
  ]);
});
