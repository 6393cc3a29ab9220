/**
 * NAME     channels: `ipcMain` of the development shell
 * PURPOSE  takes what pages ask and tell to the handlers of the main process
 * SCOPE    Channels; pages hand in what their bridge sent, together with the frame the browser named
 */
import { EventEmitter } from "node:events";
import type { Asked, MainChannels, Told } from "#main/shell/contract.ts";

type Handler = (event: Asked, ...args: unknown[]) => unknown;
type Listener = (event: Told, ...args: unknown[]) => void;

export class Channels implements MainChannels {
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new EventEmitter().setMaxListeners(0);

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
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...args);
  }
  tell(event: Asked, channel: string, args: unknown[]): void {
    this.#listeners.emit(`told ${channel}`, { ...event, returnValue: undefined }, ...args);
  }
}
