// @vitest-environment happy-dom
import { describe, expect, test } from "vitest";
import { Claims } from "./claims.ts";
import { createFace } from "./platform-face.ts";
import { createWords, Words } from "./words.ts";

// macOS offers "Quit & Reopen" or "Later". After "Later" it reports the old state until the app is opened again.
test.each(["permission.screen-add-hint", "notice.screen-off", "first-run.guide-screen-fix"])(
  "%s helps a user who has allowed the screen already",
  (id) => {
    expect(Words.say(id, "mac")).toContain("open Ottervale again");
  },
);

describe("the tables", () => {
  test.each([
    { platform: "mac", foreign: /\b(PC|Windows|Ctrl|Win|taskbar)\b/ },
    { platform: "windows", foreign: /\b(Mac|macOS|fn|notch|System Settings)\b|[⌘⌥⌃]/ },
  ])(
    "every $platform sentence fills and names nothing of the other system",
    ({ platform, foreign }) => {
      for (const [id, { data = [] }] of Object.entries(Words.WORDS)) {
        if (!Words.shown(id, platform)) continue;
        const values = Object.fromEntries(data.map((name) => [name, "x"]));
        expect(Words.say(id, platform, values)).not.toMatch(foreign);
      }
      for (const [id, { forms }] of Object.entries(Claims.CLAIMS)) {
        for (const form of Object.keys(forms))
          expect(Claims.claim(id, form, platform)).not.toMatch(foreign);
      }
    },
  );

  test("a caller's value never replaces a key and is not expanded again", () => {
    const data = { talk: "no", name: "{mark} $&" };
    expect(Words.fill("{talk} {talk@mac} {name}", "windows", data)).toBe(
      "Ctrl+Win fn+Control {mark} $&",
    );
  });

  const other = createWords({
    shared: { both: "Hello", mac: false, places: [], mode: "read" },
    awaited: { mac: "Hello", windows: null, places: [], mode: "read" },
  });

  test("a shared sentence wins, and awaited words count as shown", () => {
    expect([
      other.say("shared"),
      other.shown("shared", "mac"),
      other.shown("awaited", "windows"),
    ]).toEqual(["Hello", true, true]);
  });

  test.each<[string, () => unknown]>([
    ['no platform "linux"', () => Words.say("nope", "linux")],
    ['no words "constructor"', () => Words.say("constructor")],
    ['"shortcuts.tap" is not shown on mac', () => Words.say("shortcuts.tap")],
    ['"awaited" has no windows words yet', () => other.say("awaited", "windows")],
    ['no key "{n}"', () => Words.fill("{n@mac}", "mac", { n: 3 })],
    [
      'claim "vault-kept" has no form "toString"',
      () => Claims.claim("vault-kept", "toString", "linux"),
    ],
    ['claim "vault-kept" has no values', () => Claims.values("vault-kept")],
  ])("throws %s", (message, call) => {
    expect(call).toThrow(message);
  });
});

describe("the face", () => {
  function applied(platform: "mac" | "windows") {
    const doc = document.implementation.createHTMLDocument();
    doc.body.innerHTML = `
      <p data-words="settings.talk-hint" data-words-tip="settings.mark-hint"></p>
      <b data-words="connectors.mac-calendar" data-words-shown="connectors.mac-calendar"></b>
      <i data-claim="delete-account/app.card-mac"></i><kbd data-face="letter-shortcuts"></kbd>`;
    createFace(platform).apply(doc, Claims);
    return {
      hint: doc.querySelector("p")?.textContent,
      tip: doc.querySelector("p")?.getAttribute("data-tip"),
      claim: doc.querySelector("i")?.textContent,
      hidden: [...doc.querySelectorAll("[hidden]")].map(({ localName }) => localName),
      root: doc.documentElement.className,
    };
  }

  test("rewords and hides places on Windows", () => {
    expect(applied("windows")).toEqual({
      hint: "Hold Ctrl+Win and ask about your screen",
      tip: "Hold Shift+Win and drag over an area",
      claim: "You’re signed out everywhere, including this PC.",
      hidden: ["b", "kbd"],
      root: "face-thin-bars",
    });
    expect(applied("mac")).toMatchObject({ hidden: [], root: "" });
  });

  test("returns no words instead of throwing for a line of the other system", () => {
    const face = createFace("windows");
    expect([face.say("settings.dictation-toggle"), face.shows("notice.notes-mac-asked")]).toEqual([
      "",
      false,
    ]);
  });
});
