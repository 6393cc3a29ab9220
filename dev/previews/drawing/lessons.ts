/**
 * NAME     lessons: types questions into the running app and saves a screenshot of each drawn step
 * PURPOSE  For reviewing ink as users see it, after the whole path from the panel to the overlay.
 * SCOPE    node dist/dev/previews/drawing/lessons.js FOLDER [scene …]
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { SceneName } from "#dev/desktop/scenes.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { launchApp, type RunningApp } from "#dev/driver/launch.ts";

const USER_EMAIL = "ada@ottervale.example";
const PATIENT_MS = 30_000;

/**
 * The outer key is the scene to launch and the name to give on the command line. The inner key
 * begins the file names, as in reply-1.png for the first step of that question.
 */
const QUESTIONS: Readonly<Record<SceneName, Record<string, string>>> = {
  charts: {
    quietest: "Which month was the quietest?",
    growth: "How did it grow?",
    share: "How do I share this chart?",
    percent: "Moxel, what is 15% of 240?",
  },
  letter: { reply: "Where is Reply?" },
  morning: { bold: "Where is Bold?", sky: "Moxel, why is the sky blue?" },
  evening: { draft: "Where is New Draft?", squares: "Moxel, explain Pythagoras" },
  fair: { what: "What is this?" },
  meeting: { mute: "How do I mute myself?" },
  editing: { share: "How do I export the movie?" },
  recording: { draft: "Where is New Draft?" },
  grading: { lut: "Where do I see the LUT?" },
  terminal: { error: "What does this error mean?" },
  cutting: { place: "Where is the Project panel?" },
};

/** True once a scene that was not captured yet has been unchanged for a second. */
const NEW_INK_STANDS = `(() => {
  const ink = document.querySelector(".moxel-overlay-svg")?.innerHTML ?? "";
  if (ink !== window.lastInk) [window.lastInk, window.inkSince] = [ink, performance.now()];
  const stands = ink !== "" && ink !== window.takenInk && performance.now() - window.inkSince > 1000;
  if (stands) window.takenInk = ink;
  return stands;
})()`;
const NEXT = ".moxel-walk-next";
/**
 * True when the overlay page holds neither a drawing nor the button for the next step. It is used
 * negated to wait for the start of an answer, and as it stands to notice the end.
 */
const NO_INK = `!document.querySelector(".moxel-overlay-svg, ${NEXT}")`;

const [folder = "sheets", ...names] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
/**
 * One gateway serves all scenes, while each scene gets an app of its own. The constants above must
 * be set before this loop, because ask reads them while it runs.
 */
const gateway = await startGateway({ paceMs: 10 });
for (const [scene, questions] of Object.entries(QUESTIONS)) {
  if (names.length > 0 && !names.includes(scene)) continue;
  const app = await launchApp({
    scene,
    env: {
      QRX_GATEWAY_URL: gateway.origin,
      QRX_SITE_URL: gateway.origin,
      OTTERVALE_SIGN_IN: `${USER_EMAIL} ${gateway.accounts.mailCode(USER_EMAIL)}`,
    },
  });
  try {
    // Questions wait until the app reports that it is signed in.
    await app.waitFor("index.html", "ov.authStatus().then(({ signedIn }) => signedIn)", PATIENT_MS);
    for (const [name, question] of Object.entries(questions)) await ask(app, name, question);
  } finally {
    // The app also quits when a question fails, and the error still ends the run.
    await app.quit();
  }
}
await gateway.close();

async function ask(app: RunningApp, name: string, question: string): Promise<void> {
  // Forgets the ink pictured for the question before, so that the first drawing of this one counts
  // as new even if it looks the same.
  await app.evaluate("overlay.html", `window.takenInk = ""`);
  await app.clickTray();
  // Keys typed before the field has the focus would not reach it.
  await app.waitFor("panel.html", "document.hasFocus() && document.activeElement?.id === 'field'");
  await app.type(question);
  await app.press("Enter");
  // Without this wait, the loop below could look before anything is drawn, take that for the end
  // and save no picture.
  await app.waitFor("overlay.html", `!(${NO_INK})`, PATIENT_MS);
  // Gives "over" once the ink is gone, true when a new drawing stands still, and false in between,
  // which keeps the wait going.
  const next = `${NO_INK} ? "over" : ${NEW_INK_STANDS}`;
  for (let step = 1; (await app.waitFor("overlay.html", next, PATIENT_MS)) !== "over"; step++) {
    const file = join(folder, `${name}-${step}.png`);
    await app.look(file);
    console.log(file);
    const isLed = await app.evaluate("overlay.html", `!!document.querySelector("${NEXT}")`);
    // A walk with a button moves on only after the picture is saved. Either way the loop then
    // waits for ink that differs from the one just taken, or for its end.
    if (isLed) await app.clickOn("overlay.html", NEXT);
  }
}
