/**
 * NAME     permissions: the Permissions page
 * PURPOSE  Shows each system grant, with one button that asks for it or opens the system's settings.
 * SCOPE    refreshPermissions
 */
import type { Grants } from "#bridge/types/host.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import type { Permission } from "#page/lib/settings/settings-nav/grant-rows.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import type { GrantKind } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";

const WATCH_EVERY_MS = 1_000;
const WATCH_FOR_MS = 120_000;

const log = createLog("permissions");
/** macOS reports the screen as denied before anyone has asked, so the page remembers asking. */
const asked = new Set<GrantKind>();
let reading = 0;
let watch = 0;

export async function refreshPermissions(): Promise<void> {
  paintPermissionsAbout();
  const mine = ++reading;
  const grants = await readGrants();
  if (mine !== reading) return;
  const focusedId = document.activeElement?.id ?? "";
  const rows = SettingsNav.PERMISSIONS.filter(({ row }) => row).map((it) => makeRow(it, grants));
  byId("permission-list").replaceChildren(...rows);
  if (focusedId.startsWith("grant-")) document.getElementById(focusedId)?.focus();
}

function paintPermissionsAbout(): void {
  const list = byId("permission-about");
  if (list.childElementCount > 0) return;
  for (const { label, about } of SettingsNav.PERMISSIONS) {
    list.append(make(document, "dt", {}, label), make(document, "dd", {}, about));
  }
}

function makeRow({ kind, label, line }: Permission, grants: Grants | null): HTMLElement {
  const status = grants?.[kind];
  const { word, tone, action, hint } = SettingsNav.permissionState(status, {
    kind,
    asked: asked.has(kind),
  });
  const lines = [line, hint].filter(Boolean).map((text) => make(document, "small", {}, text));
  const row = make(
    document,
    "div",
    { class: "ot-row", "data-grant": kind },
    make(document, "div", {}, make(document, "b", { id: `grant-${kind}-label` }, label), ...lines),
    make(document, "span", { class: "set-state", "data-tone": tone }, word),
  );
  if (!action) return row;
  const attributes = {
    class: "ot-btn",
    id: `grant-${kind}`,
    "aria-describedby": `grant-${kind}-label`,
  };
  const button = make(document, "button", attributes, SettingsNav.permissionButtonLabel(action));
  button.addEventListener("click", () => {
    if (button.ariaBusy) return;
    button.ariaBusy = "true"; // not disabled, which would lose the focus
    void act(kind, action, status);
  });
  row.append(button);
  return row;
}

async function act(kind: GrantKind, action: "request" | "open", before?: string): Promise<void> {
  const { ov } = window;
  if (action === "request") asked.add(kind);
  const call = action === "request" ? ov.permRequest(kind) : ov.permOpenSettings(kind);
  await call.catch((error: unknown) => log.warn(`${action} failed:`, error));
  await refreshPermissions();
  await watchPermission(kind, before);
}

/** Notices a grant that is changed in the system's settings while this page stays shown. */
async function watchPermission(kind: GrantKind, before?: string): Promise<void> {
  const mine = ++watch;
  for (let waited = 0; waited < WATCH_FOR_MS; waited += WATCH_EVERY_MS) {
    await new Promise((resolve) => window.setTimeout(resolve, WATCH_EVERY_MS));
    if (mine !== watch || byId("page-permissions").hidden) return;
    const grants = await readGrants();
    if (grants && grants[kind] !== before) return refreshPermissions();
  }
}

function readGrants(): Promise<Grants | null> {
  return window.ov.permStatus().catch((error: unknown) => {
    log.warn("status failed:", error);
    return null;
  });
}
