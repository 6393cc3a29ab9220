/**
 * NAME     native: plans the features of Final Cut Pro that the user named
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { NotDone } from "../types.ts";

export type NativeCheck = (recipes: readonly string[]) => Promise<{
  planned: readonly { recipe: string }[];
  notDone: readonly { ask: string; why: string }[];
}>;

const MAX_NATIVE = 8;
const MAX_ASK = 80;
const MAX_WHY = 160;
const CAPTIONS = "fcp.generate-captions";

/** The planned ones run after the import, on a card of their own. */
export async function nativeAsks(
  params: UnknownRecord,
  asked: readonly string[],
  check: NativeCheck,
): Promise<NotDone[]> {
  const answer = await check(asked.slice(0, MAX_NATIVE)).catch(() => null);
  if (!answer) {
    const why = "they couldn't be read on this Mac";
    return [{ kind: "native", ask: "Final Cut's own features", why }];
  }
  const planned = answer.planned.slice(0, MAX_NATIVE).map(({ recipe }) => ({ recipe }));
  if (planned.length > 0) params["native"] = planned;
  if (planned.some(({ recipe }) => recipe === CAPTIONS)) {
    const captions = isRecord(params["captions"]) ? params["captions"] : {};
    params["captions"] = { ...captions, burn: false };
  }
  return answer.notDone.slice(0, MAX_NATIVE).map(({ ask, why }) => ({
    kind: "native",
    ask: ask.slice(0, MAX_ASK),
    why: why.slice(0, MAX_WHY),
  }));
}
