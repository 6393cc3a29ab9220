/**
 * NAME     claims: looks up the words of a promise for one surface and platform
 * PURPOSE  Throws on a claim, form or platform that the table does not hold.
 * SCOPE    Claims, for the main process and the main window.
 */
import { CATEGORIES, type Claim, CLAIMS } from "./claim-table.ts";
import type { Wording } from "./word-table.ts";
import { checkPlatform, MODES, PLATFORMS } from "./words.ts";

const BY_ID = new Map<string, Claim>(Object.entries(CLAIMS));

export const Claims = Object.freeze({
  FORMAT: 1,
  PLATFORMS,
  MODES,
  CATEGORIES,
  CLAIMS,
  claim,
  values,
  ids: (): string[] => [...BY_ID.keys()],
});

/** Placeholders are left for the caller to fill. */
function claim(id: string, form: string, platform = "mac"): Wording {
  const { forms } = findClaim(id);
  const found = Object.hasOwn(forms, form) ? forms[form] : undefined;
  if (!found) throw new Error(`claim "${id}" has no form "${form}"`);
  return found[checkPlatform(platform)];
}

function values(id: string): NonNullable<Claim["values"]> {
  const figures = findClaim(id).values;
  if (!figures) throw new Error(`claim "${id}" has no values`);
  return figures;
}

function findClaim(id: string): Claim {
  const found = BY_ID.get(id);
  if (!found) throw new Error(`no claim "${id}"`);
  return found;
}
