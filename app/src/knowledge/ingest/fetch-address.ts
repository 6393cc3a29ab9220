/**
 * NAME     fetch-address: the text of one web page or document on the public internet
 * PURPOSE  The user can drop any address, so the allow-list of hosts does not apply. Instead, every connection goes to
 *          an address that was checked, on each redirect again.
 * SCOPE    fetchAddress, for dropped addresses
 * NOTES    The connection never looks the name up by itself: a second lookup could lead into the local network.
 */
import { isUtf8 } from "node:buffer";
import dns, { type LookupAddress } from "node:dns";
import http, { type IncomingMessage, type RequestOptions } from "node:http";
import https from "node:https";
import { isIP, type LookupFunction } from "node:net";
import { DIRECT, routesTo } from "#main/services/security/system-proxy.ts";
import { systemRoute } from "#main/services/security/system-route.ts";
import { attempt } from "#main/shared/errors.ts";
import { isPublicAddress } from "../gates/public-address.ts";
import { decodeText } from "../folder-read/text-checks.ts";
import { stripHtml } from "./html-text.ts";

/** The longest silence of a server. */
const URL_FETCH_TIMEOUT_MS = 15_000;
export const URL_FETCH_MAX_BYTES = 5 * 1024 * 1024;
export const MAX_REDIRECTS = 5;
/** A page names its encoding this early. */
const HEAD_BYTES = 1024;
const ALLOWED_URL_PROTOCOLS: ReadonlySet<string> = new Set(["http:", "https:"]);

const LOCAL_NAME = /^(?:localhost)?$|\.(?:localhost|local|internal)$/;
const HEADERS = {
  "user-agent": "Ottervale",
  accept: "text/html,text/plain,text/*;q=0.9,*/*;q=0.5",
  "accept-encoding": "identity",
};

export interface FetchOptions {
  timeoutMs?: number;
}

/** Rejects with one of the short reasons that the page explains, such as "blocked-host". */
export async function fetchAddress(
  address: string,
  { timeoutMs = URL_FETCH_TIMEOUT_MS }: FetchOptions = {},
): Promise<string> {
  let url = parse(address, undefined, "bad-url");
  for (let redirects = 0; ; redirects += 1) {
    const checked = await checkHost(url.hostname);
    const [route = DIRECT] = await routesTo(url.href);
    const connection = route === DIRECT ? directly(checked) : throughProxy(url, checked);
    const response = await get(url, connection, timeoutMs);
    const { statusCode: status = 0, headers } = response;
    if (status >= 300 && status < 400 && headers.location !== undefined) {
      response.destroy();
      if (redirects === MAX_REDIRECTS) throw new Error("too-many-redirects");
      url = parse(headers.location, url, "bad-redirect");
    } else if (status < 200 || status >= 300) {
      response.destroy();
      throw new Error(`http-${status}`);
    } else return toText(await readBody(response), headers["content-type"]?.toLowerCase() ?? "");
  }
}

function parse(address: string, base: URL | undefined, failure: string): URL {
  if (!URL.canParse(address, base?.href)) throw new Error(failure);
  const url = new URL(address, base);
  if (!ALLOWED_URL_PROTOCOLS.has(url.protocol)) throw new Error(`bad-protocol:${url.protocol}`);
  return url;
}

/** Returns the host's addresses, all of which are public. */
async function checkHost(hostname: string): Promise<LookupAddress[]> {
  const host = hostname.toLowerCase().replace(/^\[|\]$/g, "");
  if (LOCAL_NAME.test(host)) throw new Error("blocked-host");
  const family = isIP(host);
  const addresses = family ? [{ address: host, family }] : await lookUp(host);
  if (!addresses.length || !addresses.every(({ address }) => isPublicAddress(address))) {
    throw new Error("blocked-host");
  }
  return addresses;
}

async function lookUp(host: string): Promise<LookupAddress[]> {
  try {
    return await dns.promises.lookup(host, { all: true, verbatim: true });
  } catch {
    throw new Error("dns-failed");
  }
}

function directly(checked: LookupAddress[]): RequestOptions {
  // Without an agent of its own, the request could reuse a connection that was never checked.
  return { agent: false, lookup: answerFrom(checked) };
}

/** The proxy is given no name to look up, but an address that was checked. Some can't reach IPv6. */
function throughProxy({ host }: URL, checked: LookupAddress[]): RequestOptions {
  const [first] = checked.toSorted((a, b) => a.family - b.family);
  return { agent: systemRoute, hostname: first?.address, headers: { ...HEADERS, host } };
}

function get(url: URL, connection: RequestOptions, timeoutMs: number): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const { request } = url.protocol === "https:" ? https : http;
    const options = { headers: HEADERS, timeout: timeoutMs, ...connection };
    let response: IncomingMessage | null = null;
    const asked = request(url, options, (answer) => resolve((response = answer)));
    asked.on("timeout", () => (response ?? asked).destroy(new Error("timeout")));
    asked.on("error", reject);
    asked.end();
  });
}

/** Resolves a name to addresses that are known already. */
function answerFrom(checked: LookupAddress[]): LookupFunction {
  return (_host, { all, family }, callback) => {
    const wanted = Number(String(family ?? 0).replace("IPv", ""));
    const fitting = checked.filter((one) => !wanted || one.family === wanted);
    const [first] = fitting;
    if (!first) callback(new Error("blocked-host"), "");
    else if (all) callback(null, fitting);
    else callback(null, first.address, first.family);
  };
}

async function readBody(response: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of response) {
    if (!Buffer.isBuffer(part)) continue;
    size += part.length;
    if (size > URL_FETCH_MAX_BYTES) throw new Error("too-large"); // leaving the loop ends the connection
    parts.push(part);
  }
  return Buffer.concat(parts);
}

function toText(body: Buffer, type: string): string {
  const text = decodeAsDeclared(body, type) ?? decodeText(body);
  if (text === null) throw new Error("not-text");
  const isPage = type ? type.includes("html") : /<html[\s>]/i.test(text);
  return isPage ? stripHtml(text) : text;
}

/** Many older pages are not in Unicode, and say so. Returns null for any other document. */
function decodeAsDeclared(body: Buffer, type: string): string | null {
  if (isUtf8(body) || !/^$|^text\/|html/.test(type)) return null;
  const head = `${type}\n${body.toString("latin1", 0, HEAD_BYTES)}`;
  const charset = /\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1] ?? "utf-8";
  if (/^utf/i.test(charset)) return null;
  return attempt(() => new TextDecoder(charset).decode(body)) ?? null; // fails for an unknown name
}
