/**
 * NAME     host: what the parts of one development shell share
 * PURPOSE  one browser, one desktop, one list of windows
 * SCOPE    Host, handed to each part; createHost
 */
import type { Browser } from "./browser.ts";
import type { DesktopPort } from "./desktop-port.ts";
import type { Channels } from "./electron-api/channels.ts";
import type { Page } from "./electron-api/page.ts";
import type { ShellWindowOver } from "./electron-api/window.ts";

export interface Host {
  readonly browser: Browser;
  readonly desktop: DesktopPort;
  readonly channels: Channels;
  /** What pages may read: the built app, and the folder of each page that is loaded. */
  readonly pageFolders: Set<string>;
  /** Named in preload scripts as `process.platform`. */
  readonly platform: string;
  readonly windows: Set<ShellWindowOver>;
  readonly pages: Map<string, Page>;
  /** From the back to the front, in each band. */
  stack: ShellWindowOver[];
  focused: ShellWindowOver | null;
  log(line: string): void;
  /** A page was made, before it loads anything. */
  created(page: Page): void;
  /** A window has gone. */
  closed(): void;
}
