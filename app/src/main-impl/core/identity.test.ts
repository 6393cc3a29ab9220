import fs from "node:fs";
import { afterEach, expect, test, vi } from "vitest";
import { replaceIn } from "#dev/test-kit/disk-errors.ts";
import { gatewayConfig } from "#main/services/gateway/config.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { settleIdentity } from "./identity.ts";

afterEach(() => setRealPackaged(null));

test("an installed Windows app keeps its data in the local profile, not the roaming one", () => {
  gatewayConfig(); // the process keeps the first one, which later tests use too
  vi.stubEnv("LOCALAPPDATA", "C:\\Users\\Ada\\AppData\\Local");
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  const make = vi.fn();
  replaceIn(fs, "mkdirSync", () => make);
  // The shell refuses a folder that does not exist.
  const setPath = vi.fn((_name: string, folder: string) =>
    expect(make).toHaveBeenCalledWith(folder, expect.anything()),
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
