/**
 * NAME     user-policy: parses the user's policy file
 * PURPOSE  The file is a small, fixed part of YAML, so that it cannot say more than three lists of tools.
 * SCOPE    parseUserPolicy; pure
 */
export interface UserPolicy {
  allowTools: ReadonlySet<string>;
  denyTools: ReadonlySet<string>;
  requireConfirmation: ReadonlySet<string>;
}

const KEY_RE = /^([a-z_]+):\s*$/;
const ITEM_RE = /^\s+-\s+(\S+)/;

export function parseUserPolicy(text: string): UserPolicy {
  const lists = new Map<string, Set<string>>();
  const listOf = (key: string): Set<string> => {
    const list = lists.get(key) ?? new Set();
    lists.set(key, list);
    return list;
  };
  let current: Set<string> | null = null;
  for (const line of text.split("\n")) {
    const said = line.replace(/#.*/, "");
    const key = KEY_RE.exec(said)?.[1];
    const item = ITEM_RE.exec(said)?.[1];
    if (key) current = listOf(key);
    else if (item) current?.add(item);
  }
  return {
    allowTools: listOf("allow_tools"),
    denyTools: listOf("deny_tools"),
    requireConfirmation: listOf("require_confirmation"),
  };
}
