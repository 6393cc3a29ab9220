/**
 * NAME     start-at-login: the agent that starts the app when the user logs in to macOS
 * PURPOSE  The agent names a fixed program, so only a copy that will still be there tomorrow may
 *          install it.
 * SCOPE    createStartAtLogin
 * NOTES    Loading the agent starts the app immediately. That second copy finds the first and exits
 *          silently.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { startedByLoginAgent } from "#main/shared/login-agent.ts";
import { hostSystem } from "#main/shared/system.ts";
import type { PlatformIo } from "../io.ts";
import type { AppsArea } from "../types.ts";

/** macOS runs an app that was never moved from its download out of a folder that goes away when it quits. */
const TRANSLOCATED = /\/AppTranslocation\//;
const LAUNCHCTL_MS = 5000;

type Io = Pick<PlatformIo, "shell" | "runSync" | "appRoot" | "env">;

interface ThisProcess {
  platform: string;
  execPath: string;
}

export function createStartAtLogin(
  io: Io,
  { platform, execPath }: ThisProcess = { platform: hostSystem(), execPath: process.execPath },
): AppsArea["startAtLogin"] {
  const folder = join(io.env["HOME"] || homedir(), "Library", "LaunchAgents");
  const file = join(folder, `${PERSISTED.loginAgentLabel}.plist`);

  function isStableLocation(): boolean {
    if (TRANSLOCATED.test(execPath)) return false;
    return !isRealPackaged() || attempt(() => io.shell().app?.isInApplicationsFolder()) === true;
  }

  /**
   * If the agent started this process, unloading it would end the app. Its file alone decides the
   * next login.
   */
  function launchctl(...args: string[]): void {
    if (startedByLoginAgent(io.env)) return;
    io.runSync("launchctl", [...args, file], { timeout: LAUNCHCTL_MS });
  }

  function install(): void {
    const appPath = io.shell().app?.getAppPath() ?? io.appRoot;
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, agent(appPath === execPath ? [execPath] : [execPath, appPath]));
    launchctl("load", "-w");
  }

  function uninstall(): void {
    attempt(() => launchctl("unload")); // it may never have been loaded
    rmSync(file, { force: true });
  }

  return async (op) => {
    if (op === "get") return { ok: true, on: existsSync(file) };
    if (typeof op?.on !== "boolean") return { ok: false, reason: "failed", detail: "bad-op" };
    if (op.on && platform !== "darwin") return { ok: false, reason: "unsupported" };
    if (op.on && !isStableLocation())
      return { ok: false, reason: "failed", detail: "not-in-applications" };
    try {
      if (op.on) install();
      else uninstall();
      return { ok: true };
    } catch {
      return op.on ? { ok: false, reason: "failed", detail: "install-failed" } : { ok: true };
    }
  };
}

function agent(command: readonly string[]): string {
  const words = command.map((word) => `\n    <string>${escaped(word)}</string>`).join("");
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>${PERSISTED.loginAgentLabel}</string>
  <key>ProgramArguments</key>
  <array>${words}
  </array>
  <key>RunAtLoad</key>
  <true/>
  <key>ThrottleInterval</key>
  <integer>5</integer>
  <key>StandardOutPath</key>
  <string>/dev/null</string>
  <key>StandardErrorPath</key>
  <string>/dev/null</string>
</dict>
</plist>
`;
}

function escaped(text: string): string {
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;");
}
