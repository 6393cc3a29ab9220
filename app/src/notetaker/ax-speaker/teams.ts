/**
 * NAME     teams: finds who is speaking in Microsoft Teams' accessibility tree
 * PURPOSE  The call app knows its participants' names, which a speech engine cannot.
 * SCOPE    fromTeams; pure
 * NOTES    Two names at once are no name: the turn keeps its label rather than get a wrong one.
 */
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import { isSelfLabel } from "../stage/roster.ts";
import { teamsName, isNameOf, isTileState } from "./display-name.ts";

type Target = Pick<AxTarget, "role" | "label" | "value" | "path">;

export interface SpeakerHit {
  /** Null if the app says that nobody speaks. */
  name: string | null;
  source: "teams-monitor" | "teams-latest" | "teams-active-region" | "teams-nobody";
}

const TEAMS_IS_SPEAKING = /^(.+) is speaking\.?$/i;
const TEAMS_YOU_AND = /^you and (.+) are speaking\.?$/i;
const TEAMS_LATEST = /^latest speaker:\s*(.+)$/i;
const TEAMS_NOBODY = /^(?:no ?one|nobody) is speaking\.?$/i;
const TEAMS_ACTIVE_REGION = "Active speakers";
const EDITABLE_ROLES = new Set(["AXTextField", "AXTextArea", "AXSearchField", "AXComboBox"]);
/** What people write and say in a call can read like an indicator. */
const WRITTEN_RE = /\b(?:chat|messages?|captions|transcript)\b/i;
const INDICATOR_MAX = 160;

export function fromTeams(targets: readonly Target[]): SpeakerHit | null {
  const live = new Set<string>();
  const latest = new Set<string>();
  let isNobody = false;
  for (const text of targets.filter(maybeIndicator).flatMap(textsOf)) {
    if (TEAMS_NOBODY.test(text)) {
      isNobody = true;
      continue;
    }
    const now = TEAMS_YOU_AND.exec(text) ?? TEAMS_IS_SPEAKING.exec(text);
    const name = teamsName((now ?? TEAMS_LATEST.exec(text))?.[1] ?? "");
    if (name) (now ? live : latest).add(name);
  }
  if (live.size > 0) return only(live, "teams-monitor");
  if (latest.size > 0) return only(latest, "teams-latest");
  const lit = activeRegionNames(targets);
  if (lit.size === 1) return only(lit, "teams-active-region");
  return isNobody ? { name: null, source: "teams-nobody" } : null;
}

function only(names: ReadonlySet<string>, source: SpeakerHit["source"]): SpeakerHit | null {
  const [name = null] = names;
  return names.size === 1 ? { name, source } : null;
}

/** A tile reads "Ana Lima, video on" or "Lima, Ana, muted". */
function activeRegionNames(targets: readonly Target[]): ReadonlySet<string> {
  const names = new Set<string>();
  for (const { role, label, path } of targets) {
    const isInRegion = path.split(" > ").some((part) => part.trim() === TEAMS_ACTIVE_REGION);
    if (!isInRegion || EDITABLE_ROLES.has(role) || isSelfLabel(label)) continue;
    const parts = label.split(",").map((part) => part.trim());
    const [first = "", second] = parts;
    if (second === undefined) continue;
    const isDirectoryName = !isTileState(second) && isNameOf(first) && isNameOf(second);
    const length = isDirectoryName ? 2 : 1;
    if (parts.slice(length).some((state) => state.toLowerCase() === "muted")) continue;
    const name = teamsName(parts.slice(0, length).join(", "));
    if (name) names.add(name);
  }
  return names;
}

function maybeIndicator({ role, path }: Target): boolean {
  return !EDITABLE_ROLES.has(role) && !WRITTEN_RE.test(path);
}

function textsOf({ label, value }: Target): string[] {
  return [label, value]
    .map((text) => text.trim())
    .filter((text) => text && text.length <= INDICATOR_MAX);
}
