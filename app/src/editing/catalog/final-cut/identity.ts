/**
 * NAME     identity: which Final Cut Pro an application folder holds
 */
import { KNOWN_IDS } from "#main/jobs/editor-app.ts";
import { readAppInfo } from "../app-info.ts";
import type { PlistIo } from "../plist.ts";
import type { EditorIdentity } from "../record/types.ts";

export type Identity =
  | { ok: true; bundle: string; app: EditorIdentity }
  | { ok: false; reason: string };

/**
 * Both the build and the fingerprint start with this check, and both pass its refusal on
 * unchanged.
 */
export async function readIdentity(appPath: string, io: PlistIo): Promise<Identity> {
  const info = await readAppInfo(appPath, io);
  if (!info) return { ok: false, reason: "the app has no readable Info.plist" };
  const { bundle, path, name, version, build, minOs, scripting } = info;
  // Goes by the bundle id, so a renamed app is still known and another app named Final Cut is
  // refused.
  if (!KNOWN_IDS.finalcut.includes(bundle))
    return { ok: false, reason: "that app is not Final Cut" };
  // The edition is judged from the bundle id and this name together, so "trial" in either is
  // enough, in any case of letters.
  const shown = info.shownName ?? "Final Cut Pro";
  return {
    ok: true,
    bundle,
    app: {
      path,
      name,
      display_name: shown,
      version,
      build,
      min_os: minOs,
      edition: /trial/i.test(`${bundle} ${shown}`) ? "trial" : "full",
      sdef: scripting,
    },
  };
}
