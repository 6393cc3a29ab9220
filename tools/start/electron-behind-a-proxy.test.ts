import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, onTestFinished, test } from "vitest";
import { startProxy } from "#dev/test-kit/connect-proxy.ts";
import { testFolder } from "#dev/test-kit/folder.ts";

const folder = testFolder();

test.each(["HTTPS_PROXY", "npm_config_https_proxy"])(
  "Electron is fetched through the proxy that npm reads from %s",
  async (setting) => {
    const proxy = await startProxy();
    onTestFinished(() => proxy.close());
    const child = spawn(process.execPath, ["tools/brand.mjs"], {
      stdio: "ignore",
      env: {
        PATH: process.env["PATH"],
        XDG_CACHE_HOME: folder(),
        [setting]: `http://${proxy.host}`,
        ELECTRON_MIRROR: "https://electron.invalid/",
      },
    });
    await once(child, "exit");
    expect(proxy.asked).toContain("electron.invalid:443");
  },
);
