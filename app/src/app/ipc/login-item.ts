/**
 * NAME     login-item: whether the app opens when the user logs in
 * PURPOSE  The switch reflects the system's state, since the user can also change it there.
 * SCOPE    registerLoginItemIpc
 */
import type { LoginItem } from "#bridge/types/host.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { ShellApp } from "#main/shell/contract.ts";
import type { ChannelRegistry, SenderCheck } from "../channel-registry.ts";

const LOGIN_ITEMS_PANE = "x-apple.systempreferences:com.apple.LoginItems-Settings.extension";
const STATUSES = ["enabled", "requires-approval", "not-registered", "not-found"];

export function registerLoginItemIpc(deps: {
  channels: ChannelRegistry;
  isTrusted: SenderCheck;
  app: Pick<ShellApp, "getLoginItemSettings" | "setLoginItemSettings">;
  /** False in a development run, where a login item would launch the bare runtime. */
  packaged: boolean;
  openAddress: (address: string) => Promise<unknown>;
}): void {
  const { channels, isTrusted, app, packaged } = deps;
  const read = () =>
    packaged
      ? readLoginItem(attempt(() => app.getLoginItemSettings()))
      : ({ available: false, on: false, status: "dev" } as const);
  channels.handle("host:login-item", isTrusted, read, null);
  channels.handle(
    "host:login-item:set",
    isTrusted,
    (_event, on) => {
      if (packaged) attempt(() => app.setLoginItemSettings({ openAtLogin: on === true }));
      return read();
    },
    null,
  );
  channels.handle(
    "host:login-item:open",
    isTrusted,
    async (): Promise<{ ok: true }> => {
      await deps.openAddress(LOGIN_ITEMS_PANE).catch(() => undefined);
      return { ok: true };
    },
    null,
  );
}

function readLoginItem(item: unknown): LoginItem {
  const available = true;
  if (!isRecord(item)) return { available, on: false, status: "not-registered" };
  const { status, openAtLogin, executableWillLaunchAtLogin: willLaunch } = item;
  // On Windows this also reflects the Task Manager's start-up switch.
  const launches = typeof willLaunch === "boolean" ? willLaunch : openAtLogin === true;
  const word = STATUSES.find((one) => one === status) ?? (launches ? "enabled" : "not-registered");
  if (word === "enabled") return { available, on: true, status: word };
  return {
    available,
    on: false,
    status: word === "requires-approval" ? word : "not-registered",
  };
}
