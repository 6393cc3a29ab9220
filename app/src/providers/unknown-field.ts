/**
 * NAME     unknown-field: asks again without the fields that the gateway does not know
 * PURPOSE  An older gateway refuses a whole call for one new field, and can answer without it.
 * SCOPE    unknownFieldRefusal; streamKnownFields, for every question
 */
import { isRecord, toText } from "#main/shared/values.ts";
import type { GatewayPrompt, ProviderHandle, StreamParams } from "./types.ts";

/** What a question can be answered without. */
const OPTIONAL_INPUT = ["account", "skills"] as const;

/** Whether the gateway refused a call because it does not know `field`. */
export function unknownFieldRefusal(error: unknown, field: string): boolean {
  if (!field || !isRecord(error) || error["status"] !== 400) return false;
  const gateway = isRecord(error["gateway"]) ? error["gateway"] : {};
  const cause = isRecord(error["cause"]) ? error["cause"] : {};
  if ((error["code"] || gateway["code"] || cause["code"]) !== "invalid_request") return false;
  const said = [error, cause].flatMap(({ message, problems }) => [
    toText(message),
    ...(Array.isArray(problems) ? problems.map(toText) : []),
  ]);
  return said.join("\n").includes(field);
}

export async function streamKnownFields(
  provider: Pick<ProviderHandle, "stream">,
  params: StreamParams & { prompt: GatewayPrompt },
): Promise<string> {
  try {
    return await provider.stream(params);
  } catch (error) {
    const { history, ...prompt } = params.prompt;
    const isKnown = (name: string) => !unknownFieldRefusal(error, name);
    const input = Object.fromEntries(
      Object.entries(prompt.input).filter(
        ([name]) => !OPTIONAL_INPUT.some((one) => one === name) || isKnown(`input.${name}`),
      ),
    );
    const keepsHistory = !history || isKnown("history");
    if (keepsHistory && Object.keys(input).length === Object.keys(prompt.input).length) throw error;
    return provider.stream({
      ...params,
      prompt: { ...prompt, input, ...(keepsHistory && history && { history }) },
    });
  }
}
