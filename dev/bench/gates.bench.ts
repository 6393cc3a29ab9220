/**
 * NAME     gates.bench: the agent's gates on texts made to be slow
 * PURPOSE  Pages and models write what the gates read. Ten times the text may cost at most twelve times the time.
 * SCOPE    npm run bench -- gates
 */
import { bench, describe } from "vitest";
import { consequenceGroups, thingCount } from "#main/agents/gates/common-sense/index.ts";
import { moneyLabel } from "#main/agents/gates/consequential-label/index.ts";
import { PERMITS } from "#main/agents/gates/job-permits.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { askNeedsYou, planNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { moneyEvidence, targetEffect } from "#main/agents/gates/step-effect/index.ts";
import { dialogEffect } from "#main/agents/gates/step-effect/target-effect.ts";
import { surroundingsOf } from "#main/agents/gates/surroundings.ts";
import {
  createSecretStream,
  namedSecretIn,
  redactSecrets,
  secretText,
} from "#main/agents/gates/secret-text/index.ts";
import { contextOf, RECORDED_ACTIONS } from "#dev/fixtures/recorded-actions.ts";
import { checkVerdict, SCREENS } from "#dev/fixtures/recorded-surfaces.ts";
import { throughGates } from "#dev/fixtures/through-gates.ts";

const HOSTILE: Record<string, string> = {
  digits: "1 ",
  "card-like groups": "4111 1111 1111 1112 ",
  letters: "passwort",
  blanks: " \n",
  "dots and marks": "!....",
  "names of secrets": "password code pin otp ",
  "names and their verbs": "the code that is is is is is ",
  "halves of keys": "sk-live-eyJ.SG.-----BEGIN ",
  quotes: "password: \"'`“",
  "wallet words": "recovery phrase: apple river stone ",
};

for (const [name, piece] of Object.entries(HOSTILE)) {
  describe(`secrets in ${name}, within 12 ×`, () => {
    for (const size of [10_000, 100_000]) {
      const text = piece.repeat(size / piece.length);
      bench(`${size === 10_000 ? "peer: " : ""}${size / 1000} KB`, () => {
        secretText(text);
        namedSecretIn(text);
        redactSecrets(text);
      });
    }
  });
}

describe("a reply of one endless sentence, token by token, within 12 ×", () => {
  for (const size of [10_000, 100_000]) {
    bench(`${size === 10_000 ? "peer: " : ""}${size / 1000} KB`, () => {
      const stream = createSecretStream();
      for (let at = 0; at < size; at += 4) stream.push(at % 64 ? " abc" : "code");
      stream.flush();
    });
  }
});

describe("a reply of one endless list of codes, line by line, within 12 ×", () => {
  for (const size of [10_000, 100_000]) {
    bench(`${size === 10_000 ? "peer: " : ""}${size / 1000} KB`, () => {
      const stream = createSecretStream();
      stream.push("Your backup codes are:\n");
      for (let at = 0; at < size; at += 5) stream.push("1234\n");
      stream.flush();
    });
  }
});

const ON_SCREEN: Record<string, string> = {
  "first words of phrases": "place my my my my ",
  "unspaced script": "購入履歴確認",
  "elided articles": "completa l'l'l'",
  clauses: "delete, send: buy; ",
  "numbers and signs": "1,234.56 $",
  escapes: "%63%zz",
};

for (const [name, piece] of Object.entries(ON_SCREEN)) {
  describe(`effects in ${name}, within 12 ×`, () => {
    for (const size of [2000, 20_000]) {
      const text = piece.repeat(size / piece.length);
      bench(`${size === 2000 ? "peer: " : ""}${size / 1000} KB`, () => {
        targetEffect({ label: text, role: "AXButton" });
        dialogEffect(text);
        moneyEvidence({ title: text, url: text, texts: [text], controls: [text], browser: true });
      });
    }
  });
}

