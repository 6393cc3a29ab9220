import { describe, expect, test } from "vitest";
import { typingNeedsYou } from "../needs-you/index.ts";
import {
  codeContext,
  createSecretStream,
  luhnValid,
  namedSecretIn,
  oneTimeCode,
  redactSecrets,
  secretText,
} from "./index.ts";

const CARD = "4111 1111 1111 1111";
const KEY = "ghp_a8Kd02mXq7Lw5Zr1Tb9Yc3Ve6Nf4Hj0Ps2Gu";
const BASE64 = "q7Xv/R2mK9tLz4Wb+N8cYp3HsD0e/Jk5TgA1uBn6";
const TOKEN = "qX7vR2mK9tLz4WbN8cYp3HsD";

test.each([
  { text: CARD, why: "card-number" },
  { text: "pay with ４１１１-1111-1111-1111", why: "card-number" },
  { text: "3782 822463 10005", why: "card-number" },
  { text: `${CARD} 12/27 123`, why: "card-number" },
  { text: `item 12 ${CARD}`, why: "card-number" },
  { text: "4111.1111.1111.1111", why: "card-number" },
  { text: "4.111111111111111", why: null },
  { text: BASE64, why: "high-entropy-token" },
  { text: "/Users/Ada2/Library/Otter3D/Caches/v12", why: null },
  { text: "4111 1111 1111 1112", why: null },
  { text: "411111111111", why: null },
  { text: "My IMEI is 356938035643809", why: null },
  { text: "SIM 8991101200003204510", why: null },
  { text: "/Edits/DJI_20260304050608_0012_D (Ottervale r1).fcpxml", why: null },
  { text: "2026-03-04 05-06-08.mp4", why: null },
  { text: "mmexport1772601968004.mp4", why: null },
  { text: "30569309025904", why: "card-number" },
  { text: "41111111111111111111", why: null },
  { text: "call 415 555 2671 or 415 555 2672", why: null },
  { text: `${KEY} and ${CARD}`, why: "card-number" },
  { text: KEY, why: "key-prefix" },
  { text: TOKEN, why: "high-entropy-token" },
  { text: "9f86d081884c7d659a2feaa0c55ad015", why: "high-entropy-token" },
  { text: "dafzug-6fibry-cYvnid", why: "high-entropy-token" },
  { text: "my-long-post-about-3-cats-in-2024", why: null },
  { text: "Screenshot-2024-01-15-at-09-41-12", why: null },
  { text: "getElementsByClassName2Legacy", why: null },
  { text: "3f2504e0-4f89-11d3-9a0c-0305e82c3301", why: null },
  { text: null, why: null },
])("typing $text: $why", ({ text, why }) => {
  expect(secretText(text)).toEqual({ secret: why !== null, why });
});

