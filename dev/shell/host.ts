/**
 * NAME     host: the state that the parts of one development shell share
 * PURPOSE  There is one browser, one desktop and one list of windows.
 * SCOPE    Exports the Host type.
 */
import type { EventEmitter } from "node:events";
import type { Browser } from "./browser.ts";
import type { DesktopPort } from "./desktop-port.ts";
import type { Channels } from "./electron-api/channels.ts";
import type { Page } from "./electron-api/page.ts";
import type { DevWindow } from "./electron-api/window.ts";
import type { Microphone } from "./microphone.ts";

export interface Host {
  readonly browser: Browser;
  readonly desktop: DesktopPort;
  readonly microphone: Microphone;
  readonly channels: Channels;
  /** Emits what the main process pushes to its pages, by channel. */
  readonly pushes: EventEmitter;
  /** The folders that pages may read: the built app, and the folder of each loaded page. */
  readonly pageFolders: Set<string>;
  /** What preload scripts see as `process.platform`. */
  readonly platform: string;
  readonly windows: Set<DevWindow>;
  readonly pages: Map<string, Page>;
  /** Windows from back to front, within each level. */
  stack: DevWindow[];
  focused: DevWindow | null;
  /** On a Mac, the app stays in front until another one comes forward, even if it has no focused window. */
  isInFront: boolean;
  /** Brings a Mac's app to the front. */
  comeForward(): void;
  log(line: string): void;
  /** Called when a page is created, before it loads anything. */
  created(page: Page): void;
  /** Called when a window has closed. */
  closed(): void;
}
