/**
 * NAME     identity: sets the app's name and data folder before anything reads them
 * PURPOSE  The data folder, the vault and the keychain item all depend on the app's name.
 * SCOPE    settleIdentity, the first step of `boot`.
 * NOTES    OTTERVALE_DATA_FOLDER gives a development run or a test its own folder, so that many can run at once.
 */
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { envHatch } from "#main/app/env-hatch.ts";
import { processName, STAGING_NAME } from "#main/app/process-name.ts";
import { platform } from "#main/platform/index.ts";
import { gatewayConfig } from "#main/services/gateway/config.ts";
import { isRealPackaged, settleBuildPolicy } from "#main/shared/build-policy.ts";
import type { ShellApp } from "#main/shell/contract.ts";

type App = Pick<
  ShellApp,
  "isPackaged" | "getVersion" | "getAppPath" | "getPath" | "setName" | "setPath"
>;

export interface Identity {
  /** A build for testers, with a name and a data folder of its own. */
  staging: boolean;
}

export function settleIdentity(app: App): Identity {
  settleBuildPolicy(app);
  const { channel } = gatewayConfig({
    version: app.getVersion(),
    readStamp: () => readFileSync(join(app.getAppPath(), "package.json"), "utf8"),
  });
  const name = processName({ packaged: isRealPackaged(), channel });
  app.setName(name);
  const ownFolder = envHatch("OTTERVALE_DATA_FOLDER");
  // On Windows the shell defaults to the roaming profile, but data sealed here cannot be opened on another computer.
  const root = isRealPackaged() ? platform().storage.dataRoot() : null;
  const folder = ownFolder || join(root ?? app.getPath("appData"), name);
  mkdirSync(folder, { recursive: true, mode: 0o700 }); // the shell refuses a folder that does not exist
  // The shell may already have derived a folder from the packaged name.
  app.setPath("userData", folder);
  return { staging: name === STAGING_NAME };
}
