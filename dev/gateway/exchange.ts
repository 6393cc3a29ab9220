/**
 * NAME     exchange: one request to the gateway and its response
 * PURPOSE  Routes read validated fields and throw refusals, without handling HTTP themselves.
 * SCOPE    Exchange and Fields, used by every route.
 */
import { randomUUID } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { Refused } from "./refusals.ts";

const MAX_BODY_BYTES = 24 * 1024 * 1024;
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export class Exchange {
  readonly method: string;
  readonly url: URL;
  readonly id = randomUUID();
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  /** Aborts when the client disconnects. */
  readonly gone: AbortSignal;

  constructor(request: IncomingMessage, response: ServerResponse, origin: string) {
    this.request = request;
    this.response = response;
    this.method = request.method ?? "GET";
    this.url = new URL(`${origin}/${(request.url ?? "/").replace(/^\/+/, "")}`);
    const gone = new AbortController();
    this.gone = gone.signal;
    response.on("close", () => {
      if (!response.writableFinished) gone.abort();
    });
    response.setHeader("x-request-id", this.id);
  }

  header(name: string): string {
    const value = this.request.headers[name];
    return typeof value === "string" ? value : "";
  }

  async bytes(): Promise<Buffer> {
    const chunks: Buffer[] = [];
    let length = 0;
    for await (const chunk of this.request) {
      if (!Buffer.isBuffer(chunk)) continue;
      length += chunk.length;
      if (length > MAX_BODY_BYTES) throw new Refused("payload_too_large");
      chunks.push(chunk);
    }
    return Buffer.concat(chunks);
  }

  async fields(): Promise<Fields> {
    return new Fields(await this.record());
  }

  /** The JSON body as it is. */
  async record(): Promise<UnknownRecord> {
    if (!this.header("content-type").startsWith("application/json")) {
      throw new Refused("unsupported_media_type");
    }
    const record = parseRecord((await this.bytes()).toString());
    if (!record) throw new Refused("invalid_json");
    return record;
  }

  /** Reads a form-encoded body. */
  async form(): Promise<Fields> {
    const sent = new URLSearchParams((await this.bytes()).toString());
    return new Fields(Object.fromEntries(sent));
  }

  get query(): Fields {
    return new Fields(Object.fromEntries(this.url.searchParams));
  }

  json(body: unknown, status = 200): void {
    this.response.writeHead(status, { "content-type": "application/json" });
    this.response.end(JSON.stringify(body));
  }

  page(html: string, status = 200): void {
    this.response.writeHead(status, {
      "content-type": "text/html; charset=utf-8",
      "cache-control": "no-store",
      "referrer-policy": "no-referrer",
    });
    this.response.end(html);
  }

  nothing(): void {
    this.response.writeHead(204).end();
  }

  refuse(refused: Refused): void {
    if (this.response.headersSent) return void this.response.destroy();
    const { retry_after: wait } = refused.envelope;
    if (wait !== undefined) this.response.setHeader("retry-after", String(wait));
    this.json({ request_id: this.id, ...refused.envelope }, refused.status);
  }
}

/** An untrusted record. Reading a missing or invalid field refuses the request, with the reason. */
export class Fields {
  readonly #record: ReadonlyMap<string, unknown>;

  constructor(record: unknown) {
    if (!isRecord(record)) throw new Refused("invalid_request", { problems: ["not a record"] });
    this.#record = new Map(Object.entries(record));
  }

  get(name: string): unknown {
    return this.#record.get(name) ?? undefined;
  }

  text(name: string): string {
    const value = this.get(name);
    return typeof value === "string" && value ? value : this.#wrong(name, "a text");
  }

  textOr<T>(name: string, otherwise: T): string | T {
    const value = this.get(name);
    return typeof value === "string" ? value : otherwise;
  }

  uuid(name: string): string {
    const value = this.get(name);
    return typeof value === "string" && UUID.test(value) ? value : this.#wrong(name, "a UUID");
  }

  number(name: string): number {
    const value = this.get(name);
    const isNumber = typeof value === "number" && Number.isFinite(value) && value >= 0;
    return isNumber ? value : this.#wrong(name, "a number from 0");
  }

  oneOf<const T extends string>(name: string, values: readonly T[]): T {
    const value = values.find((it) => it === this.get(name));
    return value ?? this.#wrong(name, `one of ${values.join(", ")}`);
  }

  record(name: string): Record<string, unknown> {
    const value = this.get(name);
    return isRecord(value) ? value : this.#wrong(name, "a record");
  }

  recordOr(name: string): Fields {
    const value = this.get(name);
    return new Fields(isRecord(value) ? value : {});
  }

  /** Returns an empty list if the field is missing or not a list. */
  list(name: string): unknown[] {
    const value = this.get(name);
    return Array.isArray(value) ? value : [];
  }

  toText(): string {
    return JSON.stringify(Object.fromEntries(this.#record));
  }

  #wrong(name: string, wanted: string): never {
    throw new Refused("invalid_request", { problems: [`${name} is not ${wanted}`] });
  }
}
