/**
 * NAME     secrets: ends a turn whose words hold a password, a code or a card number
 * PURPOSE  Such words reach no language model and no task.
 * SCOPE    secretsStep
 */
import { ROUTING_LINES } from "../lines.ts";
import { saysSecret } from "../said-secret.ts";
import type { Step } from "../turn/routed-turn.ts";

export function secretsStep(say: (line: string) => void): Step {
  return ({ question: { words } }) => {
    if (!saysSecret(words)) return null;
    say(ROUTING_LINES.secret);
    return { route: "needs-you", reason: "secret" };
  };
}
