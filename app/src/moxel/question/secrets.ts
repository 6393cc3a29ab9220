/**
 * NAME     secrets: the record of what is secret now
 * PURPOSE  Everything that says, writes or draws an answer hides the passwords and codes that were on the screen.
 * SCOPE    createSecrets, for `core.secrets`
 * NOTES    The values are kept in memory only, with the questions. Never log them.
 */
import { fromTask as isSaid } from "#main/agents/gates/cu-action-tier/index.ts";
import { screenSecrets, type ScreenText, textSecrets } from "#main/agents/gates/screen-secrets.ts";
import {
  createSecretStream,
  holdsKnown,
  type Knowledge,
  type KnownSecret,
  redactSecrets,
  type SecretStream,
} from "#main/agents/gates/secret-text/index.ts";
import { toText } from "#main/shared/values.ts";
import { asksForNewSecret, isFirstGuess } from "./new-secret.ts";
import type { Question, SecretKind } from "./question.ts";
import type { Questions } from "./questions.ts";

export interface Secrets {
  /** Adds what a read of the screen shows. */
  readonly read: (scene: { readonly targets: readonly ScreenText[] }) => void;
  readonly readText: (text: string) => void;
  /** Returns the text with a description in place of each secret. */
  readonly hide: (text: unknown) => string;
  /** Does the same for a reply that arrives in pieces. */
  readonly stream: () => SecretStream;
  /** Whether a text holds a secret of the screen that is not in the user's own words. */
  readonly isIn: (text: string) => boolean;
  readonly clear: () => void;
}

type Asked = Pick<Questions, "current" | "exchanges" | "secrets" | "onBegin">;

/** A page of backup codes has ten, and a list of passwords a few dozen. */
const VALUES_MAX = 300;

export function createSecrets(questions: Asked): Secrets {
  /** Read since the last question began. The next one may be about them. */
  let latest = new Map<string, SecretKind>();
  let before: ReadonlyMap<string, SecretKind> = new Map();
  questions.onBegin(({ secrets }) => {
    // A question without an answer is not sent along, but the next one may use its read of the screen.
    const isSentAlong = questions.exchanges().some((exchange) => exchange.secrets === before);
    for (const [value, kind] of [...(isSentAlong ? [] : before), ...latest])
      secrets.set(value, kind);
    latest = new Map();
    before = secrets;
  });

  let known: readonly KnownSecret[] = [];
  /** Returns the same list for the same values, because its pattern is kept with it. */
  function knownNow(): readonly KnownSecret[] {
    const all = new Map([...questions.secrets(), ...latest]);
    const said = wordsOf(questions);
    // The user has said these words already, and a mask in their place would tell that they are a password.
    const now = [...all].filter(([value]) => !isSaid(value, said)).slice(-VALUES_MAX);
    const isSame =
      now.length === known.length && now.every(([value], at) => known[at]?.value === value);
    if (!isSame) known = now.map(([value, kind]) => ({ value, kind }));
    return known;
  }
  const knowledge = (): Knowledge => ({
    known: knownNow(),
    isSpared: (value) => isSpared(value, questions),
  });

  function add(found: readonly KnownSecret[]): void {
    const asked = questions.current()?.secrets;
    for (const { value, kind } of found) {
      latest.delete(value);
      latest.set(value, kind);
      asked?.set(value, kind);
    }
    latest = new Map([...latest].slice(-VALUES_MAX));
  }

  return {
    read: ({ targets }) => add(screenSecrets(targets)),
    readText: (text) => add(textSecrets(text)),
    hide: (text) => redactSecrets(text, knowledge()),
    stream: () => createSecretStream(knowledge),
    isIn: (text) => holdsKnown(text, knownNow()),
    clear() {
      latest = before = new Map();
      known = [];
    },
  };
}

/** The word rules leave alone what the user wrote or asked to have made up, and what anybody would guess. */
function isSpared(value: string, questions: Asked): boolean {
  return (
    isFirstGuess(value) ||
    isSaid(value, wordsOf(questions)) ||
    documentsOf(questions.current()).includes(value) ||
    asksForNewSecret(
      questions.current()?.words ?? "",
      questions.exchanges().map(({ words }) => words),
    )
  );
}

/** The user's documents that go along with a question. A selected text is on the screen. */
function documentsOf(question: Question | null): string {
  const { selection: _, ...folder } = question?.given ?? {};
  return `${toText(question?.user?.account["knowledge"])}\n${JSON.stringify(folder)}`;
}

/** The user's words in the current question and in those that are sent along. */
const wordsOf = (questions: Asked): string =>
  [...questions.exchanges(), questions.current()].map((asked) => asked?.words ?? "").join("\n");
