/**
 * NAME     shortcuts: the Shortcuts page, and the key caps in the sidebar
 * PURPOSE  Both print the live bindings, so no chord is shown that is not bound.
 * SCOPE    renderShortcuts, syncDrawKeys
 */
import type { PublicSettings } from "#bridge/types/settings.ts";
import { make } from "#page/lib/dom/make.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import type { ShortcutRow } from "#page/lib/settings/settings-nav/shortcut-rows.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId, keycaps } from "../elements.ts";
import { pageState } from "../page-state.ts";

export function renderShortcuts(): void {
  const { settings } = pageState;
  const groups = (settings ? SettingsNav.shortcutRows(settings) : []).map(({ title, rows }) =>
    make(
      document,
      "div",
      { class: "ot-group" },
      make(document, "h2", {}, title),
      make(document, "div", { class: "ot-rows" }, ...rows.map(makeRow)),
    ),
  );
  byId("shortcut-list").replaceChildren(...groups);
}

export function syncDrawKeys({ keybindings }: PublicSettings): void {
  const binding = PlatformFace.letterShortcuts ? keybindings["draw"] : "";
  const caps = SettingsNav.shortcutCaps(binding);
  byId("set-draw-keys").replaceChildren(...keycaps(caps));
  byId("set-draw-keys").hidden = caps.length === 0;
  byId("set-nav-draw").ariaKeyShortcuts = SettingsNav.shortcutAria(binding) || null;
}

function makeRow(row: ShortcutRow): HTMLElement {
  const { id, label, desc, caps, state } = row;
  const word = leadingWord(row);
  return make(
    document,
    "div",
    { class: "ot-row", "data-shortcut": id },
    make(
      document,
      "div",
      {},
      make(document, "b", {}, label),
      desc ? make(document, "small", {}, desc) : null,
    ),
    make(
      document,
      "span",
      { class: state === "off" ? "ot-keys is-off" : "ot-keys" },
      word ? make(document, "span", {}, word) : null,
      ...keycaps(caps),
    ),
  );
}

function leadingWord({ state, tap, hold }: ShortcutRow): string {
  if (state !== "on") return state === "off" ? "Off" : "Unbound";
  if (tap) return PlatformFace.say("shortcuts.tap");
  return hold ? "Hold" : "";
}
