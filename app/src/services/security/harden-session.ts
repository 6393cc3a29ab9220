/**
 * NAME     harden-session: restricts the permissions and network access of a browsing session
 * PURPOSE  A page gets only the permissions and addresses that it is meant to have.
 * SCOPE    hardenSession, called before the session loads anything. Use `network: "none"` for the app's own pages.
 * NOTES    A session that is not passed here keeps the shell's permissive defaults.
 */
import { pathToFileURL } from "node:url";
import { appRoot } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { CaptureSource, PageFrame, ShellSession } from "#main/shell/contract.ts";
import { isAllowedUrl, parseUrl } from "./egress.ts";

export interface SessionPosture {
  /** Permissions granted when a page asks ("media", "display-capture" …). */
  request?: readonly unknown[];
  /** Permissions reported as already granted. */
  check?: readonly unknown[];
  displayMedia?: ScreenShareAnswer;
  network?: "allow-list" | "none";
}

export interface SharedStreams<Frame> {
  video?: CaptureSource | Frame;
  audio?: "loopback";
}

export type ScreenShareAnswer = <Frame extends PageFrame>(
  request: { frame: Frame | null },
  answer: (streams: SharedStreams<Frame> | null) => void,
) => void;

/** Schemes that need no network. */
const LOCAL_SCHEMES = ["file:", "data:", "blob:"];
/**
 * The shell would download missing dictionaries from its vendor, bypassing all filters. System dictionaries need no
 * download.
 */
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

/** Windows would fetch such a file from that host and authenticate the user there. The app's own share is exempt. */
function isForeignShare({ protocol, host, pathname }: URL): boolean {
  if (protocol !== "file:") return false;
  return host ? host !== pathToFileURL(appRoot()).host : pathname.startsWith("//");
}

function names(list: readonly unknown[] = []): ReadonlySet<unknown> {
  return new Set(list.filter((name) => typeof name === "string"));
}
