/**
 * NAME     app-identity: an app's name and icon, by its id
 * PURPOSE  The offer shows the call's app as the user knows it.
 * SCOPE    appIdentity, for call-apps-lookup.ts
 */
import { basename } from "node:path";
import { CARD_APP_ICON_MAX } from "#page/lib/moxel/say-card/limits.ts";

export interface AppIdentity {
  name: string;
  /** A PNG as a data address, or "". */
  appIcon: string;
}

export interface IdentityServices {
  /** Runs a system tool and resolves its output. Rejects where there is none. */
  tool: (
    name: string,
    args: readonly string[],
    options: { timeout: number; maxBuffer: number },
  ) => Promise<{ stdout: string }>;
  fileIcon: (path: string) => Promise<{ toDataURL(): string; isEmpty(): boolean }>;
}

const NOTHING: AppIdentity = { name: "", appIcon: "" };
const BUNDLE_ID_RE = /^[\w.-]+$/;
const LIMITS = { timeout: 4000, maxBuffer: 64 * 1024 };

/** Both are empty for an app that cannot be found. */
export async function appIdentity(
  bundle: string,
  { tool, fileIcon }: IdentityServices,
): Promise<AppIdentity> {
  if (!BUNDLE_ID_RE.test(bundle)) return NOTHING;
  try {
    const query = `kMDItemCFBundleIdentifier ==[c] "${bundle}"`;
    const { stdout } = await tool("mdfind", [query], LIMITS);
    const [path = ""] = stdout.split("\n");
    if (!path.endsWith(".app")) return NOTHING;
    const icon = await fileIcon(path)
      .then((image) => (image.isEmpty() ? "" : image.toDataURL()))
      .catch(() => "");
    return { name: basename(path, ".app"), appIcon: icon.length <= CARD_APP_ICON_MAX ? icon : "" };
  } catch {
    return NOTHING;
  }
}
