/**
 * NAME     office: pictures of the Moxels' office by the hour
 * PURPOSE  Whether the office is a place one likes to look at can only be judged by eye.
 * SCOPE    node dist/dev/previews/moxel/office.js FOLDER [picture …], after a build.
 * NOTES    It also writes office.html, which lives in any browser.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { type Browser, startBrowser } from "#dev/shell/browser.ts";
import { projectRoot } from "#dev/shell/project-root.ts";

/**
 * One entry of the list below. The hour may have a fraction: 9.5 is half past nine. What is left
 * out gets its default in pageOf, or in photograph for the size.
 */
interface Picture {
  hour: number;
  size?: readonly [width: number, height: number];
  dark?: boolean;
  look?: "2d" | "3d";
  /** How many are at work. */
  work?: number;
  /** Seconds that the office has lived before. */
  after?: number;
}
const WIDE = [1400, 900] as const;
const NARROW = [560, 520] as const;
/**
 * Each key is both the argument that picks a picture and a part of its file name. `work` takes
 * that many tasks from the start of the page's list of five. `after` is simulated in steps of 0.25
 * s, so 40 means 160 steps before the office goes live.
 */
const PICTURES: Readonly<Record<string, Picture>> = {
  morning: { hour: 9.5 },
  noon: { hour: 12.5, after: 40, size: WIDE },
  dusk: { hour: 19.2, after: 60 },
  night: { hour: 23.5, after: 40, size: WIDE },
  dark: { hour: 15, after: 30, dark: true },
  narrow: { hour: 10, after: 20, work: 2, size: NARROW },
  work: { hour: 11, after: 25, work: 5, size: WIDE },
  "3d-noon": { hour: 12.5, after: 45, size: WIDE, look: "3d" },
  "3d-work": { hour: 16, after: 25, work: 5, look: "3d" },
  "3d-night": { hour: 22.5, after: 30, work: 1, look: "3d" },
  "work-night": { hour: 22, after: 25, work: 5, dark: true },
};
/**
 * A fixed wait, as the page sends no sign that it is ready. The eight 2D pictures and three 3D
 * ones thus take at least 80 s together.
 */
const SETTLE_MS = 2500;
/** The 3D library loads first, and a machine without a GPU draws slowly. */
const SETTLE_3D_MS = 20_000;

/**
 * Without names all pictures are taken. A name that is not in the list is ignored.
 */
const [folder = "sheets", ...wanted] = process.argv.slice(2);
const root = projectRoot();
const { outputFiles } = await build({
  entryPoints: [join(root, "dev/previews/moxel/office-page.ts")],
  bundle: true,
  write: false,
});
/**
 * The order counts: between rules of equal weight, the later sheet wins.
 */
const styles = [
  "look/tokens.css",
  "look/ui.css",
  "lib/moxel/character/moxel.css",
  "lib/moxel/character/world/world.css",
  "lib/team-world/team-world.css",
]
  .map((name) => readFileSync(join(root, "app/renderer", name), "utf8"))
  .join("");
const font = readFileSync(join(root, "app/renderer/fonts/urbanist-latin-wght-normal.woff2"));
/**
 * The font travels inside the page, because a relative address would lead nowhere from about:blank
 * or from the output folder.
 */
const face = `@font-face{font-family:Urbanist;font-weight:100 900;src:url(data:font/woff2;base64,${font.toString("base64")})}`;
/**
 * Removes the font rules of the style sheets in favour of the embedded one. The script stands
 * after <main> because it looks for that element as soon as it runs.
 */
const pageOf = ({ hour, work = 0, after = 0, dark = false, look = "2d" }: Picture) =>
  `<!doctype html><meta charset="utf-8"><style>${styles.replaceAll(/@font-face \{[^}]*\}/g, "")}${face}` +
  `html{color-scheme:${dark ? "dark" : "light"}}html,body{height:100%}</style>` +
  `<body class="ot" data-hour="${hour}" data-work="${work}" data-after="${after}" data-look="${look}"><main></main><script>${outputFiles[0]?.text}</script>`;

mkdirSync(folder, { recursive: true });
writeFileSync(join(folder, "office.html"), pageOf({ hour: 10, work: 3 }));
const browser = await startBrowser();
for (const [name, picture] of Object.entries(PICTURES))
  if (wanted.length === 0 || wanted.includes(name))
    writeFileSync(join(folder, `office-${name}.png`), await photograph(browser, picture));
await browser.quit();

/**
 * Gives each picture a tab of its own, closed afterwards. Size and colour scheme are set before
 * the content, so that the page's script meets them on its first run.
 */
async function photograph(from: Browser, picture: Picture): Promise<Buffer> {
  const [width, height] = picture.size ?? [760, 620];
  const { targetId } = await from.send("Target.createTarget", { url: "about:blank" });
  const { sessionId } = await from.send("Target.attachToTarget", { targetId, flatten: true });
  const page = from.session(sessionId);
  // Small pictures get double density: 760 × 620 becomes 1520 × 1240 pixels, while 1400 × 900
  // stays as it is.
  await page.send("Emulation.setDeviceMetricsOverride", {
    width,
    height,
    deviceScaleFactor: width > 1000 ? 1 : 2,
    mobile: false,
  });
  // Media queries follow this value, while pageOf sets `color-scheme` from the same flag, so the
  // two agree.
  const scheme = { name: "prefers-color-scheme", value: picture.dark ? "dark" : "light" };
  await page.send("Emulation.setEmulatedMedia", { features: [scheme] });
  const { frameTree } = await page.send("Page.getFrameTree");
  await page.send("Page.setDocumentContent", {
    frameId: frameTree.frame.id,
    html: pageOf(picture),
  });
  const settleMs = picture.look === "3d" ? SETTLE_3D_MS : SETTLE_MS;
  await new Promise((resolve) => setTimeout(resolve, settleMs));
  const { data } = await page.send("Page.captureScreenshot", { format: "png" });
  await from.send("Target.closeTarget", { targetId });
  return Buffer.from(data, "base64");
}
