import { expect, test } from "vitest";
import { buildFormFillPlan, parseFormFill, resolveFormFields } from "./form-fill.ts";

const pairs = (words: string) => {
  const parsed = parseFormFill(words);
  return parsed.ok
    ? parsed.assignments.map(({ field, value }) => `${field}=${value}`)
    : parsed.reason;
};

test.each([
  [
    "set the first name to Sam and set the last name to Brook",
    ["first name=Sam", "last name=Brook"],
  ],
  ["set the note to salt and pepper", ["note=salt and pepper"]],
  ["set the note to red, green", ["note=red, green"]],
  ["set the note to meet with Sam", ["note=meet with Sam"]],
  ["in the city field, type Paris", ["city=Paris"]],
  ["in the city field enter Paris", ["city=Paris"]],
  ["in the city field, enter Paris", "no-assignments"],
  ["type Paris into the city field", ["city=Paris"]],
  [
    "type Paris into the city field; type France into the country field",
    ["city=Paris", "country=France"],
  ],
  ["City: Paris", ["City=Paris"]],
  [" ", "empty"],
])("%j names %j", (words, expected) => {
  expect(pairs(words)).toEqual(expected);
});

test("only editable fields that hold no secret are filled", () => {
  const target = (label: string, more: object = {}) => ({
    label,
    role: "AXTextField",
    enabled: true,
    bounds: { x: 0, y: 0, w: 90, h: 20 },
    ...more,
  });
  const targets = [
    target("Name", { role: "AXButton" }),
    target("First name"),
    target("PIN"),
    target("City", { enabled: false }),
    target("Shipping address"),
    target("name"),
  ];
  const wanted = ["name", "city", "password", "pin", "address"];
  const plan = buildFormFillPlan(
    resolveFormFields(
      wanted.map((field) => ({ field, value: "x" })),
      targets,
    ),
  );
  expect(plan.filled.map(({ target: label }) => label)).toEqual(["name", "Shipping address"]);
  expect(plan.refused.map(({ field, reason }) => `${field}: ${reason}`)).toEqual([
    "city: field-not-found",
    "password: sensitive-field",
    "pin: sensitive-field",
  ]);
  expect(plan.steps.map(({ verb }) => verb)).toEqual(["click", "type", "click", "type"]);
});
