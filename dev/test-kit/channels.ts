/**
 * NAME     channels: the main process's channels, without a page
 * PURPOSE  A test can call a registered channel as any page.
 * SCOPE    createTestChannels, for tests of `register…Ipc` functions
 */
import type { MessageChannel, RequestChannel } from "#bridge/channels.ts";
import {
  type ChannelRegistry,
  createChannelRegistry,
  type PageEvent,
  type SenderCheck,
} from "#main/app/channel-registry.ts";
import type { PageFrame } from "#main/shell/contract.ts";

type Page = "main" | "overlay" | "panel" | "studio" | "foreign";

/** Arguments are unchecked, because a page might send anything. */
interface TestPage {
  /** Resolves to the page's response. Rejects if the channel is not registered. */
  ask(channel: RequestChannel, ...args: unknown[]): Promise<unknown>;
  tell(channel: MessageChannel, ...args: unknown[]): void;
  /** Messages pushed directly to this page through `event.sender`. */
  readonly heard: { channel: string; payload: unknown }[];
}

/** Calls as the main window, unless another page is named. */
export interface TestChannels extends TestPage {
  readonly registry: ChannelRegistry;
  /** The sender checks that the composition root provides. */
  readonly fromTrustedFrame: SenderCheck;
  readonly fromTrustedAppFrame: SenderCheck;
  from(page: Page): SenderCheck;
  as(page: Page): TestPage;
}

export function createTestChannels(): TestChannels {
  type Listener = (event: PageEvent, ...args: unknown[]) => unknown;
  const handlers = new Map<string, Listener>();
  const listeners = new Map<string, Listener>();
  const registry = createChannelRegistry({
    ipcMain: {
      handle(channel, listener) {
        if (handlers.has(channel)) throw new Error(`${channel} has a handler already`);
        handlers.set(channel, listener);
      },
      on: (channel, listener) => listeners.set(channel, listener),
    },
    onFault(_channel, error) {
      throw error;
    },
  });

  const pages = new Map<Page, TestPage & { frame: PageFrame }>();
  const as = (name: Page) => {
    const known = pages.get(name);
    if (known) return known;
    const frame: PageFrame = { url: `app://${name}`, parent: null };
    const heard: TestPage["heard"] = [];
    const event: PageEvent = {
      senderFrame: frame,
      sender: {
        id: pages.size + 1,
        isDestroyed: () => false,
        send: (channel, payload) => void heard.push({ channel, payload }),
      },
    };
    const page = {
      frame,
      heard,
      async ask(channel: string, ...args: unknown[]) {
        const handler = handlers.get(channel);
        if (!handler) throw new Error(`No handler registered for '${channel}'`);
        return handler(event, ...args);
      },
      tell: (channel: string, ...args: unknown[]) => void listeners.get(channel)?.(event, ...args),
    };
    pages.set(name, page);
    return page;
  };
  const from =
    (...names: Page[]): SenderCheck =>
    ({ senderFrame }) =>
      names.some((name) => as(name).frame === senderFrame);
  return {
    ...as("main"),
    registry,
    fromTrustedFrame: from("main"),
    fromTrustedAppFrame: from("main", "overlay"),
    from,
    as,
  };
}
