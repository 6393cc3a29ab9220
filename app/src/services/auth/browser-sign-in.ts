/**
 * NAME     browser-sign-in: sign-in through the user's browser
 * PURPOSE  Receives the one-time code from the sign-in site, bound to the request that started the flow.
 * SCOPE    startDesktopSignIn (called by the account session), confirmationCode, WINDOW_MS.
 * NOTES    The verifier stays in the app until the exchange. An invalid request is refused without ending the flow.
 */
import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { deferred } from "#main/shared/async.ts";

/** Long enough for the user to check their e-mail. */
export const WINDOW_MS = 900_000;

const ALPHABET = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
const ONE_TIME_CODE = /^[A-Za-z0-9_-]{43}$/;

const FAILURES = {
  sign_in_timeout: "Sign-in timed out.",
  sign_in_cancelled: "Sign-in was cancelled.",
  browser_unavailable: "The browser could not be opened.",
} as const;

class SignInError extends Error {
  override readonly name = "SignInError";
  readonly code: keyof typeof FAILURES;

  constructor(code: keyof typeof FAILURES, cause?: unknown) {
    super(FAILURES[code], { cause });
    this.code = code;
  }
}

export interface SignInResult {
  /** From the gateway, good for 120 seconds. */
  code: string;
  verifier: string;
  port: number;
}

export interface SignInFlow {
  /** Shown by the app and repeated by the page in the browser. */
  confirmCode: string;
  port: number;
  /** Rejects with a `SignInError`. */
  result: Promise<SignInResult>;
  cancel: () => void;
}

export interface SignInOptions {
  siteOrigin: string;
  /** Opens an address in the default browser. */
  openExternal: (address: string) => unknown;
  timeoutMs?: number;
  platform?: "darwin" | "win32" | null;
}

/** Rejects only when the listener cannot open. */
export async function startDesktopSignIn(options: SignInOptions): Promise<SignInFlow> {
  const { siteOrigin, openExternal, timeoutMs = WINDOW_MS, platform = null } = options;
  const verifier = randomBytes(32).toString("base64url");
  const state = randomBytes(32).toString("base64url");
  const challenge = createHash("sha256").update(verifier).digest("base64url");

  const outcome = deferred<SignInResult>();
  // It may reject before the caller awaits it.
  outcome.promise.catch(() => {});
  let finished = false;
  const finish = (settle: () => void): void => {
    if (finished) return;
    finished = true;
    clearTimeout(timer);
    listener.close();
    settle();
  };
  const fail = (code: keyof typeof FAILURES, cause?: unknown): void =>
    finish(() => outcome.reject(new SignInError(code, cause)));

  const listener = createServer((request, response) => {
    const callback = readCallback(request, port);
    if (!callback) return refuse(response, 404);
    const { host, code } = callback;
    const isOurs = host === `127.0.0.1:${port}` && isSame(callback.state, state);
    if (finished || !isOurs || !ONE_TIME_CODE.test(code)) return refuse(response, 400);
    response.writeHead(200, { ...HEADERS, "content-type": "text/html; charset=utf-8" });
    response.end(SUCCESS_PAGE);
    finish(() => outcome.resolve({ code, verifier, port }));
  });
  const port = await listen(listener);
  const timer = setTimeout(() => fail("sign_in_timeout"), timeoutMs);
  timer.unref();

  const page = new URL("/desktop/sign-in", siteOrigin);
  page.search = new URLSearchParams({
    challenge,
    state,
    port: String(port),
    ...(platform && { platform }),
  }).toString();
  void Promise.resolve(page.href)
    .then(openExternal)
    .catch((error: unknown) => fail("browser_unavailable", error));

  return {
    confirmCode: confirmationCode(challenge),
    port,
    result: outcome.promise,
    cancel: () => fail("sign_in_cancelled"),
  };
}

/** Four characters that the app and the page both make from the challenge, so that the user can compare them. */
export function confirmationCode(challenge: string): string {
  const hash = createHash("sha256").update(challenge).digest();
  return Array.from(hash.subarray(0, 4), (byte) => ALPHABET.charAt(byte % ALPHABET.length)).join(
    "",
  );
}

function listen(listener: ReturnType<typeof createServer>): Promise<number> {
  return new Promise((resolve, reject) => {
    // Stays attached, so that a later connection error does not crash the app.
    listener.on("error", reject);
    listener.listen(0, "127.0.0.1", () => {
      const address = listener.address();
      if (typeof address === "object" && address) resolve(address.port);
      else reject(new Error("The sign-in listener has no port."));
    });
  });
}

interface Callback {
  host: string | undefined;
  code: string;
  state: string;
}

function readCallback(request: IncomingMessage, port: number): Callback | null {
  const own = `http://127.0.0.1:${port}`;
  const path = request.url ?? "";
  if (request.method !== "GET" || !URL.canParse(path, own)) return null;
  const { pathname, searchParams } = new URL(path, own);
  if (pathname !== "/callback") return null;
  return {
    host: request.headers.host,
    code: searchParams.get("code") ?? "",
    state: searchParams.get("state") ?? "",
  };
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}

const HEADERS = {
  "content-security-policy":
    "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
  "cache-control": "no-store",
  "referrer-policy": "no-referrer",
  "x-content-type-options": "nosniff",
  connection: "close",
};

function refuse(response: ServerResponse, status: 400 | 404): void {
  response.writeHead(status, { ...HEADERS, "content-type": "text/plain" });
  response.end();
}

const SUCCESS_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Ottervale</title>
<style>
  :root { color-scheme: light dark; --ground: #f7f6f3; --text: #262624; }
  @media (prefers-color-scheme: dark) { :root { --ground: #262624; --text: #f7f6f3; } }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: var(--ground); color: var(--text);
    font: 600 20px/28px Urbanist, system-ui, sans-serif; text-align: center; }
  p { margin: 24px; }
</style>
<p>You can close this tab and return to Ottervale.</p>
</html>
`;
