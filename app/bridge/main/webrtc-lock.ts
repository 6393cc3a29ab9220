/**
 * NAME     webrtc-lock: removes WebRTC from the bridge's isolated world
 * PURPOSE  WebRTC would expose the computer's IP addresses. Microphone and system audio do not need
 *          it.
 * SCOPE    lockWebRtc, the main bridge's first step
 * NOTES    The page's world is covered by the address policy of the main process.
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
    // The property is already defined, but it must still not yield a constructor.
    Reflect.deleteProperty(world, name);
    define(world, name, true);
  }
}

function define(world: object, name: string, configurable: boolean): boolean {
  return Reflect.defineProperty(world, name, { value: undefined, writable: false, configurable });
}
