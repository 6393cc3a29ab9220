/**
 * NAME     process-name: the name this process runs under
 * PURPOSE  The data folder, the vault and the keychain item follow the name, so a staging build
 *          shares none of them.
 * SCOPE    processName; the composition root sets it before anything asks for the data folder
 */
const PRODUCTION_NAME = "Ottervale";
export const STAGING_NAME = "Ottervale Staging";

/**
 * Only a packaged build can be staging. A development run keeps its own folder whichever gateway it
 * uses.
 */
export function processName(build: { packaged?: unknown; channel?: unknown } = {}): string {
  return build.packaged === true && build.channel === "staging" ? STAGING_NAME : PRODUCTION_NAME;
}
