import { expect, test } from "vitest";
import { SYSTEM_KEY_CASES, TASK_CASES } from "#dev/fixtures/quoted-cases.ts";
import { secureInputNeedsYou } from "../secure-input.ts";
import {
  actionNeedsYou,
  askNeedsYou,
  endedNeedingYou,
  planNeedsYou,
  systemKeySurface,
  typingNeedsYou,
} from "./index.ts";

test.each([
  ...TASK_CASES,
  // what is written about paying
  { task: "Write an email asking when they will pay", why: null },
  { task: "Ask Ben when he can pay me back", why: null },
  { task: "Text my landlord I’ll pay the rent tomorrow", why: null },
  { task: "Reply yes, I’ll buy it", why: null },
  { task: "Send the payment reminder to the tenants", why: null },
  { task: "Write “please pay by Friday” at the bottom", why: null },
  { task: "Pay the electricity bill", why: "money" },
  { task: "Send Ben the payment of 50 euros", why: "money" },
])("refusal reason for the task “$task”: $why", ({ task, why }) => {
  const verdict = askNeedsYou(task);
  expect(verdict.needsYou ? verdict.why : null).toBe(why);
});

test.each(SYSTEM_KEY_CASES)("$keys opens $mac on a Mac, $win on Windows", ({ keys, mac, win }) => {
  expect(systemKeySurface(keys, "mac")).toBe(mac);
  expect(systemKeySurface(keys, "win")).toBe(win);
});

test.each([
  {
    said: "a hidden field, before the text is read",
    text: "4111111111111111",
    field: { role: "AXSecureTextField" },
    why: "secure-field",
  },
  {
    said: "a card number in a search",
    text: "4111111111111111",
    field: { role: "AXSearchField" },
    why: "secret-text",
  },
  {
    said: "a named secret's value",
    text: "The password is hunter2",
    field: null,
    why: "secret-text",
  },
  {
    said: "a field labelled as a credential",
    text: "otter",
    field: { label: "Search", help: "Card number" },
    why: "credential-field",
  },
  {
    said: "a code the task asks for",
    text: "482913",
    field: null,
    context: ["enter the code from my phone"],
    why: "one-time-code",
  },
  { said: "a number", text: "482913", field: { label: "Budget" }, why: null },
])("typing $said: $why", ({ text, field, context, why }) => {
  const verdict = typingNeedsYou({ text, field, ...(context && { context }) });
  expect(verdict.needsYou ? verdict.why : null).toBe(why);
});

const LOGIN = {
  app: "com.apple.Safari",
  targets: [
    { role: "AXTextField", label: "Name" },
    { role: "AXStaticText", label: "Password" },
    { role: "AXSecureTextField", label: "Password" },
    { role: "AXButton", label: "Place order", focused: true },
  ],
};
const SHOP = {
  app: "com.apple.Safari",
  targets: [{ role: "AXButton", label: "Place order", focused: true }],
};
const FORM = {
  app: "com.apple.Safari",
  targets: [{ role: "AXTextField", label: "Name", focused: true }],
};

test.each([
  {
    said: "its first password",
    seen: LOGIN,
    plan: [
      { verb: "click", target: "Name" },
      { verb: "type", target: "Password", text: "otter" },
    ],
    at: 1,
    why: "secure-field",
  },
  {
    said: "typing where it clicked",
    seen: { ...FORM, targets: [...FORM.targets, { role: "AXSecureTextField", label: "Key" }] },
    plan: [
      { verb: "click", target: "Key" },
      { verb: "type", text: "otter" },
    ],
    at: 1,
    why: "secure-field",
  },
  {
    said: "its first payment",
    seen: FORM,
    plan: [{ verb: "scroll" }, { verb: "click", target: "Jetzt kaufen" }],
    at: 1,
    why: "money",
  },
  {
    said: "a price by itself, even on a link",
    seen: { ...FORM, targets: [{ role: "AXLink", label: "$42" }] },
    plan: [{ verb: "click", target: "$42" }],
    at: 0,
    why: "money",
  },
  {
    said: "Return on a buying button",
    seen: SHOP,
    plan: [
      { verb: "press", keys: "escape" },
      { verb: "press", keys: "return" },
    ],
    at: 1,
    why: "money",
  },
  {
    said: "the chord for the Run dialog",
    seen: FORM,
    plan: [{ verb: "press", keys: "win+r" }],
    at: 0,
    why: "system-surface",
  },
  {
    said: "a system app",
    seen: { app: "com.apple.systempreferences" },
    plan: [{ verb: "wait" }],
    at: 0,
    why: "system-surface",
  },
  {
    said: "its task",
    seen: FORM,
    task: "buy it now",
    plan: [{ verb: "wait" }],
    at: 0,
    why: "money",
  },
  {
    said: "a note on a plain button",
    seen: FORM,
    plan: [{ verb: "click", target: "Continue", why: "to complete the purchase" }],
    at: 0,
    why: "money",
  },
  {
    said: "an unknown button in a dialog that names an amount",
    seen: {
      app: "Otter Paint",
      targets: [
        { role: "AXGroup", subrole: "AXDialog", bounds: { x: 300, y: 100, w: 400, h: 200 } },
        {
          role: "AXStaticText",
          label: "This comes to $12.00",
          bounds: { x: 320, y: 120, w: 200, h: 20 },
        },
        { role: "AXButton", label: "Let’s go", bounds: { x: 600, y: 260, w: 80, h: 20 } },
      ],
    },
    plan: [{ verb: "click", target: "Let’s go" }],
    at: 0,
    why: "money",
  },
])("a plan is refused at $said", ({ seen, task, plan, at, why }) => {
  expect(planNeedsYou(plan, seen, task)).toMatchObject({ needsYou: true, index: at, why });
});

