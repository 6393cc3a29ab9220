import { expect, test } from "vitest";
import type { RoutedTurn } from "../turn/routed-turn.ts";
import { type Steering, walkthroughStep } from "./walkthrough.ts";

test.each<[said: string, how: Steering]>([
  ["Next.", "next"],
  ["Weiter.", "next"],
  ["Siguiente.", "next"],
  ["Suivant.", "next"],
  ["Avanti.", "next"],
  ["Próximo.", "next"],
  ["次へ", "next"],
  ["下一步", "next"],
  ["Zurück.", "back"],
  ["Überspringen.", "skip"],
])("a guide follows “%s”", async (said, how) => {
  const told: Steering[] = [];
  const step = walkthroughStep({
    steerSession: (command) => told.push(command) > 0,
    walkStopTurn: () => false,
    liveWalk: () => null,
  });
  await step({ question: { words: said } } as RoutedTurn);
  expect(told).toEqual([how]);
});
