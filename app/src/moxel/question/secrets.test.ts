import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ScreenText } from "#main/agents/gates/screen-secrets.ts";
import { createQuestions, HISTORY_MAX } from "./questions.ts";
import { createSecrets } from "./secrets.ts";

const note = (value: string): ScreenText => ({
  role: "AXTextArea",
  subrole: "",
  label: "Note",
  help: "",
  value,
  bounds: null,
  win: 1,
});
const NOTE = note("Guest room\nPassword: sunflower\nThe door code is 4821.");

function setUp() {
  const questions = createQuestions(createTestClock());
  const secrets = createSecrets(questions);
  const ask = (words: string, knowledge = ""): void => {
    const question = questions.open({ by: "typing", words });
    question.user = { account: { knowledge }, skills: {} };
    questions.begin(question);
    questions.answering(question).written = "Done.";
  };
  return { questions, secrets, ask };
}

test.each([
  ["Join Harbour with sunflower.", "Join Harbour with the password on your screen."],
  ["It’s **sunflower**.", "It’s shown on your screen."],
  ["Sunflower opens it.", "The password on your screen opens it."],
  ["Your S-U-N-F-L-O-W-E-R works.", "Your password on your screen works."],
  ["Press 4 8 2 1, then the star.", "Press the code on your screen, then the star."],
  ["Drück vier, acht, zwei, eins.", "Drück the code on your screen."],
  ["The sunflowers are 14821 mm high.", "The sunflowers are 14821 mm high."],
])("a secret of the screen is hidden, whole and in pieces: %s", (text, shown) => {
  const { secrets } = setUp();
  secrets.read({ targets: [NOTE] });
  expect(secrets.hide(text)).toBe(shown);
  expect(secrets.hide(shown)).toBe(shown);
  const stream = secrets.stream();
  const pieces = Array.from(text, (piece) => stream.push(piece));
  expect(pieces.join("") + stream.flush()).toBe(shown);
});

test("a secret is kept when its question was broken off, for the next may use the same read", () => {
  const { questions, secrets, ask } = setUp();
  secrets.read({ targets: [NOTE] });
  questions.begin(questions.open({ by: "hands-free", words: "How do my" }));
  ask("How do my guests get online?");
  expect(secrets.hide("Take sunflower.")).not.toContain("sunflower");
});

test("a secret is forgotten with its exchange, and with the account", () => {
  const { questions, secrets, ask } = setUp();
  const isHidden = () => !secrets.hide("Take sunflower.").includes("sunflower");
  secrets.read({ targets: [NOTE] }); // when the keys went down
  ask("How do my guests get online?");
  for (let more = 1; more < HISTORY_MAX; more += 1) ask(`And then (${more})?`);
  expect(isHidden()).toBe(true);
  ask("One more?");
  expect(isHidden()).toBe(false);

  secrets.read({ targets: [NOTE] });
  expect(isHidden()).toBe(true);
  questions.clear();
  secrets.clear();
  expect(isHidden()).toBe(false);
});

test.each([
  { asked: "Think of a strong password.", isGiven: true },
  { asked: "I need a new password for my bank", isGiven: true },
  { asked: "Denk dir ein sicheres Passwort aus.", isGiven: true },
  { asked: "Invente un mot de passe", isGiven: true },
  { asked: "Dame una contraseña segura", isGiven: true },
  { asked: "Crie uma senha forte", isGiven: true },
  { asked: "Mi serve una nuova password", isGiven: true },
  { asked: "एक मज़बूत पासवर्ड बनाओ", isGiven: true },
  { asked: "強いパスワードを考えて", isGiven: true },
  { asked: "帮我想一个密码", isGiven: true },
  { asked: "Give me the Wi-Fi password", isGiven: false },
  { asked: "Wie ist das WLAN-Passwort?", isGiven: false },
  { asked: "What does the photo say?", isGiven: false },
])("a password that stands on no read screen is given if it was asked for: $asked", (at) => {
  const { secrets, ask } = setUp();
  const answer = "Here’s the password: Vq7$mTz2!kLp9";
  ask(at.asked);
  expect(secrets.hide(answer) === answer).toBe(at.isGiven);
  ask("Make it longer.");
  expect(secrets.hide(answer) === answer).toBe(at.isGiven);
});

test("what stands in the question or in the user's documents is no secret to the user", () => {
  const { questions, secrets, ask } = setUp();
  secrets.read({ targets: [note("Password: Berlin")] });
  ask("Do I need an umbrella in Berlin?", "The alarm's PIN is 7731.");
  const answer = "Yes, Berlin is rainy. The alarm’s PIN is 7731, the safe’s code is 6642.";
  const given = questions.current();
  if (given) given.given = { documents: [{ content: "Safe: 6642" }] };
  expect(secrets.hide(answer)).toBe(answer);
  // A selected text is on the screen.
  if (given) given.given = { selection: { text: "Safe: 6642" } };
  expect(secrets.hide(answer)).not.toContain("6642");
});
