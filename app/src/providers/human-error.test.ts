/*
 * Passes one sample failure per row through humanError and checks the start or a telling part of
 * the sentence. Several samples would fit more than one rule, so the table also guards the order
 * of the rules: the 400 that names max_tokens must be read as a rejected setting, not as an
 * oversized request.
 */
import { expect, test } from "vitest";
import { humanError } from "./human-error.ts";
import { refusalError } from "./refusal.ts";

/**
 * The extra fields imitate what SDKs and Node attach to errors, since readFailure looks for
 * `status` and `code` there.
 */
const failure = (message: string, fields: object = {}) => Object.assign(new Error(message), fields);

test.each([
  { error: failure("no", { status: 401 }), says: "Your Anthropic API key was rejected (401)." },
  { error: failure("API_KEY_INVALID"), says: "That Anthropic API key was rejected" },
  {
    error: failure("Unsupported parameter: max_tokens", { status: 400 }),
    says: "Anthropic rejected a request setting.",
  },
  {
    error: failure("context_length_exceeded", { status: 400 }),
    says: "That request was too large for Anthropic.",
  },
  { error: failure("slow down", { status: 429 }), says: "Anthropic rate limit or quota hit." },
  { error: failure("busy", { status: 529 }), says: "Anthropic is overloaded right now." },
  { error: failure("spawn claude ENOENT", { code: "ENOENT" }), says: "Claude Code CLI not found." },
  {
    error: failure("not allowed to connect to example.com"),
    says: "Couldn't reach Anthropic. Check your connection",
  },
  { error: refusalError("cyber"), says: "I can’t help with that one. Try asking another way." },
  { error: failure("The tool stopped."), says: "The tool stopped." },
])("$error.message: $says", ({ error, says }) => {
  expect(humanError(error, "anthropic")).toContain(says);
});
