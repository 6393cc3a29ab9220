/**
 * NAME     pages: the pages of the sign-in site
 * PURPOSE  Each page has one task, in the app's look, and shows that it belongs to the user's app.
 * SCOPE    emailPage, codePage, messagePage
 */

/** The parameters that the app opened the page with. Each form passes them on. */
export interface SignInRequest {
  challenge: string;
  state: string;
  port: number;
  platform: string;
  /** The four characters that the app shows too. */
  confirm: string;
}

export interface FormState {
  request: SignInRequest;
  address: string;
  /** Why the last attempt failed. */
  error?: string | undefined;
}

export function emailPage({ request, address, error }: FormState): string {
  return page(
    "Sign in to Ottervale",
    `<p>Enter your email address and we’ll send you a code. If you’re new here, this makes your account.</p>
    <form method="post" action="/desktop/sign-in/address">
      ${hidden(request)}
      <label for="address">Email address</label>
      <input class="ot-field" aria-invalid="${Boolean(error)}" id="address" name="email" type="email" autocomplete="email"
        value="${escape(address)}" placeholder="you@example.com" required autofocus>
      ${alert(error)}
      <button class="ot-btn is-primary">Send me a code</button>
    </form>
    ${check(request)}`,
  );
}

export function codePage({ request, address, error }: FormState, mailed: string): string {
  return page(
    "Check your inbox",
    `<p>We sent a code to <b>${escape(address)}</b>. It works for ten minutes.</p>
    <div class="letter">No email leaves this computer: this is the development site. Your code is <b>${escape(mailed)}</b>.</div>
    <form method="post" action="/desktop/sign-in/code">
      ${hidden(request)}
      <input type="hidden" name="email" value="${escape(address)}">
      <label for="code">Code</label>
      <input class="ot-field is-code" aria-invalid="${Boolean(error)}" id="code" name="otp" inputmode="numeric"
        autocomplete="one-time-code" maxlength="12" required autofocus>
      ${alert(error)}
      <button class="ot-btn is-primary">Sign in</button>
    </form>
    ${check(request)}`,
  );
}

export function messagePage(title: string, sentence: string): string {
  return page(title, `<p>${escape(sentence)}</p>`);
}

function page(title: string, body: string): string {
  return `<!doctype html>
<html lang="en" data-skin="turquoise">
<head>
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width, initial-scale=1">
  <title>${escape(title)}</title>
  <link rel="stylesheet" href="/look/tokens.css">
  <link rel="stylesheet" href="/look/ui.css">
  <link rel="stylesheet" href="/site.css">
</head>
<body class="ot">
  <header><div class="ot-word">ottervale</div></header>
  <main>
    <img src="/look/moxel/turquoise.svg" width="104" alt="">
    <h1>${escape(title)}</h1>
    ${body}
  </main>
  <footer>Development site on this computer</footer>
</body>
</html>
`;
}

function check({ confirm }: SignInRequest): string {
  const keys = confirm
    .split("")
    .map((it) => `<kbd>${escape(it)}</kbd>`)
    .join("");
  return `<div class="check">Your app shows the same characters<span class="ot-keys">${keys}</span></div>`;
}

function hidden({ challenge, state, port, platform }: SignInRequest): string {
  return Object.entries({ challenge, state, port: String(port), platform })
    .map(([name, value]) => `<input type="hidden" name="${name}" value="${escape(value)}">`)
    .join("");
}

const alert = (error: string | undefined): string =>
  error ? `<p role="alert">${escape(error)}</p>` : "";

const ENTITIES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

const escape = (text: string): string => text.replace(/[&<>"']/g, (it) => ENTITIES[it] ?? it);
