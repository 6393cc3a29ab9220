import { expect, test } from "vitest";
import { consequentialControl } from "./consequential-control.ts";
import { CONTROL_CASES } from "#dev/fixtures/quoted-cases.ts";

test.each(CONTROL_CASES)("$label on $role asks: $asks ($as)", ({ label, role, asks, as }) => {
  expect(consequentialControl(label, role)).toMatchObject({ match: asks, as });
});
