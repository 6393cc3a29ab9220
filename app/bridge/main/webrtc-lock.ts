/**
 * NAME     webrtc-lock: takes WebRTC away from the bridge's own world
 * PURPOSE  it would tell a page the computer's addresses; microphone and system sound do without it
 * SCOPE    lockWebRtc, the main bridge's first step
 * NOTES    the page's world is covered by the address policy of the main process
 */
export const WEBRTC_NAMES = [
  "RTCPeerConnection",
  "webkitRTCPeerConnection",
  "RTCDataChannel",
  "RTCIceCandidate",
  "RTCSessionDescription",
  "RTCRtpSender",
  "RTCRtpReceiver",
] as const;

export function lockWebRtc(world: object): void {
  for (const name of WEBRTC_NAMES) {
    if (define(world, name, false)) continue;
    // Somebody was here before: the name must still not yield a constructor.
    Reflect.deleteProperty(world, name);
    define(world, name, true);
  }
}

function define(world: object, name: string, configurable: boolean): boolean {
  return Reflect.defineProperty(world, name, { value: undefined, writable: false, configurable });
}
