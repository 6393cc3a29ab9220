/*
 * Drives the checked click, type and press against a faked input helper and faked screen reads.
 * Each case describes a screen, and `setUp` builds its fakes around one shared `sent` list. The
 * helper's verbs append to that list and the accessibility read looks at it to know whether
 * anything has acted yet, so every case needs a fresh set-up. A refusal counts only if the list
 * stayed empty.
 */
import { expect, test } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import type { AxFrontTarget } from "#main/screen/ax/reader/types.ts";
import type { VerbRefusal } from "../input-helper/types.ts";
import { needsYouVerbs } from "./needs-you-verbs.ts";

const FRONT = { x: 0, y: 0, w: 800, h: 600 };
/**
 * Lies inside FRONT, and the click at (300, 100) falls in both: 200 to 600 across, 40 to 340 down.
 */
const PANEL = { x: 200, y: 40, w: 400, h: 300 };
const element = (one: Partial<AxFrontTarget>): AxFrontTarget => ({
  token: "n1",
  role: "AXTextField",
  subrole: "",
  label: "Note",
  help: "",
  focused: true,
  enabled: true,
  bounds: { x: 10, y: 10, w: 100, h: 20 },
  ...one,
});
const window = (id: number, owner: string, pid: number, bounds = FRONT) => ({
  id,
  owner,
  pid,
  bounds,
  layer: 0,
});

interface Screen {
  app?: string;
  granted?: boolean;
  focused?: Partial<AxFrontTarget>;
  over?: ReturnType<typeof window>;
  secure?: boolean;
  /** What the click answers. */
  click?: VerbRefusal;
  /** The label of the focused element after a click. */
  after?: string;
}

function setUp({ app = "com.test.app", granted = true, focused = {}, over, ...more }: Screen) {
  const sent: string[] = [];
  const done = (what: string) => async () => {
    sent.push(what);
    return { ok: true } as const;
  };
  const read = {
    available: true,
    granted,
    app,
    pid: 5,
    url: "",
    scale: 1,
    wokenForChromium: false,
  };
  const verbs = needsYouVerbs(
    {
      // Logged before the answer, so even a failed click switches the label that the next read
      // returns.
      click: async () => {
        sent.push("click");
        return more.click ?? { ok: true };
      },
      type: done("type"),
      press: done("press"),
      windows: async () => ({
        ok: true,
        windows: [...(over ? [over] : []), window(1, "App", 5)],
      }),
    },
    {
      ax: {
        // The checks read once while `sent` is empty, and again after a click that failed. Only
        // that second read can carry the `after` label.
        readFrontmost: async () => {
          const label = sent.length > 0 ? more.after : undefined;
          const target = element({ ...focused, ...(label && { label }) });
          // Without permission the front counts as unknown and the window check is skipped. Plain
          // words then pass, while a card number is still refused by its text.
          return { ...read, windowBounds: FRONT, targets: granted ? [target] : [] };
        },
        // Without a scene, the first verdict from the window list stands.
        readFrontmostScene: () => Promise.reject(new Error("busy")),
      },
      secrets: createTestSecrets(),
      holdsSecureInput: async () => more.secure === true,
      // Throwing makes the check fall back to the current process id.
      ownPids: () => {
        throw new Error("unread");
      },
    },
  );
  return { verbs, sent };
}

const SAVE_PANEL = window(2, "Open and Save Panel Service", 9, PANEL);

