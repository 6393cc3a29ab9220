/*
 * Runs planDelivery on one request that succeeds, changed a little by each table row. `plan` lays
 * the row's fields over that request, and `catalogWith` does the same for the catalog and its one
 * command. The first table matches parts of the accepted plans; the second matches refusals, whose
 * `why` is also the test's title.
 */
import { expect, test } from "vitest";
import type { EditorCatalog } from "#main/editing/catalog/record/index.ts";
import { type DeliveryRequest, planDelivery } from "./delivery.ts";

const DIR = "/Edits/Trip";
/**
 * The capitals check that the extension's case doesn't matter. `Trip.FCPXML` also ends in XML, but
 * the planner wants a dot right before `xml`, so it isn't taken for the FCP7 file.
 */
const [FCPXML, FCP7] = [`${DIR}/Trip.FCPXML`, `${DIR}/Trip.xml`];
const seen = {
  id: "ImportTimeline",
  menu: ["File", "Import", "Timeline"],
  keys: "cmd+shift+i",
  enabled: true,
  verified: { how: "ax-menu", at: "2026-01-02" },
};
const catalogWith = (command: object, more: object = {}) =>
  ({
    editor: "resolve",
    installed: true,
    commands: [{ ...seen, ...command }],
    ...more,
  }) as EditorCatalog;
const plan = (given: Partial<DeliveryRequest> = {}) =>
  planDelivery({
    catalog: catalogWith({}),
    dir: DIR,
    files: [FCPXML, FCP7],
    timeline: "Trip (Ottervale r1)",
    agent: true,
    ...given,
  });
/**
 * The planner counts the sound as lost only when all three of these fields match.
 */
const SOUNDLESS = { status: "failed", why: "no-sound", format: "fcpxml" };

test.each<[string, Partial<DeliveryRequest>, object]>([
  ["FCPXML first", {}, { format: "fcpxml", file: FCPXML, route: "operator" }],
  ["no FCPXML", { files: [FCP7] }, { format: "fcp7xml", file: FCP7 }],
  ["its sound was lost", { previous: SOUNDLESS }, { format: "fcp7xml", file: FCP7 }],
  ["Agent Mode is off", { agent: false }, { route: "walkthrough", recipe: null, flow: "Flow D" }],
  [
    "the recording's name has marks of its own",
    { timeline: "Kit’s यात्रा, 100 % (Ottervale r1)" },
    { timeline: "Kit’s यात्रा, 100 % (Ottervale r1)" },
  ],
  [
    "the command has no key",
    { catalog: catalogWith({ keys: null }) },
    { route: "walkthrough", recipe: null },
  ],
  [
    "the menus were not read",
    { catalog: catalogWith({ verified: { how: "static" } }) },
    { route: "walkthrough" },
  ],
])("a way in when %s", (_, given, answer) => {
  expect(plan(given)).toMatchObject({ ok: true, ...answer });
});

// In the last two rows a file exists but can't be used: FCP7 XML doesn't carry a companion
// recording, and `old/Trip.fcpxml` has the parent `/Edits/Trip/old`, not the edit's folder.
test.each<[string, Partial<DeliveryRequest>]>([
  ["not-installed", { catalog: null }],
  ["unchecked", { catalog: catalogWith({}, { installed: false, why: "lookup-failed" }) }],
  ["no-folder", { dir: "Edits" }],
  ["no-timeline", { timeline: "a/b" }],
  ["name-taken", { existing: [" Trip (Ottervale r1)"] }],
  ["sound-lost", { previous: SOUNDLESS, companion: true }],
  ["no-fcp7xml", { previous: SOUNDLESS, files: [FCPXML] }],
  ["no-project", { files: [FCP7], companion: true }],
  ["no-project", { files: [`${DIR}/old/Trip.fcpxml`] }],
])("refused as %s, with a line to say", (why, given) => {
  expect(plan(given)).toMatchObject({ ok: false, why, line: expect.stringMatching(/\.$/) });
});
