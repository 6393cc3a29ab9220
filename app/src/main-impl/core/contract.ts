/**
 * NAME     contract: Core, the services that every feature can rely on
 * PURPOSE  They are built before any feature and are never absent, so no wire declares or checks them.
 * SCOPE    Types only. The operating system is reached through `platform()`, which is set up before Core.
 */
import type { NotchHelper } from "#main/notch/notch-helper/index.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import type { Account } from "../account/contract.ts";
import type { Models } from "../models/contract.ts";
import type { Cards, Overlays } from "../overlay/contract.ts";
import type { Root } from "../root.ts";
import type { Screen } from "../screen/contract.ts";
import type { SavedData } from "../settings/contract.ts";
import type { MainWindow } from "../window/contract.ts";
import type { Subscribe } from "./events.ts";

export interface Core extends Root, SavedData {
  readonly screen: Screen;
  readonly overlays: Overlays;
  readonly cards: Cards;
  /** The client of the notch (macOS) or the taskbar panel (Windows). The `home` feature starts and stops it. */
  readonly notchHelper: NotchHelper;
  /** The user closed the panel's typing box without asking anything. */
  readonly onNotchBoxClosed: Subscribe;
  readonly account: Account;
  readonly models: Models;
  readonly window: MainWindow;
  /** Files that the user picked or dropped. A page may ask to read no others. */
  readonly issuedPaths: IssuedPaths;
}

/** The root plus the named members of Core, for code that runs while Core is still being built. */
export type RootWith<Name extends keyof Core> = Root & Pick<Core, Name>;
