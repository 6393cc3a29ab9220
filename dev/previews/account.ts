/**
 * NAME     account: screenshots of the path from a refused question to a signed-in answer
 * PURPOSE  For reviewing the main window and the sign-in pages, in light and dark.
 * SCOPE    node dist/dev/previews/account.js FOLDER
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright";
import { startGateway } from "#dev/gateway/server.ts";
import { findChromium } from "#dev/shell/browser.ts";
import { launchApp } from "#dev/driver/launch.ts";

/**
 * Walks the real app and its sign-in pages through one fixed story, against a gateway started
 * here, and saves each stage as pictures in both schemes. The steps run from top to bottom and
 * share one app, one gateway and one browser tab, so each relies on the state the earlier ones
 * left.
 */
const PAGE = "index.html";
const SCHEMES = ["light", "dark"] as const;

const folder = process.argv[2] ?? ".cache/sheets";
mkdirSync(folder, { recursive: true });
/**
 * The gateway starts first because its origin goes into the app's environment.
 */
const gateway = await startGateway();
const env = { QRX_GATEWAY_URL: gateway.origin, QRX_SITE_URL: gateway.origin };
const app = await launchApp({ platform: "darwin", env });
const browser = await chromium.launch({ executablePath: findChromium() ?? "" });
const tab = await browser.newPage({ viewport: { width: 960, height: 680 } });

try {
  await app.waitFor(PAGE, "ov.settingsGet().then((it) => it.onboardingDone)");
  await app.chooseFromMenuBar("Ottervale", "Settings…");
  await app.clickOn(PAGE, "#tab-ask");
  await windowAs("empty");
  await ask("How do I share this chart?");
  await noticeSays("Sign in");
  await windowAs("refused");
  await app.clickOn(PAGE, "#notice .ot-btn");
  await app.waitFor(PAGE, "document.querySelector('#auth-code').textContent");
  await windowAs("waiting");

  // The tab loads the last address the app reports as opened, which joins the app's half of the
  // sign-in to the browser's.
  await tab.goto((await app.opened()).at(-1) ?? "");
  await siteAs("address");
  await fill("Email address", "ada@ottervale.example");
  await fill("Code", "1");
  await siteAs("code");
  // The code comes from the gateway's latest mail, so this must follow the step that submits the
  // address.
  await fill("Code", gateway.accounts.mails.at(-1)?.code ?? "");
  await tab.getByText("You can close this tab").waitFor();
  await siteAs("done");

  await app.waitFor(PAGE, "document.querySelector('#managed-email').checkVisibility()");
  await app.clickOn(PAGE, "#tab-ask");
  await ask("Why is the sky blue?");
  await app.waitFor(PAGE, "document.querySelector('.talk-answer.is-over')?.textContent");
  await windowAs("answered");
  // Arranged only after the first answer is photographed, so that the refusal is there for the
  // second question.
  gateway.faults.arrange({ route: "/v1/chat", refuse: "credits_exhausted" });
  await ask("And the sea?");
  await noticeSays("credits");
  await windowAs("used-up");
} finally {
  // The gateway closes last, as the app and the browser both use it. This also runs when a step
  // fails.
  await Promise.all([browser.close(), app.quit()]);
  await gateway.close();
}

async function ask(words: string): Promise<void> {
  await app.clickOn(PAGE, "#ask", { clicks: 3 }); // a refused question is still there
  await app.type(`${words}\n`);
}

/**
 * The words are pasted into a quoted string in the page's script, so they can't hold a double
 * quote.
 */
function noticeSays(words: string): Promise<unknown> {
  return app.waitFor(PAGE, `notice.querySelector("p").textContent.includes("${words}")`);
}

/**
 * Playwright's click insists on a single match, so each page filled here must show exactly one
 * button.
 */
async function fill(label: string, text: string): Promise<void> {
  await tab.getByLabel(label).fill(text);
  await tab.getByRole("button").click();
}

/**
 * Dark comes last and stays set until the next call. "empty" gives window-empty-light.png and
 * window-empty-dark.png.
 */
async function windowAs(name: string): Promise<void> {
  for (const scheme of SCHEMES) {
    await app.evaluate(PAGE, `document.documentElement.style.colorScheme = "${scheme}"`);
    await app.photograph(PAGE, join(folder, `window-${name}-${scheme}.png`));
  }
}

async function siteAs(name: string): Promise<void> {
  for (const colorScheme of SCHEMES) {
    await tab.emulateMedia({ colorScheme });
    await tab.screenshot({ path: join(folder, `site-${name}-${colorScheme}.png`) });
  }
}
