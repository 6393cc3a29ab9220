import { expect, test, vi } from "vitest";
import type { ComputerRunResult } from "../computer-loop/types.ts";
import { createRunTelling } from "./run-telling.ts";

const deeds = ["Type “Hi Ada”"];
const record = { hasDoneAllowed: false, leftOut: null, deeds };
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
  const remember = vi.fn();
  const { tellEnd } = createRunTelling({
    speak() {},
    notice: (line) => void lines.push(line),
    missingPermission: () => null,
    tellRefusal() {},
    remember,
    quiet: { quietLine: (line) => line, quietNotice: (line) => line },
  });
  tellEnd({ ...result, ...COUNTS }, { task: "Write to Ada", app: "Mail", turnId: null, record });
  expect(lines).toEqual([told]);
  expect(remember).toHaveBeenCalledExactlyOnceWith({ task: "Write to Ada", told, deeds });
});
