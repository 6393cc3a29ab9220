/**
 * NAME     wire: builds Core
 * PURPOSE  The always-present services start in one explicit order, each from those before it.
 * SCOPE    buildCore, for `boot`. prepare.ts runs before it.
 * NOTES    The account is settled here, before any feature can touch an account's folder.
 */
import type { FirstWindow } from "#main/overlay/fleet/first-window.ts";
import { prepareAccount, wireAccount } from "../account/wire.ts";
import { wireNetwork } from "../host/wire-network.ts";
import { wireModels } from "../models/wire.ts";
import { wireOverlays } from "../overlay/wire.ts";
import type { Root } from "../root.ts";
import { wireScreen } from "../screen/wire.ts";
import { announceSavedData, wireSettings } from "../settings/wire.ts";
import { wireWindow } from "../window/wire.ts";
import type { Core } from "./contract.ts";

export function buildCore(root: Root, firstWindow: FirstWindow | null): Core {
  prepareAccount(root);
  const base = { ...root, ...wireSettings(root) };
  const screen = wireScreen(base);
  const issuedPaths = wireNetwork({ ...base, screen });
  const surfaces = wireOverlays({ ...base, screen, firstWindow });
  const account = wireAccount({ ...base, ...surfaces });
  const models = wireModels({ ...base, account });
  const window = wireWindow({ ...base, ...surfaces, screen, account });
  const core = { ...base, ...surfaces, screen, issuedPaths, account, models, window };
  announceSavedData(core);
  return core;
}
