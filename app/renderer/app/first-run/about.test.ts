import { expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { adoptSettings } from "../appearance.ts";
import { field } from "../elements.ts";
import { fr, FR_STEPS, isAt } from "./state.ts";
import { frNext, frPaint } from "./steps.ts";

const EMPTY = { provider: "managed", account: {}, userName: "", sttLanguage: "auto" };
const ACCOUNTS = { ...EMPTY, account: { role: "Engineer" }, userName: "Ada", sttLanguage: "de" };

test("fields that were shown before the account's preferences arrived don't blank them", async () => {
  const settingsSet = vi.fn(async (patch: object) => ({ ...ACCOUNTS, ...patch }));
  openMainWindow({ ov: { settingsSet, permStatus: async () => null } });
  const arrive = (settings: object) =>
    adoptSettings(settings as Parameters<typeof adoptSettings>[0]);
  arrive(EMPTY);
  fr.step = FR_STEPS.indexOf("about");
  frPaint();
  arrive(ACCOUNTS);
  field("fr-role").value = "Designer";
  frNext();
  await vi.waitFor(() => expect(isAt("permissions")).toBe(true));
  expect(settingsSet.mock.calls.map(([patch]) => patch)).toEqual([
    { account: { role: "Designer" } },
  ]);
});
