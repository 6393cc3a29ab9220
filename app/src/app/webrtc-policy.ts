/**
 * NAME     webrtc-policy: stops pages from learning the computer's IP addresses
 * PURPOSE  WebRTC would expose the local and public address, and the app does not use it.
 * SCOPE    installWebRtcPolicy, before the first window exists
 * NOTES    The bridges also remove the WebRTC constructors in their own world
 *          (bridge/main/webrtc-lock.ts).
 */
import { attempt } from "#main/shared/errors.ts";
import type { PageContents, ShellApp } from "#main/shell/contract.ts";

/** Allows UDP only through a proxy, so that no ICE candidate carries an address. */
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

/** Returns whether the policy was applied. A page that rejects it is not allowed to load. */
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