test("only digits can pass the card check", () => {
  expect(["4111111111111111", "", "411111111111111a", "４１１１"].map(luhnValid)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

const SHOWN = "shown on your screen";

/** The card companies' numbers for tests. */
const CARDS = [
  "4111 1111 1111 1111",
  "5555 5555 5555 4444",
  "2223 0031 2200 3222",
  "3782 822463 10005",
  "3056 930902 5904",
  "3530 1113 3330 0000",
  "6011 1111 1111 1117",
  "6200 0000 0000 0005",
  "6759 6498 2643 8453",
];

const REPLIES: readonly (readonly [string, string])[] = [
  ...CARDS.map((card) => [`It is ${card}.`, "It is a card number."] as const),
  [`Your card number is on file: ${CARD}.`, "Your card number is on file: a card number."],
  [`Card number: ${CARD}, as printed.`, `Card number: ${SHOWN}, as printed.`],
  [`Card no. ${CARD} is expired.`, `Card no. ${SHOWN} is expired.`],
  [`The card: ${CARD}.`, `The card: number ${SHOWN}.`],
  ["Use 4111‑1111‑1111‑1111 there.", "Use a card number there."],
  [`${CARD} 5555 5555 5555 4444`, "a card number a card number"],
  [
    "-----BEGIN RSA PRIVATE KEY-----\nMIIEowIBAAKCAQEA7bq1x0vT\nq2Xw9Lk=\n-----END RSA PRIVATE KEY-----",
    "a key",
  ],
  [`The key is ${KEY}.`, "The key is a key."],
  [`API key: ${TOKEN}`, "API key: a key"],
  [
    "482913 is your Google verification code.",
    "The code on your screen is your Google verification code.",
  ],
  ["It says 482 913 is your code.", "It says The code on your screen is your code."],
  [
    "482913 est votre code de vérification.",
    "The code on your screen est votre code de vérification.",
  ],
  ["482913 आपका ओटीपी है.", "The code on your screen आपका ओटीपी है."],
  ["Your verification code 482913 expires soon.", "The code on your screen expires soon."],
  ["Enter the code 482913 and go on.", "Enter the code on your screen and go on."],
  ["Type 482913 to sign in.", "Type the code on your screen to sign in."],
  ["The code is 482 913.", `The code is ${SHOWN}.`],
  ["I found the verification code. It's 482913.", `I found the verification code. It's ${SHOWN}.`],
  ["What's the code? 482913.", `What's the code? ${SHOWN}.`],
  [
    "The password for the guest Wi-Fi network is hunter2.",
    `The password for the guest Wi-Fi network is ${SHOWN}.`,
  ],
  ["**Password:** `correct horse`", `**Password:** ${SHOWN}`],
  ["The password is:\n\nsunflower\n", `The password is:\n\n${SHOWN}\n`],
  ["The password is 'Stop! now' there.", `The password is ${SHOWN} there.`],
  ["The password is pa$$wörd'1.", `The password is ${SHOWN}.`],
  ["The password is 1990-05-12.", `The password is ${SHOWN}.`],
  ["Password:\n1. sunflower", `Password:\n1. ${SHOWN}`],
  ["The secret is hunter2.", `The secret is ${SHOWN}.`],
  ["Your PIN code is 482913. Go to the address.", `Your PIN code is ${SHOWN}. Go to the address.`],
  ["To sign in, the code is 2024.", `To sign in, the code is ${SHOWN}.`],
  ["| Password | hunter2 |", `| Password | ${SHOWN} |`],
  ["Aapka password hunter2 hai.", `Aapka password ${SHOWN} hai.`],
  ["Aapka password aaj ka hunter2 hai.", `Aapka password ${SHOWN} hai.`],
  ["Das WLAN-Passwort lautet Sommer-24x.", `Das WLAN-Passwort lautet ${SHOWN}.`],
  ["验证码是482913。", `验证码是${SHOWN}。`],
  ["It's Tr0ub4dor, the password from your note.", `It's ${SHOWN}, the password from your note.`],
  [
    "Your backup codes are:\n1. 1234 5678\n2. 2345 6789\nKeep them.",
    `Your backup codes are:\n1. ${SHOWN}\n2. ${SHOWN}\nKeep them.`,
  ],
  ["Password (case-sensitive): hunter2", `Password (case-sensitive): ${SHOWN}`],
  ["El código es 482913.", `El código es ${SHOWN}.`],
  ["The PIN is **4821**, not 4812.", `The PIN is ${SHOWN}, not 4812.`],
  ["API_KEY=sunflower\n", `API_KEY=${SHOWN}\n`],
  ['SECRET_KEY = "open! sesame"', `SECRET_KEY = ${SHOWN}`],
  ["dbPassword: sunflower\n", `dbPassword: ${SHOWN}\n`],
  ['{ "apiKey": "otter-42" }', `{ "apiKey": ${SHOWN} }`],
  ["Run PGPASSWORD=hunter2 psql.", `Run PGPASSWORD=${SHOWN} psql.`],
  ["Use postgres://ada:p@ss/w0rd@db.example/app.", `Use postgres://ada:${SHOWN}@db.example/app.`],
  [
    "Use https://ada:hunter2@files.example.com/inbox.",
    `Use https://ada:${SHOWN}@files.example.com/inbox.`,
  ],
  [`It reads ${BASE64}.`, "It reads a key."],
  ["Use 3782.822463.10005 there.", "Use a card number there."],
  ["The CVV is 123.", `The CVV is ${SHOWN}.`],
  ["License key: ABCD-EFGH-JKLM-NPQR", `License key: ${SHOWN}`],
  [
    "Recovery phrase: apple river stone cloud paper light green house table chair horse mouse.",
    `Recovery phrase: ${SHOWN}.`,
  ],
  [
    `Seed words:${"ant bee cat dog eel fox gnu hen ibis jay koi lynx"
      .split(" ")
      .map((word, at) => `\n${at + 1}. ${word}`)
      .join("")}.`,
    `Seed words:\n${SHOWN}.`,
  ],
];

const LINKS = [
  "You can reset your password at https://accounts.example.com/reset.",
  "Create an access token at https://github.com/settings/tokens, then copy it.",
  "Change the password at [your account](https://accounts.example.com/password).",
  "Here’s the plan: https://docs.google.com/document/d/1aBcD3fGhIjKlMnOpQrStUvWxYz0123456789abcdEF/edit.",
  "It’s at docs.google.com/document/d/1aBcD3fGhIjKlMnOpQrStUvWxYz0123456789abcdEF/edit.",
  "The drawing: https://www.figma.com/file/8kQm3ZtYx2LwRb7NvC1pDs/Home?node-id=1-2",
  "Join with https://us02web.zoom.us/j/84512345678?pwd=aBcXYZ123aBcXYZ123aBcXYZ.",
];

/** Lines of a program, as a reply quotes them. */
const CODE = [
  "const password = req.body.password;",
  "const { email, password } = req.body;",
  "password = getpass.getpass()",
  "password = input('Password: ')",
  "password: z.string().min(8),",
  "$password = $_POST['password'];",
  "String password = scanner.nextLine();",
  "var password = document.getElementById('password').value;",
  '<input type="password" name="password" placeholder="Password">',
  '<label for="password">Password:</label>',
  'const user = { email: "ida@example.org", password: "secret123" };',
].map((line) => `Here is the form:\n\n\`\`\`\n${line}\n\`\`\`\n`);

const HARMLESS = [
  ...LINKS,
  ...CODE,
  "2024 kam der Sicherheitscode dazu.",
  "The password is required.",
  "To reset your password, follow these steps: open Settings, then click Passwords.",
  "The password field is under the name. Your password reset page is page2.",
  "Your password should have 12 characters or more.",
  "The code block is foo1 and the promo code 482913 saves ten percent.",
  "The zip code is 94103. The code 2024 edition. The error code 404123 means a timeout.",
  "Your code is 1500 lines long.",
  "The CVV is 12345 pixels away. The OTP is 123.",
  "The password is www.example.com/reset1",
  "The secret is patience.",
  'Set API_KEY=your_api_key, SECRET_KEY="<paste it>" or PGPASSWORD=$FROM_VAULT first.',
  "const apiKey = process.env.API_KEY; dbPassword: string; next_token = 'name'",
  "Open http://localhost:8080/@ada or postgres://user:password@host.",
  "The password page is www.example.com/reset1",
  "There are 3 ways. Call 415 555 2671 before 2025.",
  "The PIN code of New Delhi is 110001.",
  "Your API key: open Settings → Developer2, then copy it. Tokens: 1,200 used.",
  "The secret key to success: practice. El código postal: 28013.",
  "Sign in with your email, then pick a token colour: blue.",
  "The Wi-Fi password is in Keychain: search for the network’s name.",
  "The API key is for testing: don’t ship it.",
  "A good password is long: three random words work well.",
  "Your password and/or user name is wrong.",
  'The Wi-Fi password is on the back of the router, next to "WPA-Key".',
  "In 1998, the code was rewritten.",
  'He got life without parole "because of the severity".',
];

/** Gives the text to the stream piece by piece. */
function streamed(pieces: readonly string[]): string {
  const stream = createSecretStream();
  return pieces.map((piece) => stream.push(piece)).join("") + stream.flush();
}

const NUMBERS = Array.from({ length: 1000 }, (_, n) => String(n).padStart(4, "0"));

/** A book's number ends with a check digit. */
function isbn(item: string): string {
  const digits = `97819102${item}`;
  const sum = digits.split("").reduce((all, digit, i) => all + Number(digit) * (i % 2 ? 3 : 1), 0);
  return `978-1-9102-${item}-${(10 - (sum % 10)) % 10}`;
}

test.each([
  { what: "a German mobile number", say: (n: string) => `Call +49 176 0406${n}.` },
  { what: "a Brazilian mobile number", say: (n: string) => `Call +55 11 91164-${n}.` },
  { what: "a Chinese mobile number", say: (n: string) => `Call +86 138 0013 ${n}.` },
  { what: "a book’s number", say: (n: string) => `The ISBN is ${isbn(n)}.` },
  { what: "an order’s number", say: (n: string) => `Order 593-4673550-226${n} is on its way.` },
])("$what is no card", ({ say }) => {
  expect(NUMBERS.map(say).filter((text) => redactSecrets(text) !== text)).toEqual([]);
});

test.each(LINKS)("can be typed into a mail: %s", (text) => {
  expect(typingNeedsYou({ text }).needsYou).toBe(false);
});

describe("redacting a reply", () => {
  test.each(REPLIES)("%j", (text, shown) => {
    expect(redactSecrets(text)).toBe(shown);
    expect(redactSecrets(shown)).toBe(shown);
    expect(secretText(text).secret || namedSecretIn(text)).toBe(true);
  });

  test.each(HARMLESS)("leaves unchanged: %j", (text) => {
    expect(redactSecrets(text)).toBe(text);
    expect(namedSecretIn(text)).toBe(false);
  });

  test.each(HARMLESS)("leaves unchanged in pieces: %j", (text) => {
    expect(streamed(text.split(""))).toBe(text);
  });

  test.each(REPLIES)("gives the same result for any chunking: %j", (text) => {
    const whole = `Sure. ${text} Then you are done.`;
    // "Your" or "Enter the" may be released before the code arrives, so the mask's wording can differ.
    const read = (out: string): string =>
      out
        .replace("Your verification code shown", "The code")
        .replace("Enter the code shown", "Enter the code");
    const say = (pieces: string[]): string => read(streamed(pieces));
    const expected = redactSecrets(whole);
    expect(expected).not.toBe(whole);
    for (let first = 0; first <= whole.length; first += 1) {
      for (let second = first; second <= whole.length; second += 7) {
        expect(say([whole.slice(0, first), whole.slice(first, second), whole.slice(second)])).toBe(
          expected,
        );
      }
    }
    expect(say(whole.split(""))).toBe(expected);
  });

  test("releases streamed text as early as is safe", () => {
    const stream = createSecretStream();
    const out = ["Look up ", "here", ". The code", " is 48", "2913. No", "w", " go"].map((piece) =>
      stream.push(piece),
    );
    expect(out).toEqual(["Look up ", "", "here. ", "", `The code is ${SHOWN}. `, "", "Now "]);
    expect([stream.push(null), stream.flush(), stream.flush()]).toEqual(["", "go", ""]);
    stream.push("dropped");
    stream.reset();
    expect(stream.flush()).toBe("");
  });
});

test.each([
  { text: "482913", context: ["Enter the 6-digit code"], code: true },
  { text: "482 913", context: ["Search", "type the code from my phone"], code: true },
  { text: "482913", context: ["Bestätigungscode"], code: true },
  { text: "482913", context: ["验证码"], code: true },
  { text: "94103", context: ["Enter your zip code"], code: false },
  { text: "482913", context: ["Enter the promo code"], code: false },
  { text: "482913", context: ["Amount"], code: false },
  { text: "hello there", context: ["Enter the code"], code: false },
  { text: "enter 482913 as the verification code", context: [], code: true },
  {
    text: "open the code review from 2024",
    context: ["open the code review from 2024"],
    code: false,
  },
])("$text beside $context", ({ text, context, code }) => {
  expect(oneTimeCode(text, context)).toBe(code);
});

test("a prompt for a coupon or postal code is not a code context", () => {
  const asked = [
    "Enter the code we texted you",
    "Código de verificación",
    "Gutscheincode",
    "Postal code",
    "Country",
  ];
  expect(asked.map((words) => codeContext([words]))).toEqual([true, true, false, false, false]);
});
