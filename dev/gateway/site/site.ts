/**
 * NAME     site: the sign-in site that the app opens in the browser
 * PURPOSE  The user signs in with an e-mailed code, and the browser returns a one-time code to the app.
 * SCOPE    createSite returns its routes for the gateway's server.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { confirmationCode } from "#main/services/auth/browser-sign-in.ts";
import { inApp } from "#main/shared/paths.ts";
import type { Accounts } from "../accounts.ts";
import type { Exchange, Fields } from "../exchange.ts";
import { Refused } from "../refusals.ts";
import { emailPage, codePage, messagePage, type FormState, type SignInRequest } from "./pages.ts";

const POLICY = [
  "default-src 'none'",
  "style-src 'self'",
  "font-src 'self'",
  "img-src 'self'",
  // The last form answers with a redirect to the app's own listener.
  "form-action 'self' http://127.0.0.1:*",
  "frame-ancestors 'none'",
  "base-uri 'none'",
].join("; ");

const FILES: readonly (readonly [path: string, file: string, type: string])[] = [
  ["/site.css", join(import.meta.dirname, "site.css"), "text/css"],
  ["/look/tokens.css", inApp("renderer", "look", "tokens.css"), "text/css"],
  ["/look/ui.css", inApp("renderer", "look", "ui.css"), "text/css"],
  [
    "/look/moxel/turquoise.svg",
    inApp("renderer", "look", "moxel", "turquoise.svg"),
    "image/svg+xml",
  ],
  ...["latin", "latin-ext"].map((script) => {
    const name = `urbanist-${script}-wght-normal.woff2`;
    return [`/fonts/${name}`, inApp("renderer", "fonts", name), "font/woff2"] as const;
  }),
];

export function createSite(accounts: Accounts) {
  const show = (exchange: Exchange, html: string, status = 200): void => {
    exchange.response.setHeader("content-security-policy", POLICY);
    exchange.page(html, status);
  };

  /** Shows the same page again, with an error message, if the entry is refused. */
  async function orAgain(
    asked: FormState,
    again: (asked: FormState) => string,
    exchange: Exchange,
    next: () => void,
  ) {
    try {
      next();
    } catch (error) {
      if (!(error instanceof Refused)) throw error;
      show(exchange, again({ ...asked, error: error.message }), error.status);
    }
  }

  const routes: Record<string, (exchange: Exchange) => unknown> = {
    "GET /desktop/sign-in": (exchange) => {
      const request = readRequest(exchange.query);
      if (!request) return show(exchange, INCOMPLETE, 400);
      return show(exchange, emailPage({ request, address: accounts.lastAddress() }));
    },

    "POST /desktop/sign-in/address": async (exchange) => {
      const form = await exchange.form();
      const request = readRequest(form);
      if (!request) return show(exchange, INCOMPLETE, 400);
      const asked = { request, address: form.textOr("email", "") };
      return orAgain(asked, emailPage, exchange, () => {
        const mailed = accounts.mailCode(asked.address);
        show(exchange, codePage(asked, mailed));
      });
    },

    "POST /desktop/sign-in/code": async (exchange) => {
      const form = await exchange.form();
      const request = readRequest(form);
      if (!request) return show(exchange, INCOMPLETE, 400);
      const asked = { request, address: form.textOr("email", "") };
      const again = (it: FormState): string => codePage(it, accounts.mailedTo(it.address));
      return orAgain(asked, again, exchange, () => {
        const typed = form.textOr("otp", "").replace(/\s/g, "");
        const account = accounts.checkMailedCode(asked.address, typed);
        const code = accounts.grantCode(account, request.challenge, request.port);
        const back = new URLSearchParams({ code, state: request.state });
        const location = `http://127.0.0.1:${request.port}/callback?${back}`;
        exchange.response.writeHead(303, { location, "cache-control": "no-store" }).end();
      });
    },

    "GET /download": (exchange) =>
      show(
        exchange,
        messagePage("Get Ottervale", "This development site has no builds to download."),
      ),
  };

  for (const [path, file, type] of FILES) {
    routes[`GET ${path}`] = async ({ response }) => {
      response.writeHead(200, { "content-type": type, "cache-control": "max-age=3600" });
      response.end(await readFile(file));
    };
  }
  return { routes };
}

const INCOMPLETE = messagePage(
  "This link isn’t complete",
  "Go back to Ottervale and choose Sign in again.",
);

function readRequest(fields: Fields): SignInRequest | null {
  const challenge = fields.textOr("challenge", "");
  const state = fields.textOr("state", "");
  const port = Number(fields.get("port"));
  const isWhole = /^[\w-]{43}$/.test(challenge) && /^[\w-]{43}$/.test(state);
  if (!isWhole || !Number.isInteger(port) || port < 1024 || port > 65_535) return null;
  const platform = fields.textOr("platform", "");
  return { challenge, state, port, platform, confirm: confirmationCode(challenge) };
}
