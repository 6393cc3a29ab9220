/**
 * NAME     readme: crops screenshots of the running app for the README
 * PURPOSE  All its pictures show the product as it is, in one shape.
 * SCOPE    node dist/dev/previews/readme.js, after the journeys that take the screenshots:
 *          OTTERVALE_PICTURES=.cache/journeys npx vitest run journeys/first-run journeys/guided-walk
 *          journeys/dictation.test journeys/meeting journeys/agent.test journeys/own-export journeys/team-moxel
 *          journeys/moxel-3d
 * NOTES    The large picture, ottervale.webp, is taken by hand: `npm start -- --platform=darwin`, then type
 *          "Moxel, explain Pythagoras" in the notch, and wait until the formula is written. It is 1600 pixels wide.
 */
import { join } from "node:path";
import sharp from "sharp";
import { projectRoot } from "#dev/shell/project-root.ts";

type Crop = readonly [journey: string, left: number, top: number, width: number, height: number];

/** Each picture's screenshot, and the part of it to show, in pixels. */
const PICTURES: Readonly<Record<string, Crop>> = {
  welcome: ["first-run-welcome-light", 0, 0, 1920, 1200],
  steps: ["guided-walk-2-moved", 0, 0, 2880, 1800],
  dictation: ["dictation", 0, 0, 1520, 950],
  notes: ["meeting-summary", 0, 0, 2560, 1600],
  task: ["agent-asks", 504, 315, 2376, 1485],
  studio: ["own-export-studio", 0, 0, 2560, 1600],
  office: ["team-recording", 880, 367, 1519, 949],
  "in-3d": ["moxel-3d", 2000, 1230, 560, 350],
};
/** Twice the width at which the README shows them. */
const WIDTH_PX = 960;

for (const [name, [journey, left, top, width, height]] of Object.entries(PICTURES))
  await sharp(join(projectRoot(), ".cache/journeys", `${journey}.png`))
    .extract({ left, top, width, height })
    .resize(WIDTH_PX, null, { withoutEnlargement: true })
    .webp({ quality: 86 })
    .toFile(join(projectRoot(), "docs", `${name}.webp`));
