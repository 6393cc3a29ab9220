/*
 * Sends requests through test channels to the handlers that registerStudioIpc sets up, then
 * compares both the reply and the calls that reached a mocked session. The reply alone would not
 * show whether a refused request had already touched the edit. A rig has its own channels and
 * mocks, so calls are counted from zero in each case. The tests go from the values of one field to
 * the rebuilt export request, and then to the refusals that depend on the sender and on the
 * settings.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { registerStudioIpc, type StudioCalls } from "./studio.ts";

function rig({ isOn = true, isOwnPage = true } = {}) {
  const page = createTestChannels();
  const session = {
    set: vi.fn(() => ({ ok: true })),
    pick: vi.fn(() => ({ ok: true })),
    price: vi.fn(() => ({ ok: true })),
    exportMovie: vi.fn(() => ({ ok: true })),
  };
  // The session has just the four methods that these tests reach, hence the cast. A test of
  // another channel has to add its method to the rig.
  const calls = { session, close: vi.fn(), allowed: () => isOn, fromStudioFrame: () => isOwnPage };
  registerStudioIpc({ channels: page.registry, calls: calls as unknown as StudioCalls });
  return { page, session };
}
const BAD = { ok: false, why: "bad-request" };
const text = { kind: "overlay", text: "Hi", fromS: 1, toS: 3, overrides: { font: "Futura" } };

// A row without passes expects a refusal. The texts of 300 and 301 characters sit on both sides of
// the limit.
test.each([
  { path: "captions.font", value: "x".repeat(300), passes: true },
  { path: "captions.font", value: "x".repeat(301) },
  { path: "captions.font", value: "two\nlines" },
  { path: "a.b.c.d.e", value: 1 },
  { path: "Captions.font", value: 1 },
  { path: "outputs.clips.range", value: { fromS: 1, toS: 20 }, passes: true },
  { path: "outputs.clips.range", value: { fromS: "1", toS: 20 } },
  { path: "texts", value: [text], passes: true },
  { path: "texts", value: [{ ...text, overrides: { font: {} } }] },
  { path: "captions.languages", value: ["de", "fr"], passes: true },
  { path: "captions.languages", value: ["x".repeat(65)] },
  { path: "kit.colours", value: "#ff0000, #00ff00", passes: true },
])("$path = $value reaches the edit: $passes", async ({ path, value, passes = false }) => {
  const { page, session } = rig();
  expect(await page.ask("studio:set", { path, value })).toEqual(passes ? { ok: true } : BAD);
  expect(session.set.mock.calls).toEqual(passes ? [[path, value]] : []);
});

test("an export names one of the known formats", async () => {
  const { page, session } = rig();
  expect(await page.ask("studio:export", { codec: "av1", captions: "none" })).toEqual(BAD);
  // The extra file field must not reach the session, and the missing alsoFinalCut must arrive as
  // false.
  await page.ask("studio:export", { codec: "hevc", captions: "sidecar", file: "/etc/passwd" });
  expect(session.exportMovie.mock.calls).toEqual([
    [{ codec: "hevc", captions: "sidecar", alsoFinalCut: false }],
  ]);
});

test("another page is refused, and nothing is priced while the Studio is off", async () => {
  const foreign = rig({ isOwnPage: false });
  expect(await foreign.page.ask("studio:price")).toEqual({ ok: false, error: "untrusted" });
  const off = rig({ isOn: false });
  expect(await off.page.ask("studio:price")).toMatchObject({ ok: false, why: "studio-off" });
  expect([foreign, off].map(({ session }) => session.price.mock.calls.length)).toEqual([0, 0]);
});