// `act` holds the verb and its text or keys; a click ignores the second entry. A null `detail`
// means that the verb must reach the helper. Escape passes under the panel that stops Return,
// because `press` handles it before the window check.
test.each<{ name: string; screen: Screen; act: [string, string]; detail: string | null }>([
  { name: "plain words", screen: {}, act: ["type", "hello"], detail: null },
  {
    name: "plain words into a password field",
    screen: { focused: { subrole: "AXSecureTextField" } },
    act: ["type", "hello"],
    detail: "secure-field",
  },
  {
    name: "a card number where nothing can be read",
    screen: { granted: false },
    act: ["type", "4111 1111 1111 1111"],
    detail: "secret-text",
  },
  {
    name: "words where nothing can be read",
    screen: { granted: false },
    act: ["type", "hello"],
    detail: null,
  },
  {
    name: "words under secure keyboard entry",
    screen: { secure: true },
    act: ["type", "hello"],
    detail: "secure-input",
  },
  {
    name: "Return on a payment",
    screen: { focused: { role: "AXButton", label: "Pay now" } },
    act: ["press", "return"],
    detail: "money",
  },
  {
    name: "Return under a save panel",
    screen: { over: SAVE_PANEL },
    act: ["press", "return"],
    detail: "system-surface",
  },
  {
    name: "Escape under a save panel",
    screen: { over: SAVE_PANEL },
    act: ["press", "Esc"],
    detail: null,
  },
  {
    name: "a click in System Settings",
    screen: { app: "com.apple.systempreferences" },
    act: ["click", ""],
    detail: "system-surface",
  },
  {
    name: "a click on another app's window",
    screen: { over: window(3, "Other", 7, PANEL) },
    act: ["click", ""],
    detail: "cross-app",
  },
])("$name: $detail", async ({ screen, act: [verb, what], detail }) => {
  const { verbs, sent } = setUp(screen);
  const result = await (verb === "type"
    ? verbs.type({ text: what })
    : verb === "press"
      ? verbs.press({ keys: what })
      : verbs.click({ x: 300, y: 100 }));
  if (detail) expect(result).toMatchObject({ ok: false, reason: "needs-you", detail });
  expect(sent).toEqual(detail ? [] : [verb]);
});

// Compiled steps may pass a file panel, but not the password prompt, and the check of the focused
// field still applies to them.
test.each<{ name: string; screen: Screen; detail: string | null }>([
  { name: "a save panel", screen: { over: SAVE_PANEL }, detail: null },
  { name: "a dialog of the editor", screen: { over: window(2, "App", 5, PANEL) }, detail: null },
  {
    name: "a password prompt",
    screen: { over: window(2, "SecurityAgent", 9, PANEL) },
    detail: "system-surface",
  },
  {
    name: "a password field",
    screen: { focused: { subrole: "AXSecureTextField" } },
    detail: "secure-field",
  },
])("a video editor's steps name a file in $name: $detail", async ({ screen, detail }) => {
  const { verbs, sent } = setUp(screen);
  // The long runs of digits do not matter, since the text checks skip what a compiled step types.
  const text = "GMT20260326-172845_Recording_1920x1080 (Ottervale r1)";
  const typed = await verbs.type({ text, isCompiled: true });
  if (detail) expect(typed).toMatchObject({ ok: false, reason: "needs-you", detail });
  else await verbs.press({ keys: "return", isCompiled: true });
  expect(sent).toEqual(detail ? [] : ["type", "press"]);
});

// A space would press the focused button, so it is refused as a focus failure and not as
// `needs-you`.
test("a space is not typed at a button", async () => {
  const { verbs, sent } = setUp({ focused: { role: "AXButton", label: "Erase" } });
  expect(await verbs.type({ text: " " })).toEqual({ ok: false, reason: "ax-focus-failed" });
  expect(sent).toEqual([]);
});

// Both clicks report a failed press. In the first the label goes from Note to Sent between the two
// reads, so the click counts as done but slow. In the second nothing changes, and the failure
// comes back as it was.
test("a press that the app answered late counts if the window changed", async () => {
  const click = { ok: false, reason: "ax-press-failed" } as const;
  const at = { x: 300, y: 100 };
  expect(await setUp({ click, after: "Sent" }).verbs.click(at)).toMatchObject({
    ok: true,
    slow: true,
  });
  expect(await setUp({ click }).verbs.click(at)).toEqual(click);
});
