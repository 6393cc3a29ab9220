import { expect, test, vi } from "vitest";
import { settleIdentity } from "./identity.ts";

test("an installed app keeps its data on this computer, not in what Windows takes to others", () => {
  vi.stubEnv("LOCALAPPDATA", "C:\\Users\\Ada\\AppData\\Local");
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  const setPath = vi.fn();
  settleIdentity({
    isPackaged: true,
    getVersion: () => "1.0.0",
    getAppPath: () => "/nowhere",
    getPath: () => "C:\\Users\\Ada\\AppData\\Roaming",
    setName: () => undefined,
    setPath,
  });
  expect(setPath).toHaveBeenCalledWith(
    "userData",
    expect.stringMatching(/^C:\\Users\\Ada\\AppData\\Local.Ottervale$/),
  );
});
