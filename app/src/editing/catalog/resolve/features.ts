/**
 * NAME     features: what the edition and version of a DaVinci Resolve allow
 */
import type { ResolveEdition } from "../record/types.ts";
import type { Ruling } from "./places.ts";

/** Resolve's own tool server came with this version. It is not documented, so it is never more than unverified. */
const TOOL_SERVER_FROM = [21, 1] as const;

export type ResolveFeatures = {
  scripting: { available: boolean | null; requires: string[]; owner_ruling: Ruling };
  tool_server: { available: false | "unverified" | null; requires: string[]; owner_ruling: Ruling };
  owner_ruling: Ruling;
};

export const unknownEdition = (): ResolveEdition => ({
  value: "unknown",
  source: "none",
  product: null,
  version: null,
  at: null,
});

/** The edition that Resolve itself named, else "unknown". */
export function provenEdition(edition: ResolveEdition | undefined): ResolveEdition["value"] {
  return edition?.source === "product-name" ? edition.value : "unknown";
}

export function featuresOf(
  edition: ResolveEdition,
  version: string | null,
  ruling: Ruling,
): ResolveFeatures {
  const proven = provenEdition(edition);
  const isNew = hasToolServer(version);
  const isStudio = proven === "studio";
  const toolServer =
    proven === "free" || isNew === false ? false : isStudio && isNew ? "unverified" : null;
  return {
    scripting: {
      available: proven === "unknown" ? null : isStudio,
      requires: ["studio"],
      owner_ruling: ruling,
    },
    tool_server: {
      available: toolServer,
      requires: ["studio", TOOL_SERVER_FROM.join(".")],
      owner_ruling: ruling,
    },
    owner_ruling: ruling,
  };
}

/** Null for a version that can't be read. */
function hasToolServer(version: string | null): boolean | null {
  const [, major, minor = "0"] = /^(\d+)(?:\.(\d+))?/.exec(version ?? "") ?? [];
  if (major === undefined) return null;
  const [fromMajor, fromMinor] = TOOL_SERVER_FROM;
  const apart = Number(major) - fromMajor || Number(minor) - fromMinor;
  return apart >= 0;
}
