import { expect, test } from "vitest";
import type { ComputerRunResult } from "../computer-loop/types.ts";
import { createRunTelling } from "./run-telling.ts";

const COUNTS = { actions: 0, images: 0, turns: 0, modelCalls: 0 };

test.each<{ name: string; result: Omit<ComputerRunResult, keyof typeof COUNTS>; told: string }>([
  {
    name: "a run that the gateway did not start in time",
    result: { ok: false, outcome: "failed", reason: "run-not-started" },
    told: "Screen control couldn’t start. Try again.",
  },
  {
    name: "a job that could not do all of its list",
    result: {
      ok: true,
      outcome: "succeeded",
      reason: "items-open",
      summary: "There is no mail from Edsger.",
      items: { done: 2, total: 3 },
    },
    told: "2 of 3 done in Mail. There is no mail from Edsger.",
  },
])("$name is told as that", ({ result, told }) => {
  const lines: string[] = [];
  const { tellEnd } = createRunTelling({
    speak() {},
    notice: (line) => void lines.push(line),
    missingPermission: () => null,
    tellRefusal() {},
    quiet: { quietLine: (line) => line, quietNotice: (line) => line },
  });
  tellEnd(
    { ...result, ...COUNTS },
    { app: "Mail", turnId: null, hasDoneAllowed: false, leftOut: null },
  );
  expect(lines).toEqual([told]);
});
