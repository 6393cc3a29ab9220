import { expect, test } from "vitest";
import { createAccountMoves } from "../core/account-moves.ts";
import { LOCAL } from "#main/services/settings/namespaces.ts";
import { onAccountLeft } from "./account-left.ts";

test("running work outlives the sign-in, and no sign-out or change of account", () => {
  const moves = createAccountMoves();
  let account: string | null = null; // nobody has signed in on this computer yet
  const left: (string | null)[] = [];
  const settings = { currentAccountNamespace: () => account };
  onAccountLeft({ settings, ...moves }, () => left.push(account));
  for (account of ["ada", "bea", LOCAL, LOCAL, "ada"]) moves.runAccountMoves("asks");
  expect(left).toEqual(["bea", LOCAL, LOCAL]);
});
