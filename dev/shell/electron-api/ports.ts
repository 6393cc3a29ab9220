/**
 * NAME     ports: Electron's `MessageChannelMain` in the development shell
 * PURPOSE  Lets a job talk to its page over a dedicated channel.
 * SCOPE    Exports DevMessageChannel and DevMessagePort. A port that was transferred to a page relays through that page's bridge.
 * NOTES    Messages are queued until the receiving port has started, as in Electron.
 */
import { EventEmitter } from "node:events";
import type { MessageEnd } from "#main/shell/contract.ts";

export interface PagePort {
  post(value: unknown): void;
  close(): void;
}

export class DevMessagePort extends EventEmitter implements MessageEnd {
  #other: DevMessagePort | null = null;
  /** Set once this port has been transferred to a page. */
  #far: PagePort | null = null;
  #started = false;
  #closed = false;
  #waiting: unknown[] = [];

  join(other: DevMessagePort): void {
    this.#other = other;
  }
  postMessage(message: unknown): void {
    if (!this.#closed) this.#other?.take(message);
  }
  start(): void {
    this.#started = true;
    for (const data of this.#waiting.splice(0)) setImmediate(() => this.emit("message", { data }));
  }
  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#far?.close();
    this.#other?.close();
    setImmediate(() => this.emit("close"));
  }

  /** Transfers this port to a page, and forwards the queued messages. */
  moveToPage(far: PagePort): void {
    this.#far = far;
    for (const message of this.#waiting.splice(0)) far.post(message);
  }
  take(message: unknown): void {
    if (this.#far) this.#far.post(message);
    else if (this.#started) setImmediate(() => this.emit("message", { data: message }));
    else this.#waiting.push(message);
  }
}

export class DevMessageChannel {
  readonly port1 = new DevMessagePort();
  readonly port2 = new DevMessagePort();
  constructor() {
    this.port1.join(this.port2);
    this.port2.join(this.port1);
  }
}
