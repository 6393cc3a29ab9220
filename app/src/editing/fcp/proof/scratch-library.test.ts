/*
 * Gives onlyProject an event with two projects and expects the named one alone.
 */
import { expect, test } from "vitest";
import { onlyProject } from "./scratch-library.ts";

test("of a whole event's export, only the check project is read", () => {
  const event = (name: string, inside: string) =>
    `<project name="${name}" uid="1">${inside}</project>`;
  const text = `<event>${event("Ana&apos;s &amp; Bo (proof 1)", "first")}${event("Mine", "other")}</event>`;
  expect(onlyProject(text, "Ana's & Bo (proof 1)")).toBe(text.replace(event("Mine", "other"), ""));
  // The start of a name is no match: the comparison includes the closing quote.
  expect(onlyProject(text, "Ana's")).toBeNull();
});
