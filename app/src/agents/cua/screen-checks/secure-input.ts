/**
 * NAME     secure-input: whether the app in front is taking a password
 * PURPOSE  Such an app is the user's, and no run starts in it.
 * SCOPE    Exports secureHolder and secureFrontNeedsYou, which both lanes ask before any model call.
 * NOTES    A read that fails refuses nothing here. Every key press is checked again.
 */
import { secureInputNeedsYou } from "#main/agents/gates/secure-input.ts";
import type { InputArea } from "#main/platform/types.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import type { InputHelper } from "../input-helper/index.ts";

type Input = Pick<InputArea, "secureInputHolder">;

/** Returns the process that holds secure keyboard entry, if it is known. */
export async function secureHolder(
  input: Input,
  options?: { timeoutMs?: number },
): Promise<number | null> {
  const held = await input.secureInputHolder(options).catch(() => null);
  return held?.ok && isPositiveCount(held.pid) ? held.pid : null;
}

export async function secureFrontNeedsYou(
  { helper, input }: { helper: Pick<InputHelper, "secureInput">; input: Input },
  frontPid: number,
  options?: { timeoutMs?: number },
): Promise<boolean> {
  const entry = await helper.secureInput().catch(() => null);
  if (!entry?.ok || !entry.secure) return false;
  const holderPid = await secureHolder(input, options);
  return secureInputNeedsYou({ secure: true, holderPid, frontPid });
}