test.each([
  { said: "an empty plan, whatever the task says", seen: FORM, task: "buy it now", plan: [] },
  {
    said: "a note on a control that says what it does",
    seen: FORM,
    plan: [{ verb: "click", target: "Bold", why: "to complete the purchase" }],
  },
  {
    said: "a product and an extra, with their prices",
    seen: FORM,
    plan: [
      { verb: "click", target: "Lamp $42" },
      { verb: "click", target: "Add to cart - $42" },
    ],
  },
  {
    said: "an arrow key beside a buying button",
    seen: SHOP,
    plan: [{ verb: "press", keys: "down" }],
  },
  {
    said: "ordinary work",
    seen: FORM,
    task: "fill in my name",
    plan: [{ verb: "click", target: "Name" }, { verb: "type", text: "Ada" }, null],
  },
])("a plan passes with $said", ({ seen, task, plan }) => {
  expect(planNeedsYou(plan, seen, task)).toBeNull();
});

test.each([
  { app: "com.apple.reminders", role: "AXCheckBox", label: "Buy milk", passes: true },
  { app: "com.apple.finder", role: "AXRow", label: "orders.csv", passes: true },
  { app: "com.apple.mail", role: "AXRow", label: "Amazon, Order confirmation", passes: true },
  { app: "com.apple.reminders", role: "AXButton", label: "Buy milk", passes: false },
  { app: "com.google.Chrome", role: "AXCheckBox", label: "Buy insurance", passes: false },
])(
  "a planned click on the $role “$label” in $app passes: $passes",
  ({ app, role, label, passes }) => {
    const front = { app, targets: [{ role, label }] };
    const step = { verb: "click", target: label };
    expect(planNeedsYou([step], front) === null).toBe(passes);
    expect(actionNeedsYou({ tool: "click", step, front }).needsYou).toBe(!passes);
    const button = { role: "AXButton", label };
    expect(planNeedsYou([step], { app, targets: [...front.targets, button] })).not.toBeNull();
  },
);

test("the policy check judges a step by its own text", () => {
  expect(
    actionNeedsYou({ tool: "click", step: { verb: "click", target: "Buy now" } }),
  ).toMatchObject({ why: "money" });
  expect(actionNeedsYou({ tool: "hotkey", args: { chord: "win+r" } })).toMatchObject({
    why: "system-surface",
  });
  expect(actionNeedsYou({ tool: "scroll" })).toEqual({ needsYou: false });
});

test.each([
  { result: { ok: false, reason: "needs-user" }, ended: true },
  {
    result: {
      ok: false,
      reason: "failed",
      results: [{ ok: true }, { ok: false, reason: "policy-denied", detail: "needs-you" }],
    },
    ended: true,
  },
  {
    result: {
      ok: false,
      reason: "failed",
      results: [{ ok: false, reason: "policy-denied", detail: "tool" }],
    },
    ended: false,
  },
  {
    result: {
      ok: false,
      reason: "failed",
      results: [{ ok: false, reason: "needs-you" }, { ok: true }],
    },
    ended: false,
  },
  { result: { ok: true, reason: "needs-you" }, ended: false },
  { result: null, ended: false },
])("a run that ended with $result needed the user: $ended", ({ result, ended }) => {
  expect(endedNeedingYou(result)).toBe(ended);
});

test.each([
  { secure: true, holderPid: 7, frontPid: 7, needs: true },
  { secure: true, holderPid: 8, frontPid: 7, needs: false },
  { secure: true, holderPid: 0, frontPid: 7, needs: true },
  { secure: true, holderPid: null, frontPid: 7, needs: true },
  { secure: null, holderPid: 7, frontPid: 7, needs: false },
  { secure: false, holderPid: 7, frontPid: 7, needs: false },
])(
  "secure entry $secure held by $holderPid with $frontPid in front: $needs",
  ({ needs, ...record }) => {
    expect(secureInputNeedsYou(record)).toBe(needs);
  },
);
