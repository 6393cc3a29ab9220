/*
 * Compiles keyboard plans for Final Cut's exports and compares their steps or their refusals.
 * `context` describes a Mac where the movie export works, and each refusal case spoils one part of
 * it. Nothing is pressed: a plan is data, and the Operator's own `checkPlan` is run on the movie
 * plan to show that the two agree.
 */
import { expect, test } from "vitest";
import { checkPlan } from "../gates/operator/operator-scope.ts";
import { secretText } from "#main/agents/gates/secret-text/index.ts";
import { compile, exportXmlName, type FlowContext, liveCommand } from "./index.ts";

const NOW = Date.UTC(2026, 0, 5);
const DIR = "/Users/ada/Movies/Edits/Trip";
const PROJECT = "Trip (Ottervale r1)";
const seen = { how: "ax-menu", at: "2026-01-02" };
const share = (changes: object = {}) => ({
  id: "ShareDefaultDestination",
  keys: "cmd+e",
  menu: ["File", "Share", "Export File (default)…"],
  enabled: true,
  verified: seen,
  ...changes,
});
/**
 * The first argument changes the share command and the second the default destination. The
 * abilities lack `keys-ext`, which is why "cmd+slash" is refused below.
 */
const context = (command: object = {}, destination: object = {}): FlowContext => ({
  now: NOW,
  caps: { ok: true, caps: ["click", "key"] },
  existing: [],
  catalog: {
    lang: "en",
    commands: [share(command)],
    share: {
      from: "ax-menu",
      destinations: [{ name: "Export File", is_default: true, verified: seen, ...destination }],
    },
  },
});
const args = { dir: DIR, project: PROJECT, name: PROJECT };

// Punctuation, accents and emoji are fine inside a name or at its start. A leading tilde or dot is
// refused.
test.each([
  ["#1 mistake (Ottervale r1)", true],
  ["¿Qué? (Ottervale r1)", true],
  ["⛵ Boats (Ottervale r1)", true],
  ["~ada", false],
  [".hidden", false],
])("a movie may be called %j: %s", (name, ok) => {
  expect(compile("fcp.export-file", { ...args, name }, context())).toMatchObject({ ok });
});

test("a movie is exported by the menus' own chord, into the edit's folder", () => {
  const plan = compile("fcp.export-file", args, context());
  expect(plan).toMatchObject({
    ok: true,
    post: "movieRendered",
    task: `Export "${PROJECT}" as a movie into the edit's folder`,
  });
  const steps = plan.ok
    ? plan.steps.map((step) => ("keys" in step ? step.keys : "text" in step && step.text))
    : [];
  // In order: open the export, go on to the save panel, type the name, open the folder prompt,
  // type the folder, enter it, save. The two Returns at the end do different jobs.
  expect(steps).toEqual(["cmd+e", "return", PROJECT, "cmd+shift+g", DIR, "return", "return"]);
  expect(checkPlan("fcp.export-file", plan)).toEqual({ ok: true });
});

test.each([
  [
    "no menus read lately",
    { verified: { how: "ax-menu", at: "2025-11-01" } },
    {},
    "command-unverified",
  ],
  ["the item is off", { enabled: false }, {}, "command-disabled"],
  [
    "another destination is the default",
    {},
    { name: "Apple Devices 1080p" },
    "default-not-export-file",
  ],
  ["no default was seen", {}, { is_default: false }, "default-unseen"],
  ["it has no chord", { keys: null }, {}, "no-key"],
  ["the helper can't press it", { keys: "cmd+slash" }, {}, "key-not-pressable"],
])("no movie is exported when %s", (_, command, destination, why) => {
  expect(compile("fcp.export-file", args, context(command, destination))).toEqual({
    ok: false,
    why,
  });
});

// The taken name differs in case and has ".mov" on it, and still counts as the same file. The
// first row lies inside a Final Cut library.
test.each([
  [{ ...args, dir: "/Movies/Films.fcpbundle/x" }, [], "bad-folder"],
  [args, [`${PROJECT.toUpperCase()}.mov`], "name-taken"],
  [{ ...args, name: "a/b" }, [], "bad-name"],
])("an export never writes over anything: %j", (given, existing, why) => {
  expect(compile("fcp.export-file", given, { ...context(), existing })).toMatchObject({ why });
});

test("an export's name never passes for a card number, which would not be typed", () => {
  // Seconds past 59 roll over into minutes, so this covers each second from 09:00 to 10:00. A
  // stamp such as 20260105-090000 holds 14 digits, enough to resemble a card number.
  const hour = Array.from({ length: 3600 }, (_, s) => Date.UTC(2026, 0, 5, 9, 0, s));
  const refused = (name: string) => secretText(name).secret;
  expect(hour.map((now) => exportXmlName("Trip", now)).filter(refused)).toEqual([]);
});

test("a command without a chord is found by the Help menu's search, where the helper can open it", () => {
  const command = { menu: ["File", "Export XML…"], keys: null, enabled: true, verified: "ax-menu" };
  const request = { dir: DIR, name: exportXmlName("Trip: Day 1", Date.UTC(2025, 2, 4, 5, 6, 7)) };
  // The colon is dropped from the title, and the time is written in UTC.
  expect(request.name).toBe("Trip Day 1 read 20250304-050607");
  expect(compile("fcp.export-xml", request, { command, caps: ["key"] })).toMatchObject({
    why: "no-slash-key",
  });
  const plan = compile("fcp.export-xml", request, { command, caps: ["key", "keys-ext"] });
  expect(plan).toMatchObject({ ok: true, route: "help-search" });
  // Four steps for the search, four for the name and folder, and one Return to save.
  expect(plan.ok && plan.steps).toHaveLength(9);
  expect(liveCommand({ ...command, menu: ["File", "Export: XML"] })).toBeNull();
});
