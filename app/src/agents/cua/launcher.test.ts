import { expect, test } from "vitest";
import { createLauncher, openTarget } from "./launcher.ts";

test.each([
  [{ app: " Microsoft Word " }, { app: "Microsoft Word" }],
  [{ app: "-a" }, null],
  [{ app: "Mail; rm" }, null],
  [
    { app: "Safari", url: "http://a.example", pane: "x" },
    { url: "http://a.example/", app: "Safari" },
  ],
  [{ url: "https://ann:pw@a.example" }, null],
  [{ url: "file:///etc/passwd" }, null],
  [{ url: `https://a.example/${"a".repeat(2048)}` }, null],
  [{ pane: "displays", app: "Mail" }, { pane: "displays" }],
  [{ pane: "bluetooth" }, null],
  [{}, null],
])("%j opens %j", (request, expected) => {
  expect(openTarget(request)).toEqual(expected);
});

test.each([
  { name: "opened", answer: async () => ({ ok: true }), expected: { ok: true } },
  {
    name: "a missing app",
    answer: async () => ({ ok: false, detail: "not-installed" }),
    expected: { ok: false, reason: "not-installed" },
  },
  {
    name: "a failing opener",
    answer: () => Promise.reject(new Error("gone")),
    expected: { ok: false, reason: "open-failed" },
  },
])("tells $name", async ({ answer, expected }) => {
  const request = { app: "Mail" };
  expect(await createLauncher({ isArmed: () => true, open: answer }).open(request)).toEqual(
    expected,
  );
  const off = createLauncher({ isArmed: () => false, open: () => expect.fail("It opened.") });
  expect(await off.open(request)).toEqual({ ok: false, reason: "cua-disabled" });
});
