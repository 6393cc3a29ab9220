/**
 * NAME     channels: Electron's `ipcMain` in the development shell
 * PURPOSE  Dispatches messages from pages to the main process's handlers and listeners.
 * SCOPE    Exports Channels. A page passes in each message with the sender frame that the browser identified.
 */
import { EventEmitter } from "node:events";
import type { Asked, MainChannels, Told } from "#main/shell/contract.ts";

type Handler = (event: Asked, ...args: unknown[]) => unknown;
type Listener = (event: Told, ...args: unknown[]) => void;

export class Channels implements MainChannels {
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new EventEmitter().setMaxListeners(0);
  #held: Promise<unknown> | null = null;

  /** Until then, pages are not heard. */
  holdUntil(over: Promise<unknown>): void {
    const held = over.finally(() => {
      if (this.#held === held) this.#held = null;
    });
    this.#held = held;
  }

  handle(channel: string, listener: Handler): void {
    if (this.#handlers.has(channel))
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.#handlers.set(channel, listener);
  }
  removeHandler(channel: string): void {
    this.#handlers.delete(channel);
  }
  on(channel: string, listener: Listener): this {
    this.#listeners.on(`told ${channel}`, listener);
    return this;
  }
  removeListener(channel: string, listener: Listener): this {
    this.#listeners.removeListener(`told ${channel}`, listener);
    return this;
  }

  async ask(event: Asked, channel: string, args: unknown[]): Promise<unknown> {
    if (this.#held) await this.#held;
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...args);
  }
  tell(event: Asked, channel: string, args: unknown[]): void {
    if (this.#held) return void this.#held.then(() => this.tell(event, channel, args));
    this.#listeners.emit(`told ${channel}`, { ...event, returnValue: undefined }, ...args);
  }
}
