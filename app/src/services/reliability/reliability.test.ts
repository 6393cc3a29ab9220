/*
 * Checks the reliability helpers against made-up devices, sound states and proxy values, with
 * injected functions that record their calls or fail on purpose. Arrays collect what was started,
 * shown, copied or logged, so a test can check side effects as well as the returned result. Calls
 * without a settings argument expect the feature to be on.
 */
import { expect, test } from "vitest";
import {
  detectCorporateProxy,
  handleDeviceChange,
  pickMicFallback,
  routeSpeakerFallback,
  warnCorporateProxy,
} from "./index.ts";

const mics = (...ids: string[]) => ids.map((deviceId) => ({ deviceId, kind: "audioinput" }));
/**
 * Switches off one feature and leaves the others unset.
 */
const off = (name: string) => ({ reliability: { [name]: false } });

test.each([
  { said: "a real device before the default", have: mics("default", "", "mic-A"), to: "mic-A" },
  { said: "the default when nothing else is left", have: mics("default"), to: "default" },
  { said: "nothing while the chosen one is there", have: mics("other", "gone"), to: undefined },
  {
    said: "never a speaker",
    have: [{ deviceId: "speaker", kind: "audiooutput" }],
    to: undefined,
  },
])("the microphone falls back to $said", ({ have, to }) => {
  // Switching off an unrelated feature must not stop the microphone fallback.
  const decision = pickMicFallback("gone", have, off("mutedSpeaker"));
  expect(decision.needsSwitch ? decision.fallbackDeviceId : undefined).toBe(to);
  expect(pickMicFallback("gone", have, off("micFailover")).needsSwitch).toBe(false);
});

test("restarts capture on the fallback and then notifies the user", async () => {
  const started: string[] = [];
  const notices: string[] = [];
  const io = {
    enumerate: async () => mics("mic-B"),
    startStream: async (id: string) => void started.push(id),
    onNotice: (text: string) => void notices.push(text),
  };
  const state = { selectedDeviceId: "gone" };
  const to = { needsSwitch: true, fallbackDeviceId: "mic-B" };
  expect(await handleDeviceChange(state, io)).toEqual({ ...to, restarted: true });
  // Only the restart is replaced, so this call still shares the `notices` array with the first
  // one.
  const busy = { ...io, startStream: () => Promise.reject(new Error("busy")) };
  expect(await handleDeviceChange(state, busy)).toEqual({
    ...to,
    restarted: false,
    reason: "restart-failed",
    detail: "busy",
  });
  const blind = { enumerate: () => Promise.reject(new Error("no access")) };
  expect(await handleDeviceChange(state, blind)).toMatchObject({ reason: "enumerate-failed" });
  // Three calls leave one start and one notice, both from the first. A failed restart or device
  // listing must not tell the user that the microphone was switched.
  expect([started.length, notices.length]).toEqual([1, 1]);
});

test.each([
  { sound: { muted: true }, routed: "clipboard" },
  { sound: { wearing: false }, routed: "clipboard" },
  { sound: { muted: false }, routed: "speaker" },
])("an answer to $sound goes to the $routed", ({ sound, routed }) => {
  const copied: string[] = [];
  const deps = {
    clipboardWrite: (text: string) => void copied.push(text),
    // The rejection must be absorbed by `bestEffort`; unhandled, it would make Vitest fail the
    // run.
    sendNotice: () => Promise.reject(new Error("no window")),
  };
  expect(routeSpeakerFallback("42", sound, deps)).toEqual({ routed });
  expect(copied).toEqual(routed === "clipboard" ? ["42"] : []);
  // With the feature off, even a muted answer goes to the speaker.
  expect(routeSpeakerFallback("42", sound, deps, off("mutedSpeaker"))).toMatchObject({
    routed: "speaker",
  });
});

// The scheme is compared in lower case, so "Negotiate" counts. A rule counts as a script if ".pac"
// ends it or precedes "?", or if the whole word "pac" appears along with a web address.
// "pack.corp" meets neither condition.
test.each([
  { proxy: { isProxy: true, scheme: "Negotiate" }, kind: "ntlm" },
  { proxy: { scheme: "basic" }, kind: undefined },
  { proxy: { mode: "pac_script", pacUrl: "http://wpad/x" }, kind: "pac" },
  { proxy: "http://wpad.corp/proxy.PAC?x=1", kind: "pac" },
  { proxy: "script http://wpad.corp/pac", kind: "pac" },
  { proxy: "PROXY pack.corp:8080", kind: undefined },
  { proxy: "DIRECT", kind: undefined },
  { proxy: null, kind: undefined },
])("detects $proxy as a corporate proxy of kind $kind", ({ proxy, kind }) => {
  const finding = detectCorporateProxy(proxy);
  expect(finding.detected ? finding.kind : undefined).toBe(kind);
  expect(detectCorporateProxy(proxy, off("pacDetect")).detected).toBe(false);
});

test("announces each kind of proxy once, even if the notice fails", () => {
  const trail: unknown[] = [];
  const deps = {
    sendNotice() {
      throw new Error("no window");
    },
    telemetry: { breadcrumb: (...crumb: unknown[]) => void trail.push(crumb) },
    state: { warned: new Set<string>() },
  };
  // Both calls below share `deps.state`, which is what silences the second.
  const finding = detectCorporateProxy({ scheme: "ntlm" });
  expect(warnCorporateProxy(finding, deps)).toMatchObject({ warned: true, kind: "ntlm" });
  expect(warnCorporateProxy(finding, deps)).toEqual({ warned: false, reason: "already-warned" });
  // The single breadcrumb shows that the throwing notice didn't stop telemetry and that the repeat
  // logged nothing.
  expect(trail).toEqual([["reliability", "corporate-proxy", { kind: "ntlm" }]]);
});
