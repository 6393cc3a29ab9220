import { expect, test } from "vitest";
import { contextOf, RECORDED_ACTIONS } from "#dev/fixtures/recorded-actions.ts";
import { SCREENS } from "#dev/fixtures/recorded-surfaces.ts";
import { throughGates } from "#dev/fixtures/through-gates.ts";
import { groupOfEffect } from "./common-sense/groups.ts";
import { stepGroup } from "./common-sense/index.ts";
import { cuActionTier } from "./cu-action-tier/index.ts";
import { PERMITS } from "./job-permits.ts";
import { EFFECTS } from "./step-effect/index.ts";

const GROUPS = EFFECTS.flatMap((effect) => groupOfEffect(effect) ?? []);

/** Actions that the tier rates "confirm" and the common-sense gate lets run. */
const UNASKED = new Set([
  "a button of a dialog",
  "with Command held",
  "with Shift and Option held",
  "scrolling with Shift held",
  "a piece of the user's word",
  "typing with unknown focus",
  "Delete three times in a text",
  "back in the page's history",
  "pasting its own lines from a menu",
]);
const DOES = { covered: "runs", deny: "refused", switch: "switches", confirm: "asks" } as const;

test.each(RECORDED_ACTIONS)("$said, through all gates", async (recorded) => {
  const context = contextOf(recorded);
  const rated = cuActionTier(context);
  const does = UNASKED.has(recorded.said) ? "runs" : DOES[rated.tier];
  expect((await throughGates(context)).does).toBe(does);

  const group = does === "asks" ? stepGroup(rated, context) : null;
  const count = rated.detail.count ?? 1;
  const others = new Set(GROUPS.filter((one) => one !== group));
  expect((await throughGates(context, { yes: { effects: others, count: 9 } })).does).toBe(does);
  if (group === null) return;
  const answered = await throughGates(context, { yes: { effects: new Set([group]), count } });
  expect(answered).toEqual({ does: "runs", why: "asked-once" });
});

test("neither an approval nor a job permit overrides a refusal", async () => {
  const yes = { effects: new Set(GROUPS), count: 99 };
  for (const recorded of RECORDED_ACTIONS) {
    if (!recorded.verdict.startsWith("deny")) continue;
    const outcome = await throughGates(contextOf(recorded), { yes, permits: PERMITS });
    expect(`deny ${outcome.why}`).toBe(recorded.verdict);
  }
});

test("refuses a click on a file panel that the other gates allow", async () => {
  const click = RECORDED_ACTIONS.find(({ said }) => said === "a plain control");
  const context = click && contextOf(click);
  const on = (screen: keyof typeof SCREENS) =>
    context && throughGates(context, { screen: SCREENS[screen] });
  expect(await on("a letter")).toEqual({ does: "runs", why: "in-app" });
  expect(await on("a save panel")).toEqual({ does: "refused", why: "system-surface" });
});
