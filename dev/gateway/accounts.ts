/**
 * NAME     accounts: accounts, sign-ins and tokens
 * PURPOSE  One-time codes, e-mailed codes and rotating tokens behave like the real ones, including replays and
 *          races.
 * SCOPE    createAccounts, used by the sign-in site and every authenticated route.
 * NOTES    With a file, accounts and sign-ins survive a restart, so a development run stays signed in.
 */
import { createHash, createHmac, randomBytes, randomInt, randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import { REFRESH_TOKEN_PREFIX, type TokenReply } from "#main/services/gateway/wire.ts";
import type { Clock } from "#main/shared/clock.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { Fields } from "./exchange.ts";
import { Refused } from "./refusals.ts";

const CODE_LIFE_MS = 120_000;
const MAILED_CODE_LIFE_MS = 600_000;
const MAILED_CODE_TRIES = 5;
const MAILS_EVERY_MS = 20_000;
/** A response can get lost. For this long, a used refresh token returns the same tokens again. */
const REPLAY_MS = 30_000;

export interface Account {
  id: string;
  email: string;
  state: "open" | "suspended" | "closed";
  updateEmails: boolean;
  preferences: Record<string, unknown>;
}

interface SignIn {
  id: string;
  account: string;
  refresh: string;
  spent: { refresh: string; until: number } | null;
}

interface PendingCode {
  account: string;
  challenge: string;
  port: number;
  until: number;
}

export interface Mail {
  to: string;
  subject: string;
  text: string;
  code: string;
}

export interface AccountsOptions {
  clock: Clock;
  file?: string | undefined;
  /** How long an access token lives. */
  tokenSeconds?: number;
  /** Called for each e-mail, which is never really sent. */
  onMail?: ((mail: Mail) => void) | undefined;
}

interface MailedCode {
  code: string;
  at: number;
  tries: number;
  /** It went to the app without an e-mail. */
  isHandedOver: boolean;
}

export type Accounts = ReturnType<typeof createAccounts>;

export function createAccounts({ clock, file, tokenSeconds = 900, onMail }: AccountsOptions) {
  const kept = load(file);
  const { accounts, signIns } = kept;
  const codes = new Map<string, PendingCode>();
  const mailed = new Map<string, MailedCode>();
  const mails: Mail[] = [];
  let tokenLife = tokenSeconds;

  const save = (): void => {
    if (file) writeFileAtomicSync(file, JSON.stringify(kept));
  };

  /** A new address becomes an account on its first sign-in. */
  function accountOf(address: string): Account {
    const email = cleanAddress(address);
    const known = accounts.find((it) => it.email === email && it.state !== "closed");
    if (known) return known;
    const account: Account = {
      id: randomUUID(),
      email,
      state: "open",
      updateEmails: true,
      preferences: {},
    };
    accounts.push(account);
    save();
    return account;
  }

  function tokensFor(signIn: SignIn, account: Account): TokenReply {
    const payload = { sub: account.id, sid: signIn.id, exp: clock.now() + tokenLife * 1000 };
    const body = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(payload)}`;
    return {
      access_token: `${body}.${sign(body)}`,
      expires_in: tokenLife,
      refresh_token: signIn.refresh,
      email: account.email,
    };
  }

  const sign = (body: string): string =>
    createHmac("sha256", kept.secret).update(body).digest("base64url");

  function checkOpen(account: Account | undefined): Account {
    if (!account) throw new Refused("not_provisioned");
    if (account.state === "suspended") throw new Refused("account_suspended");
    if (account.state === "closed") throw new Refused("account_closed");
    return account;
  }

  function end(signIn: SignIn): void {
    signIns.splice(signIns.indexOf(signIn), 1);
    save();
  }

  return {
    accountOf,
    mails: mails as readonly Mail[],
    /** For tests: the next tokens live this long. */
    setTokenSeconds: (seconds: number): void => void (tokenLife = seconds),
    save,

    /** Issues the one-time code at the end of a browser or e-mail sign-in. */
    grantCode(account: Account, challenge: string, port: number): string {
      checkOpen(account);
      const code = randomBytes(32).toString("base64url");
      codes.set(code, { account: account.id, challenge, port, until: clock.now() + CODE_LIFE_MS });
      return code;
    },

    exchange(code: string, verifier: string, port: number): TokenReply {
      const pending = codes.get(code);
      codes.delete(code);
      const challenge = createHash("sha256").update(verifier).digest("base64url");
      if (
        !pending ||
        pending.until < clock.now() ||
        pending.challenge !== challenge ||
        pending.port !== port
      ) {
        throw new Refused("invalid_grant");
      }
      const account = checkOpen(accounts.find((it) => it.id === pending.account));
      const signIn = {
        id: randomUUID(),
        account: account.id,
        refresh: refreshToken(),
        spent: null,
      };
      signIns.push(signIn);
      save();
      return tokensFor(signIn, account);
    },

    refresh(token: string): TokenReply {
      const replayed = signIns.find((it) => it.spent?.refresh === token);
      if (replayed?.spent) {
        const account = checkOpen(accounts.find((it) => it.id === replayed.account));
        if (clock.now() <= replayed.spent.until) return tokensFor(replayed, account);
        // A used token that comes back late was stolen, so its successor is revoked too.
        end(replayed);
        throw new Refused("session_revoked");
      }
      const signIn = signIns.find((it) => it.refresh === token);
      if (!signIn) throw new Refused("invalid_grant");
      const account = checkOpen(accounts.find((it) => it.id === signIn.account));
      signIn.spent = { refresh: token, until: clock.now() + REPLAY_MS };
      signIn.refresh = refreshToken();
      save();
      return tokensFor(signIn, account);
    },

    revoke(token: string): void {
      const signIn = signIns.find((it) => it.refresh === token || it.spent?.refresh === token);
      if (signIn) end(signIn);
    },

    /** The account behind a request's access token. */
    authenticate(authorization: string): Account {
      const token = /^Bearer (.+)$/.exec(authorization)?.[1];
      if (!token) throw new Refused("auth_required");
      const [head, payload, signature] = token.split(".");
      if (!payload || signature !== sign(`${head}.${payload}`)) throw new Refused("invalid_token");
      const claims = new Fields(JSON.parse(Buffer.from(payload, "base64url").toString()));
      if (claims.number("exp") <= clock.now()) throw new Refused("token_expired");
      const signIn = signIns.find((it) => it.id === claims.get("sid"));
      const account = checkOpen(accounts.find((it) => it.id === claims.get("sub")));
      if (!signIn) throw new Refused("session_revoked");
      return account;
    },

    /** The address that signed in last, to prefill the form. */
    lastAddress: (): string => accounts.findLast((it) => it.state === "open")?.email ?? "",
    mailedTo: (address: string): string => mailed.get(address.trim().toLowerCase())?.code ?? "",

    /** The newest e-mail, while its code still works. An older one was given up for it. */
    unusedMail(): Mail | null {
      const newest = mails.at(-1);
      const sent = newest && mailed.get(newest.to);
      if (!sent || sent.code !== newest.code) return null;
      return clock.now() <= sent.at + MAILED_CODE_LIFE_MS ? newest : null;
    },

    /**
     * Returns the code. No e-mail is really sent. With `isHandedOver`, none is shown either, and the limit on e-mails does
     * not apply.
     */
    mailCode(address: string, { isHandedOver = false } = {}): string {
      const to = cleanAddress(address);
      const last = mailed.get(to);
      const isLimited = last && !last.isHandedOver && !isHandedOver;
      const wait = isLimited ? last.at + MAILS_EVERY_MS - clock.now() : 0;
      if (wait > 0) throw new Refused("rate_limited", { retry_after: Math.ceil(wait / 1000) });
      const code = String(randomInt(0, 1_000_000)).padStart(6, "0");
      mailed.set(to, { code, at: clock.now(), tries: 0, isHandedOver });
      if (isHandedOver) return code;
      const text = `Your Ottervale code is ${code}. It works for ten minutes.`;
      const mail = { to, subject: `${code} is your Ottervale code`, text, code };
      mails.push(mail);
      onMail?.(mail);
      return code;
    },

    checkMailedCode(address: string, code: string): Account {
      const email = cleanAddress(address);
      const sent = mailed.get(email);
      if (!sent || clock.now() > sent.at + MAILED_CODE_LIFE_MS) throw new Refused("invalid_code");
      if (sent.tries >= MAILED_CODE_TRIES) throw new Refused("too_many_attempts");
      if (sent.code !== code) {
        sent.tries += 1;
        throw new Refused("invalid_code");
      }
      mailed.delete(email);
      return accountOf(email);
    },
  };
}

function cleanAddress(address: string): string {
  const email = address.trim().toLowerCase();
  if (email.length > 320 || !/^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(email)) {
    throw new Refused("invalid_email");
  }
  return email;
}

const refreshToken = (): string => REFRESH_TOKEN_PREFIX + randomBytes(32).toString("base64url");

const encode = (record: object): string =>
  Buffer.from(JSON.stringify(record)).toString("base64url");

interface Kept {
  secret: string;
  accounts: Account[];
  signIns: SignIn[];
}

function load(file: string | undefined): Kept {
  const fresh: Kept = { secret: randomBytes(32).toString("base64url"), accounts: [], signIns: [] };
  if (!file) return fresh;
  try {
    const kept = new Fields(JSON.parse(readFileSync(file, "utf8")));
    return {
      secret: kept.text("secret"),
      accounts: kept.list("accounts").map((it) => {
        const account = new Fields(it);
        return {
          id: account.uuid("id"),
          email: account.text("email"),
          state: account.oneOf("state", ["open", "suspended", "closed"]),
          updateEmails: account.get("updateEmails") !== false,
          preferences: account.record("preferences"),
        };
      }),
      signIns: kept.list("signIns").map((it) => {
        const signIn = new Fields(it);
        return {
          id: signIn.uuid("id"),
          account: signIn.uuid("account"),
          refresh: signIn.text("refresh"),
          spent: null,
        };
      }),
    };
  } catch {
    return fresh;
  }
}
