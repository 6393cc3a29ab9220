/**
 * NAME     policy-files: the policy on disk
 * PURPOSE  The user can read what the agent may do, and restrict it further.
 * SCOPE    ensurePolicies and policyPaths
 * NOTES    managed.yaml only documents what the program enforces. It is never read.
 */
import { join } from "node:path";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { MANAGED } from "./managed.ts";

const DEFAULT_USER_POLICY = `# What Moxel may do in other apps. Anything not listed is refused.
# Payments, passwords and codes stay yours, whatever this file says.
allow_tools:
  - click
  - type_text
  - press_key
  - hotkey
  - scroll
  - drag
  - set_value
require_confirmation:
  - launch_app
deny_tools:
`;

const list = (tools: ReadonlySet<string>): string =>
  [...tools].map((tool) => `  - "${tool}"\n`).join("");

const MANAGED_POLICY = `# Enforced by the program. Changes here have no effect.
input_tools:
${list(MANAGED.inputTools)}pointer_tools:
${list(MANAGED.pointerTools)}denied_chords:
${list(MANAGED.tabChords)}`;

export function policyPaths(userDataRoot: string) {
  const folder = join(userDataRoot, "agent-policy");
  return { userPolicy: join(folder, "policy.yaml"), managed: join(folder, "managed.yaml") };
}

/** Writes the files that are missing or out of date, and returns the path of the user's. Throws if that fails. */
export function ensurePolicies(userDataRoot: string): string {
  const { userPolicy, managed } = policyPaths(userDataRoot);
  if (readTextIfExists(managed) !== MANAGED_POLICY) writeFileAtomicSync(managed, MANAGED_POLICY);
  if (readTextIfExists(userPolicy) === null) writeFileAtomicSync(userPolicy, DEFAULT_USER_POLICY);
  return userPolicy;
}