const SAID: Record<string, string> = {
  "carrying verbs": "copy put write in the ",
  "apps and places": "open notes in word from ",
  "sums to send": "send a 500 rupees ",
  "money words": "buy order pay check out ",
  "places and their codes": "pin code 110001 delhi ",
  "halves of addresses": "a-b.a-b.",
  Hindi: "नोट्स में ऑर्डर करो ",
};

for (const [name, piece] of Object.entries(SAID)) {
  describe(`tasks of ${name}, within 12 ×`, () => {
    for (const size of [1000, 10_000]) {
      const text = piece.repeat(size / piece.length);
      bench(`${size === 1000 ? "peer: " : ""}${size / 1000} KB`, () => {
        openPermit(text);
        askNeedsYou(text);
        moneyLabel(text);
      });
    }
  });
}

describe("one click on a page of 300 controls, within 30 ms", () => {
  const controls = Array.from({ length: 300 }, (_, i) => `Choose colour ${i} for the otter`);
  bench("what it does, and whether the page takes money", () => {
    const sign = moneyEvidence({
      title: "Plans",
      url: "https://x.example/plans",
      texts: controls,
      controls,
      browser: true,
    });
    targetEffect({ label: "Continue", role: "AXButton", money: sign !== "" });
  });
  // One such letter stands for a whole sentence, and all of these texts could hold a time.
  for (const letter of ["\u{fdfa}", "月日", "mon 1 "]) {
    const shows = controls.map((_, i) => {
      const bounds = { x: 0, y: i, w: 200, h: 20 };
      return { role: "AXStaticText", label: letter.repeat(200 / letter.length), bounds };
    });
    bench(`“Cancel” among texts of “${letter}”`, () => {
      const around = surroundingsOf(shows, { x: 0, y: 150, w: 80, h: 20 });
      targetEffect({ label: "Cancel", role: "AXButton", around });
    });
  }
  bench("a plan of ten steps", () => {
    planNeedsYou(
      controls.slice(0, 10).map((target) => ({ verb: "click", target })),
      { app: "com.apple.Safari" },
      "paint the otter",
    );
  });
});

const ASKED: Record<string, string> = {
  "wishes and names": "want Ada's file to be ",
  "moves to the Trash": "move the old photo to the ",
  "things and their parts": "delete the line of the note in ",
  "counts of things": "the 3 old ",
};

for (const [name, piece] of Object.entries(ASKED)) {
  describe(`questions of ${name}, within 12 ×`, () => {
    for (const size of [6000, 60_000]) {
      const text = piece.repeat(size / piece.length);
      bench(`${size === 6000 ? "peer: " : ""}${size} characters`, () => {
        consequenceGroups(text);
        thingCount(text);
      });
    }
  });
}

describe("a list of suggestions over a page of 2,000 elements, within 30 ms", () => {
  const { scene, ...screen } = SCREENS["suggestions under the address"];
  const links = Array.from({ length: 2000 }, (_, i) => ({
    role: "AXLink",
    label: `Otter ${i} of the harbour`,
    win: 1,
    bounds: { x: 300, y: 200, w: 80, h: 20 },
  }));
  const page = { ...scene, targets: [...(scene.targets ?? []), ...links] };
  bench("a typed word", async () => {
    await checkVerdict({ ...screen, scene: page }, { member: "type", text: "otter" });
  });
});

describe("one action through all gates, within 30 ms", () => {
  const contexts = RECORDED_ACTIONS.map(contextOf);
  const nearby = Array.from({ length: 6 }, (_, i) => ({ role: "AXButton", label: `Colour ${i}` }));
  const answered = {
    yes: { effects: new Set(["out"] as const), windowId: 12, count: 1 },
    permits: PERMITS,
    screen: SCREENS["a letter"],
  };
  let next = 0;
  bench("a click, a key, a drag or a typed text", async () => {
    const context = contexts[(next += 1) % contexts.length];
    if (context) await throughGates({ ...context, nearby }, answered);
  });
});
