/**
 * NAME     provider: the Developer page's API key and model rows
 * PURPOSE  A key travels on its own channel and is never read back.
 * SCOPE    bindProviderKey, fillProviderRows, needsKey
 */
import type { Provider, PublicSettings } from "#bridge/types/settings.ts";
import { make } from "#page/lib/dom/make.ts";
import { byId, field, rowOf } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { commitControl, flashSaved, isBeingSaved } from "../saving/index.ts";
import { showStatus } from "../status.ts";

export function needsKey(provider: Provider): boolean {
  return provider === "anthropic" || provider === "openai";
}

export function bindProviderKey(): void {
  const save = () => void commitControl("apikey", commitProviderKey);
  byId("apikey").addEventListener("change", save);
  byId("apikey").addEventListener("keydown", ({ key }) => key === "Enter" && save());
  byId("apikey-clear").addEventListener("click", () => void commitControl("apikey", removeKey));
}

export function fillProviderRows({ provider, keysStatus }: PublicSettings): void {
  rowOf("apikey").hidden = !needsKey(provider);
  syncKeyField(provider in keysStatus);
  if (isBeingSaved("smart-model")) return;
  const choices = pageState.catalogue[provider]?.choices ?? [];
  rowOf("smart-model").hidden = choices.length === 0;
  const options = choices.map(({ id, label }) => make(document, "option", { value: id }, label));
  field("smart-model").replaceChildren(...options);
}

/** A blank field leaves the stored key alone. */
async function commitProviderKey(): Promise<void> {
  const key = field("apikey").value.trim();
  if (key === "") return;
  if (!(await setKey(key))) throw new Error("the key was not stored");
  field("apikey").value = "";
  flashSaved();
}

async function removeKey(): Promise<void> {
  if (await setKey(null)) throw new Error("the key was not removed");
  field("apikey").value = "";
  showStatus("Key removed from this device.");
}

/** Returns whether the provider has a key afterwards. */
async function setKey(key: string | null): Promise<boolean> {
  const provider = field("provider").value;
  const keysStatus = await window.ov.keysSet({ [provider]: key });
  if (pageState.settings) pageState.settings = { ...pageState.settings, keysStatus };
  syncKeyField(provider in keysStatus);
  return provider in keysStatus;
}

function syncKeyField(isStored: boolean): void {
  byId("apikey").setAttribute("placeholder", isStored ? "Key saved…" : "Paste your API key");
  byId("apikey-clear").hidden = !isStored;
}
