import { expect, test } from "vitest";
import { LOCAL } from "#main/services/settings/namespaces.ts";
import { createAccountMoves } from "../core/account-moves.ts";
import { keepLeftQuestion } from "./left-question.ts";

const [ADA, BEA] = ["a".repeat(32), "b".repeat(32)];

test.each([
  { said: "the same account gets it back, once", next: [ADA, LOCAL, ADA], back: ["Who is Ada?"] },
  { said: "no other account sees it", next: [BEA, LOCAL, BEA, LOCAL, ADA], back: [] },
])("a question that a sign-out left unanswered: $said", ({ next, back }) => {
  const moves = createAccountMoves();
  let account = ADA;
  let unanswered = "Who is Ada?";
  const given: string[] = [];
  keepLeftQuestion({
    ...moves,
    settings: { currentAccountNamespace: () => account },
    unanswered: () => unanswered,
    forget: () => (unanswered = ""),
    giveBack: (question) => given.push(question),
  });
  for (const to of [LOCAL, ...next]) {
    moves.runAccountMoves("leaving");
    account = to;
    moves.runAccountMoves("forget");
    moves.runAccountMoves("enter");
  }
  expect(given).toEqual(back);
});
