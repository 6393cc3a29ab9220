/**
 * NAME     harden-session: one posture for every browsing session the app makes
 * PURPOSE  a page gets only the permissions and the addresses it was meant to have, whatever it asks for
 * SCOPE    hardenSession, called on a session before it loads anything; `network: "none"` for pages of the app alone
 * NOTES    a session never passed here keeps the shell's permissive defaults
 */
import { pathToFileURL } from "node:url";
import { appRoot } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { CaptureSource, PageFrame, ShellSession } from "#main/shell/contract.ts";
import { isAllowedUrl, parseUrl } from "./egress.ts";

export interface SessionPosture {
  /** Permissions granted when a page asks ("media", "display-capture" …). */
  request?: readonly unknown[];
  /** Permissions that count as standing. */
  check?: readonly unknown[];
  displayMedia?: ScreenShareAnswer;
  network?: "allow-list" | "none";
}

export type ScreenShareAnswer = (
  request: { frame: PageFrame | null },
  answer: (streams: { video?: CaptureSource; audio?: "loopback" } | null) => void,
) => void;

/** What a page holds already: its own files, pictures written out in full and sounds it has made. */
const LOCAL_SCHEMES = ["file:", "data:", "blob:"];
/** The shell fetches missing dictionaries from its engine's maker, past every filter; the system's own need none. */
const NO_DICTIONARIES = "https://dictionaries.invalid/";
const NETWORK_SCHEMES = ["http:", "https:", "ws:", "wss:"];

const hardenedSessions = new WeakSet<object>();

export function hardenSession(
  session: ShellSession,
  { request, check, displayMedia, network = "allow-list" }: SessionPosture = {},
): ShellSession {
  if (typeof session?.setPermissionRequestHandler !== "function") {
    throw new TypeError("hardenSession needs a session");
  }
  const granted = names(request);
  const standing = names(check);
  session.setPermissionRequestHandler((_page, name, answer) => answer(granted.has(name)));
  session.setPermissionCheckHandler((_page, name) => standing.has(name));
  session.setDisplayMediaRequestHandler(displayMedia ?? ((_request, answer) => answer(null)));
  session.setDevicePermissionHandler?.(() => false);
  session.setSpellCheckerDictionaryDownloadURL(NO_DICTIONARIES);
  if (network === "none") filterRequests(session, (url) => !NETWORK_SCHEMES.includes(url.protocol));
  else installEgressFilter(session);
  if (!hardened(session)) session.on("will-download", (event) => event.preventDefault());
  hardenedSessions.add(session);
  return session;
}

export function hardened(session: object): boolean {
  return hardenedSessions.has(session);
}

export function installEgressFilter(session: ShellSession): void {
  filterRequests(session, (url) => {
    if (url.protocol === "devtools:") return !isRealPackaged();
    return LOCAL_SCHEMES.includes(url.protocol) || isAllowedUrl(url);
  });
}

function filterRequests(session: ShellSession, passes: (url: URL) => boolean): void {
  session.webRequest.onBeforeRequest((details, go) => {
    const url = parseUrl(details.url);
    go({ cancel: !url || isForeignShare(url) || !passes(url) });
  });
}

/** Windows fetches such a file from that host, and signs the user in there. The app itself may be installed on a share. */
function isForeignShare({ protocol, host, pathname }: URL): boolean {
  if (protocol !== "file:") return false;
  return host ? host !== pathToFileURL(appRoot()).host : pathname.startsWith("//");
}

function names(list: readonly unknown[] = []): ReadonlySet<unknown> {
  return new Set(list.filter((name) => typeof name === "string"));
}
