/**
 * NAME     native-settings: decides what the native settings panel offers, and what a change in it means
 * PURPOSE  The panel offers only what this build can use, and saves only what the user chose.
 * SCOPE    Exports providerPopupItems, modelSmartItems, computeModelsPatch and computeSettingsControlAction.
 */
import { isRecord } from "#main/shared/values.ts";

export interface PopUpRow {
  value: string;
  label: string;
  enabled: boolean;
}
/** There is nothing to choose, or nothing was chosen. */
export const NONE = "__none__";

export function providerPopupItems({
  providers,
  models,
  packaged,
}: {
  providers: readonly string[];
  models: ReadonlyMap<string, { label: string }>;
  packaged: boolean;
}): PopUpRow[] {
  if (packaged) {
    const label = models.get("managed")?.label || "Ottervale account";
    return [{ value: "managed", label, enabled: true }];
  }
  return providers.flatMap((id) => {
    const entry = id === "mock" ? undefined : models.get(id);
    return entry ? [{ value: id, label: entry.label || id, enabled: true }] : [];
  });
}

export function modelSmartItems(
  row: { choices: readonly { id: string; label: string }[]; defaults: { smart?: string } } | null,
): PopUpRow[] {
  if (!row?.choices.length) {
    return [{ value: NONE, label: "N/A for this provider", enabled: false }];
  }
  return row.choices.map(({ id, label }) => ({
    value: id,
    label: id === row.defaults.smart ? `${label} (default)` : label,
    enabled: true,
  }));
}

/** By provider: the model for each tier, and developer switches. */
type Models = Record<string, Record<string, string> | boolean>;

/** Returns the whole map to save. The default is not recorded, so that a later default reaches this user too. */
export function computeModelsPatch(
  saved: Models,
  provider: string,
  newSmart: string,
  usual: string | undefined,
): Models {
  const { [provider]: own, ...rest } = saved;
  const { smart: _, ...others } = typeof own === "object" ? own : {};
  const isChoice = newSmart !== "" && newSmart !== NONE && newSmart !== usual;
  const tiers = { ...others, ...(isChoice && { smart: newSmart }) };
  return Object.keys(tiers).length > 0 ? { ...rest, [provider]: tiers } : rest;
}

const SWITCH_KEYS = ["smart", "plainCode", "dataGate"] as const;
export type SwitchKey = (typeof SWITCH_KEYS)[number];

export type ControlAction =
  | { kind: "noop" | "refresh-placeholder" }
  | { kind: "apply-patch"; patch: Partial<Record<SwitchKey, boolean>> | { provider: string } }
  | { kind: "apply-models-smart"; modelValue: string };

export function computeSettingsControlAction(event: unknown): ControlAction {
  const noop = { kind: "noop" } as const;
  if (!isRecord(event)) return noop;
  const { event: moment, kind, id, on, value } = event;
  if (moment !== "change" && moment !== "submit") return noop;
  const picked = typeof value === "string" ? value : "";
  const flag = kind === "switch" ? SWITCH_KEYS.find((key) => key === id) : undefined;
  if (flag) return { kind: "apply-patch", patch: { [flag]: Boolean(on) } };
  if (kind === "popup" && id === "provider" && picked) {
    return { kind: "apply-patch", patch: { provider: picked } };
  }
  if (kind === "popup" && id === "smart-model" && picked && picked !== NONE) {
    return { kind: "apply-models-smart", modelValue: picked };
  }
  return kind === "secure" && id === "apikey" ? { kind: "refresh-placeholder" } : noop;
}
