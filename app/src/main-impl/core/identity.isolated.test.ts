import { mkdirSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { settleIdentity } from "./identity.ts";

vi.mock("node:fs", { spy: true });

test("an installed Windows app keeps its data in the local profile, not the roaming one", () => {
  vi.stubEnv("LOCALAPPDATA", "C:\\Users\\Ada\\AppData\\Local");
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  const made = vi.mocked(mkdirSync).mockReturnValue(undefined);
  // The shell refuses a folder that does not exist.
  const setPath = vi.fn((_name: string, folder: string) =>
    expect(made).toHaveBeenCalledWith(folder, expect.anything()),
  );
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
