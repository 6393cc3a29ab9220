/**
 * NAME     app-identity: an app's name and icon, by its id
 * PURPOSE  The offer shows the call's app as the user knows it.
 * SCOPE    createAppIdentities, for the Notetaker's wiring
 * NOTES    Each app is looked up once, also if that fails.
 */
import { basename } from "node:path";
import { CARD_APP_ICON_MAX } from "#page/lib/moxel/say-card/limits.ts";

export interface AppIdentity {
  name: string;
  /** A PNG as a data address, or "". */
  appIcon: string;
}

interface Deps {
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

export function createAppIdentities({
  tool,
  fileIcon,
}: Deps): (bundle: string) => Promise<AppIdentity> {
  const known = new Map<string, Promise<AppIdentity>>();

  async function lookUp(bundle: string): Promise<AppIdentity> {
    if (!BUNDLE_ID_RE.test(bundle)) return NOTHING;
    const { stdout } = await tool(
      "mdfind",
      [`kMDItemCFBundleIdentifier ==[c] "${bundle}"`],
      LIMITS,
    );
    const [path = ""] = stdout.split("\n");
    if (!path.endsWith(".app")) return NOTHING;
    const icon = await fileIcon(path)
      .then((image) => (image.isEmpty() ? "" : image.toDataURL()))
      .catch(() => "");
    return { name: basename(path, ".app"), appIcon: icon.length <= CARD_APP_ICON_MAX ? icon : "" };
  }

  return (bundle) => {
    const found = known.get(bundle) ?? lookUp(bundle).catch(() => NOTHING);
    known.set(bundle, found);
    return found;
  };
}
