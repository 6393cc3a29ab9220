import { afterEach, expect, test } from "vitest";
import { ORIGINS } from "#main/services/gateway/config.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import type { ShellApp, ShellSession } from "#main/shell/contract.ts";
import { installCertificatePinning, interceptionSeen } from "./certificate-errors.ts";
import { hardened, hardenSession, type ScreenShareAnswer } from "./harden-session.ts";

afterEach(() => setRealPackaged(null));

const gateway = ORIGINS.production.api;

test.each([
  { url: `${gateway}/v1`, list: true, none: false },
  { url: gateway.replace("https", "wss"), list: true, none: false },
  { url: "https://evil.test/pixel.gif", list: false, none: false },
  { url: "file:///app/index.html", list: true, none: true },
  { url: "file://evil.test/share/pixel.gif", list: false, none: false },
  { url: "file:////evil.test/share/pixel.gif", list: false, none: false },
  { url: "devtools://devtools/bundled/devtools_app.html", list: false, none: true },
  { url: "data:image/png;base64,iVBORw0KGgo=", list: true, none: true },
  { url: "blob:file:///5b0a", list: true, none: true },
  { url: "ot-media://clip/1", list: false, none: true },
  { url: "nonsense", list: false, none: false },
])("$url is allowed: with the list $list, without network $none", ({ url, list, none }) => {
  setRealPackaged(true);
  expect(shellSession(hardenSession).goesAhead(url)).toBe(list);
  expect(shellSession((s) => hardenSession(s, { network: "none" })).goesAhead(url)).toBe(none);
});

test("grants a page only its listed permissions", () => {
  const page = shellSession((session) => {
    hardenSession(session, { request: ["media", 7], check: ["media", "clipboard-read"] });
    expect(hardened(session)).toBe(true);
  });
  expect(["media", "display-capture", "clipboard-read"].map(page.grants)).toEqual([
    true,
    false,
    false,
  ]);
  expect(["media", "clipboard-read", "geolocation"].map(page.counts)).toEqual([true, true, false]);
  expect(page.device()).toBe(false);
  expect(page.downloads()).toBe(false);
  expect(page.screen()).toBeNull();
  expect(page.dictionariesFrom).toMatch(/\.invalid\/$/);
  const shares: ScreenShareAnswer = (_request, answer) => answer({ audio: "loopback" });
  const sharing = shellSession((session) => hardenSession(session, { displayMedia: shares }));
  expect(sharing.screen()).toEqual({ audio: "loopback" });
});

test("rejects every invalid certificate and records interception on our hosts", () => {
  const answers: boolean[] = [];
  let raise = (_url: string) => {};
  const on: ShellApp["on"] = (_event: string, listener: (...args: never[]) => void) => {
    raise = (url) =>
      Reflect.apply(listener, null, [
        { preventDefault() {} },
        null,
        url,
        "CERT",
        { fingerprint: "" },
        (trusted: boolean) => answers.push(trusted),
      ]);
  };
  installCertificatePinning({ on });
  raise("https://elsewhere.test/");
  raise("not an address");
  expect(interceptionSeen()).toBe(false);
  raise(`${gateway}/v1`);
  expect(interceptionSeen()).toBe(true);
  expect(answers).toEqual([false, false, false]);
});

/** A stub session whose hooks the test calls as the shell would. */
function shellSession(harden: (session: ShellSession) => void) {
  const hooks: Record<string, unknown> = {};
  const keep = (name: string) => (hook: unknown) => void (hooks[name] = hook);
  const call = (name: string, ...args: unknown[]): unknown => {
    const hook = hooks[name];
    if (typeof hook !== "function") throw new Error(`${name} is not hooked`);
    return Reflect.apply(hook, null, args);
  };
  const answered = (name: string, ...args: unknown[]) => {
    let answer: unknown;
    call(name, ...args, (given: unknown) => void (answer = given));
    return answer;
  };
  harden({
    webRequest: { onBeforeRequest: keep("request") },
    protocol: { handle() {}, unhandle() {} },
    resolveProxy: async () => "DIRECT",
    setPermissionRequestHandler: keep("grant"),
    setPermissionCheckHandler: keep("check"),
    setDevicePermissionHandler: keep("device"),
    setDisplayMediaRequestHandler: keep("screen"),
    setSpellCheckerDictionaryDownloadURL: keep("dictionaries"),
    addWordToSpellCheckerDictionary: () => false,
    on: (event: string, listener: unknown) => keep(event)(listener),
  });
  return {
    goesAhead(url: string) {
      const verdict = answered("request", { url, resourceType: "image" });
      return JSON.stringify(verdict) === '{"cancel":false}';
    },
    dictionariesFrom: hooks["dictionaries"],
    grants: (permission: string) => answered("grant", null, permission),
    counts: (permission: string) => call("check", null, permission),
    device: () => call("device", { deviceType: "hid" }),
    screen: () => answered("screen", { frame: null }),
    downloads() {
      let goes = true;
      call("will-download", { preventDefault: () => void (goes = false) });
      return goes;
    },
  };
}
