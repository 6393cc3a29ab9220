/**
 * NAME     provider: the rows of the developer's own API keys, and the model row
 * PURPOSE  A key travels on its own channel and is never read back.
 * SCOPE    bindKeys, fillProviderRows, needsKey
 */
import type { Provider, PublicSettings } from "#bridge/types/settings.ts";
import { make } from "#page/lib/dom/make.ts";
import { byId, field, rowOf } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { commitControl, flashSaved, isBeingSaved } from "../saving/index.ts";
import { showStatus } from "../status.ts";

/** Maps each key's field to the provider that the key is for. */
const KEY_FIELDS = new Map<string, (settings: PublicSettings) => string>([
  ["apikey", ({ provider }) => provider],
  ["tts-key", () => "cartesia"],
]);

export function needsKey(provider: Provider): boolean {
  return provider === "anthropic" || provider === "openai";
}

export function bindKeys(): void {
  for (const id of KEY_FIELDS.keys()) {
    const save = () => void commitControl(id, () => commitProviderKey(id));
    byId(id).addEventListener("change", save);
    byId(id).addEventListener("keydown", ({ key }) => key === "Enter" && save());
    byId(`${id}-clear`).addEventListener(
      "click",
      () => void commitControl(id, () => removeKey(id)),
    );
  }
}

export function fillProviderRows(settings: PublicSettings): void {
  const { provider, tts } = settings;
  rowOf("apikey").hidden = !needsKey(provider);
  rowOf("tts-key").hidden = tts.provider !== "cartesia";
  syncKeyPlaceholders(settings);
  if (isBeingSaved("smart-model")) return;
  const choices = pageState.catalogue[provider]?.choices ?? [];
  rowOf("smart-model").hidden = choices.length === 0;
  const options = choices.map(({ id, label }) => make(document, "option", { value: id }, label));
  field("smart-model").replaceChildren(...options);
}

/** A blank field leaves the stored key alone. */
async function commitProviderKey(id: string): Promise<void> {
  const key = field(id).value.trim();
  if (key === "") return;
  if (!(await setKey(id, key))) throw new Error("the key was not stored");
  field(id).value = "";
  flashSaved();
}

async function removeKey(id: string): Promise<void> {
  if (await setKey(id, null)) throw new Error("the key was not removed");
  field(id).value = "";
  showStatus("Key removed from this device.");
}

/** Returns whether the provider has a key afterwards. */
async function setKey(id: string, key: string | null): Promise<boolean> {
  const { settings } = pageState;
  const provider = settings && KEY_FIELDS.get(id)?.(settings);
  if (!provider) throw new Error("the key has no provider");
  const keysStatus = await window.ov.keysSet({ [provider]: key });
  pageState.settings = { ...(pageState.settings ?? settings), keysStatus };
  syncKeyPlaceholders(pageState.settings);
  return provider in keysStatus;
}

function syncKeyPlaceholders(settings: PublicSettings): void {
  for (const [id, providerIn] of KEY_FIELDS) {
    const isStored = providerIn(settings) in settings.keysStatus;
    byId(id).setAttribute("placeholder", isStored ? "Key saved…" : "Paste your API key");
    byId(`${id}-clear`).hidden = !isStored;
  }
}
