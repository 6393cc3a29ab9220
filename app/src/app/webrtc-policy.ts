/**
 * NAME     webrtc-policy: keeps the computer's addresses from every page
 * PURPOSE  WebRTC would tell a page the local and public address; the app has no use for it
 * SCOPE    installWebRtcPolicy, before the first window exists
 * NOTES    the bridges also take WebRTC's constructors away in their own world (bridge/main/webrtc-lock.ts)
 */
import { attempt } from "#main/shared/errors.ts";
import type { PageContents, ShellApp } from "#main/shell/contract.ts";

/** No UDP but through a proxy, so no candidate carries an address. */
const WEBRTC_POLICY = "disable_non_proxied_udp";

type OnError = (error: unknown) => void;
type Contents = Pick<PageContents, "setWebRTCIPHandlingPolicy" | "close"> & {
  on(event: "will-navigate", listener: (event: { preventDefault(): void }) => void): unknown;
};

export function installWebRtcPolicy(app: Pick<ShellApp, "on">, onError?: OnError): void {
  app.on("web-contents-created", (_event, contents) => {
    applyWebRtcPolicy(contents, onError);
  });
}

/** A page that refuses the policy never loads anything. Answers whether the policy took. */
export function applyWebRtcPolicy(contents: Contents, onError?: OnError): boolean {
  try {
    contents.setWebRTCIPHandlingPolicy(WEBRTC_POLICY);
    return true;
  } catch (error) {
    attempt(() => contents.on("will-navigate", (event) => event.preventDefault()));
    attempt(() => contents.close());
    attempt(() => onError?.(error));
    return false;
  }
}
