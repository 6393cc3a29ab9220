/*
 * Runs whole plans on a simulated desktop and compares two things: the input that was sent, in
 * events or in a spy's calls, and the reason in the last result. Where timing or a failed read
 * matters, a spy wraps one screen read or one input verb and leaves the rest of the desktop as it
 * is. Hooks such as onStep and onAction change the desktop or stop the run at an exact moment. The
 * last tests mostly call the matching, verifying, pointing and summary functions directly, without
 * a desktop.
 */
import { expect, test, vi } from "vitest";
import { button, column, text } from "#dev/desktop/scene.ts";
import { type PlanRun, preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { buildPointPlan, summarize } from "./index.ts";
import { resolveCenterFrom } from "./resolve-center.ts";
import { verifyStep } from "./verify-step.ts";

const click = (target: string): PlanStep => ({ verb: "click", target });
const type = (text: string): PlanStep => ({ verb: "type", text });
const press = (keys: string): PlanStep => ({ verb: "press", keys });

test("a form is filled step by step, wherever its window stands", async () => {
  const { run, desktop, events } = preparePlanRun({ app: "Accounts" });
  const [window] = desktop.state.scene.apps.find(({ name }) => name === "Accounts")?.windows ?? [];
  // The window is moved before the run, so the clicks hit only if their positions come from the
  // live read.
  if (window) window.at = { ...window.at, x: window.at.x - 200 };
  desktop.bringToFront(5_000_655);
  const result = await run([
    click("E-mail"),
    type("ada@example.org"),
    click("Family"),
    { ...click("Save"), expect: { appears: "Saved" } } as PlanStep,
  ]);
  expect(events).toEqual(["click", "type ada@example.org", "click", "click"]);
  expect(desktop.find("Saved. Your card comes by post.")).toBeDefined();
  expect(result.results.map(({ ok }) => ok)).toEqual([true, true, true, true]);
});

// "sent" holds the input that went out before the refusal; earlier steps are not undone. The
// detail is the policy's rule for "policy-denied" and the cause for "needs-you". The card number
// is stopped by the policy, which judges before stepNeedsYou does, so there "needs-you" is the
// detail and not the reason. "unsupported-verb" comes only when the step is posted, after it has
// passed the judging. In the Tab case the step has passed as well, and its second part is refused
// once the focus is in the password field.
test.each<{ name: string; plan: PlanStep[]; sent: string[]; reason: string; detail?: string }>([
  {
    name: "a card number",
    plan: [click("Name"), type("4111 1111 1111 1111")],
    sent: ["click"],
    reason: "policy-denied",
    detail: "needs-you",
  },
  {
    name: "typing into a password field",
    plan: [click("Password"), type("plum tree")],
    sent: ["click"],
    reason: "needs-you",
    detail: "secure-field",
  },
  {
    name: "a tool that the policy does not allow",
    plan: [{ verb: "point_drag", x: 1, y: 1, from: { x: 0, y: 0 } }],
    sent: [],
    reason: "policy-denied",
    detail: "not-allowed",
  },
  {
    name: "a label that has gone",
    plan: [click("Send")],
    sent: [],
    reason: "target-not-found",
  },
  {
    name: "a step at a point",
    plan: [{ verb: "point_click", x: 900, y: 300, bounds: { x: 0, y: 0, w: 1440, h: 900 } }],
    sent: [],
    reason: "unsupported-verb",
  },
  {
    name: "text that a Tab carries into the password field",
    plan: [click("E-mail"), type("ada@example.org\tplum tree")],
    sent: ["click", "type ada@example.org", "press tab"],
    reason: "needs-you",
    detail: "secure-field",
  },
])("refused: $name", async ({ plan, sent, reason, detail }) => {
  const { run, events } = preparePlanRun({ app: "Accounts" });
  const { ok, results } = await run(plan);
  expect(events).toEqual(sent);
  expect([ok, results.at(-1)?.reason, results.at(-1)?.detail]).toEqual([false, reason, detail]);
});

test("a mail that is named like an order opens, and no one is asked", async () => {
  const { run, desktop, events } = preparePlanRun({ app: "Mail", scene: "morning" });
  const [window] = desktop.state.scene.apps.find(({ name }) => name === "Mail")?.windows ?? [];
  const name = "Otter Shop, Order confirmation";
  if (window) window.content = column({ as: "row", name, pad: 9 }, text(name));
  expect(await run([click(name)])).toMatchObject({ results: [{ ok: true }] });
  expect(events).toEqual(["click"]);
});

test("a box is ticked once, though no label changes", async () => {
  const { run, events } = preparePlanRun({ app: "Accounts" });
  const { results } = await run([click("Remind me two days before")]);
  expect(events).toEqual(["click"]);
  // A second click would take the tick off again. A click is repeated only if the window's values
  // are the same before and after it, so the changed value keeps attempts at 1. A mismatch without
  // a declared change is reported as "unconfirmed".
  expect(results[0]).toMatchObject({ ok: true, verify: "unconfirmed", attempts: 1 });
});

test("a step that sends asks first, and a no ends the run", async () => {
  const asked: string[] = [];
  const { run, events } = preparePlanRun({
    app: "Accounts",
    async confirmStep(step, { ask }) {
      asked.push(`${step.verb} ${ask?.why}`);
      return false;
    },
  });
  const { results } = await run([click("Name"), type("Ada\nLovelace")]);
  // The question comes before any part of the step, so not even "Ada" is typed. The click on the
  // field needed no answer.
  expect([events, asked]).toEqual([["click"], ["type type-newline"]]);
  expect(results.at(-1)?.reason).toBe("policy-unconfirmed");
});

test("in a chat, a message of two lines is sent as one", async () => {
  const { run, desktop, events } = preparePlanRun({
    app: "Accounts",
    confirmStep: async () => true,
  });
  const app = desktop.state.scene.apps.find(({ name }) => name === "Accounts");
  // This bundle id makes the form count as a chat app, where a plain return sends. The break
  // inside the text therefore becomes shift+return, and only the last one is a real return.
  if (app) app.ids.mac = "com.tinyspeck.slackmacgap";
  await run([click("Name"), type("Hi Ben,\nI am late\n")]);
  expect(events.slice(1)).toEqual([
    "type Hi Ben,",
    "press shift+return",
    "type I am late",
    "press return",
  ]);
});

test("the second line of a text does not replace the first, and a Tab begins the next field", async () => {
  const { run, verbs } = preparePlanRun({ app: "Accounts" });
  const typed = vi.spyOn(verbs, "type").mockResolvedValue({ ok: true });
  vi.spyOn(verbs, "press").mockResolvedValue({ ok: true });
  await run([click("Name"), type("Ada\nLovelace\tada@example.org")]);
  // Without insert, typing replaces what the field holds. The second line needs it to keep "Ada",
  // while the text after the Tab goes to another field and starts afresh.
  expect(typed.mock.calls.map(([{ text: line, insert = false }]) => [line, insert])).toEqual([
    ["Ada", false],
    ["Lovelace", true],
    ["ada@example.org", false],
  ]);
});

test("typing stops when another app has come to the front", async () => {
  const run = preparePlanRun({
    app: "Accounts",
    onStep(row, status) {
      // The run stays with the app of its first step. The next step waits a while for that app to
      // come back, then fails without typing.
      if (row === 0 && status === "done")
        run.desktop.bringToFront(run.desktop.state.scene.apps[0]?.pid ?? 0);
    },
  });
  const { results } = await run.run([click("E-mail"), type("ada@example.org")]);
  expect(run.events).toEqual(["click"]);
  expect(results.at(-1)?.reason).toBe("front-changed");

  const late = preparePlanRun({ app: "Accounts", pid: 5_000_640 }); // the plan was made for another app
  expect((await late.run([click("Save")])).results[0]?.reason).toBe("front-changed");
  expect(late.events).toEqual([]);
});

test.each<{ name: string; step: PlanStep }>([
  { name: "a click on a control of the same name", step: click("Cancel") },
  { name: "typing", step: type("Ada") },
  { name: "a key", step: press("down") },
])("no input follows when another app comes forward just before $name", async ({ step }) => {
  const run: PlanRun = preparePlanRun({
    app: "Accounts",
    async onAction({ phase }) {
      // onAction is also called after the input and at the end of the run, and the swap must
      // happen only before the input.
      if (phase !== "before") return;
      const [other] = run.desktop.state.scene.apps;
      const accounts = run.desktop.state.scene.apps.find(({ name }) => name === "Accounts");
      // The other app gets a copy of the same window, so a search by name alone would find the
      // control there. The click is stopped because the fresh read shows another pid. Typing and
      // keys have no target to find again, so for them the check has to come when the step is
      // posted.
      other?.windows.splice(0, 1, ...structuredClone(accounts?.windows ?? []));
      run.desktop.bringToFront(other?.pid ?? 0);
    },
  });
  expect((await run.run([step])).ok).toBe(false);
  expect(run.events).toEqual([]);
});

// The numbers say how many reads fail first: "window" those of the front window, "app" those that
// tell only which app is in front. One failure of each is bridged by polling. If only the window
// stays unreadable, the pid is enough to type. If neither can be read, the step gives up, since
// the text could land anywhere. 1e9 means for the whole run.
test.each([
  { name: "whose window can't be read for a moment", unread: { window: 1, app: 1 }, sent: true },
  { name: "whose window can't be read at all", unread: { window: 1e9, app: 0 }, sent: true },
  { name: "that can't be told", unread: { window: 1e9, app: 1e9 }, sent: false },
])("text for an app $name: sent is $sent", async ({ unread, sent }) => {
  const { run, ax, verbs, desktop } = preparePlanRun({ app: "Accounts", pid: 5_000_655 });
  // The real functions are taken out before the spies replace them; a call through ax inside a spy
  // would call the spy itself.
  const { readFrontmost, readFront } = ax;
  let reads = 0;
  vi.spyOn(ax, "readFrontmost").mockImplementation(async (options) => {
    if (reads++ < unread.window) throw new Error("timed out");
    return readFrontmost(options);
  });
  let asked = 0;
  vi.spyOn(ax, "readFront").mockImplementation(async (options) => {
    if (asked++ < unread.app) throw new Error("timed out");
    return readFront(options);
  });
  const typed = vi.spyOn(verbs, "type").mockResolvedValue({ ok: true });
  expect(desktop.state.scene.apps.some(({ pid }) => pid === 5_000_655)).toBe(true);
  const { results } = await run([type("/Users/ada/Movies")]);
  expect(typed.mock.calls.map(([{ pid }]) => pid)).toEqual(sent ? [5_000_655] : []);
  expect(results[0]?.reason).toBe(sent ? undefined : "front-changed");
});

test.each([
  { name: "comes to the front late", isLate: true, sent: [5_000_640] },
  { name: "never comes", isLate: false, sent: [] },
])("keys after a step that opens a page, when the browser $name", async ({ isLate, sent }) => {
  const { run, ax, verbs, events, desktop } = preparePlanRun({ app: "Pages", scene: "morning" });
  const { readFrontmost } = ax;
  let reads = 0;
  vi.spyOn(ax, "readFrontmost").mockImplementation(async (options) => {
    // Counting starts once the page has been asked for. "reads++ === 6" is true at the seventh
    // read, so the first six still show the old app in front. The runner has let go of its pid by
    // then and must not take the old app up again, or the key would go there.
    if (isLate && events.length > 0 && reads++ === 6) desktop.bringToFront(5_000_640);
    return readFrontmost(options);
  });
  const pressed = vi.spyOn(verbs, "press").mockResolvedValue({ ok: true });
  const { results } = await run([{ verb: "open_url", url: "https://a.example" }, press("down")]);
  expect(pressed.mock.calls.map(([{ pid }]) => pid)).toEqual(sent);
  expect(results.map(({ reason }) => reason)).toEqual([
    undefined,
    isLate ? undefined : "front-changed",
  ]);
});

test("a key that a text on the screen forbids is not pressed while no text can be read", async () => {
  const { run, ax, events } = preparePlanRun({ app: "Accounts" });
  const { readFrontmostScene } = ax;
  // The scene counts as readable but holds no elements. "Upload" is then absent only because
  // nothing was read, so the key is allowed only when at least one element has text.
  vi.spyOn(ax, "readFrontmostScene").mockImplementation(async (options) => ({
    ...(await readFrontmostScene(options)),
    targets: [],
  }));
  const { results } = await run([{ verb: "press", keys: "down", unless: "Upload" }]);
  expect([events, results[0]?.reason]).toEqual([[], "unexpected-screen"]);
});

// "reads" is the number of front reads after cmd+e that still lack the new window, and "behind" is
// a text that the full scene holds from the start. A compiled step keeps looking until its words
// appear or the time is up. Words that were there before the key, as "Next clip" is, confirm
// nothing. If a control already had the label, as with "Save", the declared change can't be judged
// and is dropped, so the run goes on.
test.each([
  { name: "opens late", reads: 8, appears: "Next", sent: ["press cmd+e", "press return"] },
  { name: "never opens", reads: 1e9, appears: "Next", sent: ["press cmd+e"] },
  {
    name: "never opens, while another window has its words",
    reads: 1e9,
    appears: "Next",
    behind: "Next clip",
    sent: ["press cmd+e"],
  },
  {
    name: "can't be told from the one before",
    reads: 1e9,
    appears: "Save",
    sent: ["press cmd+e", "press return"],
  },
])("a compiled step whose window $name", async ({ reads, appears, behind = "", sent }) => {
  const { run, ax, verbs } = preparePlanRun({ app: "Accounts", isCompiled: true });
  const { readFrontmostScene } = ax;
  vi.spyOn(ax, "readFrontmostScene").mockImplementation(async (options) => {
    const scene = await readFrontmostScene(options);
    const [target] = scene.targets;
    const text = target ? [{ ...target, label: behind }] : [];
    return { ...scene, targets: [...scene.targets, ...text] };
  });
  const keys: string[] = [];
  vi.spyOn(verbs, "press").mockImplementation(async (args) => {
    keys.push(`press ${args.keys}`);
    return { ok: true };
  });
  const { readFrontmost } = ax;
  let left = reads;
  vi.spyOn(ax, "readFrontmost").mockImplementation(async (options) => {
    const read = await readFrontmost(options);
    const [button] = read.targets;
    // The first condition keeps "left" from counting down before the key is pressed. With 8 reads,
    // the ninth look after it is the first to show the button.
    const isOpen = keys.length > 0 && left-- <= 0;
    return isOpen && button
      ? { ...read, targets: [...read.targets, { ...button, label: "Next…" }] }
      : read;
  });
  const first = { verb: "press", keys: "cmd+e", expect: { appears } } as const;
  await run([first, press("return")]);
  expect(keys).toEqual(sent);
});

test("a plan that was approved with Ottervale in front does not act there", async () => {
  const run = preparePlanRun({ app: "Accounts", pid: process.pid });
  const accounts = run.desktop.state.scene.apps.find(({ name }) => name === "Accounts");
  // The form now has the pid of this very process, as if the app's own window were in front. The
  // runner does not take its own pid as the one to work in, so the step waits for another app and
  // fails. The pid must change before bringToFront, which looks the app up by it.
  if (accounts) accounts.pid = process.pid;
  run.desktop.bringToFront(process.pid);
  expect((await run.run([press("down")])).results[0]?.reason).toBe("front-changed");
  expect(run.events).toEqual([]);
});

test("after an unexpected change, a fresh plan is made once, and its steps are marked", async () => {
  let plans = 0;
  const rows: string[] = [];
  const { run, events } = preparePlanRun({
    app: "Accounts",
    onStep: (row, status, label = "") => void rows.push(`${row} ${status} ${label}`.trim()),
    async replan({ observation }) {
      plans++;
      expect(observation.targets?.length).toBeGreaterThan(5);
      return [{ ...click("Family"), expect: { appears: "Two cards" } } as PlanStep];
    },
  });
  // The click itself works, but the declared text doesn't come. This asks for a fresh plan instead
  // of going on with steps made for another screen.
  const wrong = { ...click("Adult"), expect: { appears: "Family card" } } as PlanStep;
  const { ok, results } = await run([wrong, click("Save"), click("Cancel")]);
  expect([ok, plans, events]).toEqual([false, 1, ["click", "click"]]);
  expect(results.map(({ replanned }) => replanned)).toEqual([undefined, true]);
  // The fresh plan has one step for the two that were left, so row 1 is reused with a new label
  // and row 2 is skipped. Row 0 is done only after that, because it would have failed without a
  // fresh plan. The new step misses its change too, but a run replans once, so row 1 fails.
  expect(rows).toEqual(["0 running", "2 skipped", "0 done", "1 running Click Family", "1 failed"]);
});

test.each([
  { name: "before a step", when: "running", sent: [] },
  { name: "between two steps", when: "done", sent: ["click"] },
])("nothing follows a Stop $name", async ({ when, sent }) => {
  const run = preparePlanRun({
    app: "Accounts",
    onStep(_row, status) {
      if (status === when) run.stop.abort();
    },
  });
  const { results } = await run.run([click("Family"), click("Save")]);
  expect(run.events).toEqual(sent);
  // The step that was about to begin still gets a result, so the run ends with "aborted" and not
  // with the last success.
  expect(results.at(-1)?.reason).toBe("aborted");
});

test("a Stop while the character is on its way cancels the click", async () => {
  const run = preparePlanRun({
    app: "Accounts",
    async onAction({ phase }) {
      // The signal is checked again between the announcement and the input, which is the last
      // moment at which a Stop can prevent the click.
      if (phase === "before") run.stop.abort();
    },
  });
  await run.run([click("Save")]);
  expect(run.events).toEqual([]);
});

const openButton = (x: number, role = "AXButton") => ({
  label: "Open",
  role,
  enabled: true,
  bounds: { x, y: 0, w: 40, h: 20 },
});

test("look-alikes are told apart, or not clicked", () => {
  const twins = [openButton(0), openButton(100)];
  // Without strictIdentity the first match is taken: 0 + 40 / 2 = 20 across and 20 / 2 = 10 down.
  // The count of 2 still tells that there was a twin.
  expect(resolveCenterFrom("Open", twins)).toMatchObject({ at: { x: 20, y: 10 }, candidates: 2 });
  const strict = { strictIdentity: true, view: { w: 140, h: 20 } };
  expect(resolveCenterFrom("Open", twins, strict)).toMatchObject({ ambiguous: true });
  const mixed = [openButton(0, "AXLink"), openButton(100)];
  // The role leaves one candidate even in strict mode: the button at 100, whose centre is 100 + 20
  // = 120.
  expect(resolveCenterFrom("Open", mixed, { ...strict, targetRole: "AXButton" })).toMatchObject({
    at: { x: 120, y: 10 },
  });
});

test("the user is not asked about a button that cannot be told from its twin", async () => {
  const { run, desktop, events } = preparePlanRun({
    app: "Mail",
    scene: "morning",
    strictIdentity: true,
  });
  const [window] = desktop.state.scene.apps.find(({ name }) => name === "Mail")?.windows ?? [];
  if (window) window.content = column({}, button("Send"), button("Send"));
  const { results } = await run([click("Send")]);
  expect(results.at(-1)?.reason).toBe("ambiguous-target");
  expect(events).toEqual([]);
});

// Before each step the screen holds only "Open". Typed text is confirmed by its own words in any
// case, while some other new label leaves it open. No change is a mismatch for typing but not for
// a key, which may have no visible effect. An opened address is confirmed whatever the screen
// shows.
test.each<{ step: PlanStep; after: string[]; verdict: string }>([
  { step: type("Some words"), after: ["Open", "some words"], verdict: "confirmed" },
  { step: type("Some words"), after: ["Open", "Clear"], verdict: "unconfirmed" },
  { step: type("Some words"), after: ["Open"], verdict: "mismatch" },
  { step: press("cmd+b"), after: ["Open"], verdict: "unconfirmed" },
  { step: { verb: "open_url", url: "https://a.example" }, after: [], verdict: "confirmed" },
])("$step.verb with $after on screen: $verdict", ({ step, after, verdict }) => {
  const seen = (labels: string[]) => labels.map((label) => ({ ...openButton(0), label }));
  expect(verifyStep(step, seen(["Open"]), seen(after)).verdict).toBe(verdict);
});

test("only a confident pointing result becomes a click", () => {
  const point = { grounded: true, groundMatch: "exact", groundLabel: "Save" };
  expect(buildPointPlan(point)).toMatchObject([{ verb: "click", target: "Save" }]);
  // Each entry spoils one field. The 1 shows that a merely truthy "grounded" is not enough.
  for (const wrong of [{ groundMatch: "fuzzy" }, { groundLabel: " " }, { grounded: 1 }])
    expect(buildPointPlan({ ...point, ...wrong })).toEqual([]);
});

test("a summary has no rate of nothing", () => {
  // With no steps a rate would be 0 / 0, which is NaN, so null says that there is none.
  expect(summarize([])).toMatchObject({ steps: 0, confirmRate: null, uniqueIdentityRate: null });
});
