/**
 * NAME     day-page: lays out one sheet of Moxel's activities
 * PURPOSE  The page script of `day.ts`: real worlds, frozen at chosen moments.
 * SCOPE    Runs in a browser, on the page's `main` element.
 */
import { markup, MOXEL_RESIDENT_BASE, MOXEL_SKINS } from "#page/lib/moxel/character/index.ts";
import { MoxelPerform } from "#page/lib/moxel/character/perform/index.ts";
import { MoxelWeek } from "#page/lib/moxel/character/week/index.ts";
import { type DayState, MoxelWorld } from "#page/lib/moxel/character/world/index.ts";
import { TeamWorldMoves } from "#page/lib/team-world/moves.ts";
import { MOTIONS } from "#page/lib/moxel/character/world/library.ts";

/** Prime, so that the frames do not all fall on the same phase of a short cycle. */
const FILM_FRAMES = 7;
const main = document.querySelector("main") ?? document.body;
const day = [...MoxelWorld.STATES, ...MoxelPerform.STATES];
const all = [...day, ...MoxelWeek.STATES, ...TeamWorldMoves.STATES];
const skins = Object.keys(MOXEL_SKINS);
const stillOf = (state: DayState) => MOTIONS.get(state.motion)?.still ?? 0;

MoxelPerform.install(MoxelWorld);
MoxelWeek.install(MoxelWorld);
TeamWorldMoves.install();

const sheet = main.dataset["sheet"] ?? "";
const office = sheet.startsWith("office") ? TeamWorldMoves.STATES : day;
const states = sheet.startsWith("week") ? MoxelWeek.STATES : office;
if (sheet === "live") {
  const row = section();
  for (const state of all) show(row, state, 128, null);
} else if (sheet === "small") {
  const [light, dark] = [section(), section("dark")];
  all.forEach((state, i) => {
    show(light, state, 84, stillOf(state));
    show(dark, state, 84, stillOf(state), skins[i % skins.length]);
  });
} else if (sheet.endsWith("film")) {
  for (const state of states) {
    const row = section();
    for (let i = 0; i < FILM_FRAMES; i++)
      show(row, state, 84, (state.loop * (i + 0.45)) / FILM_FRAMES);
  }
} else {
  const row = section();
  for (const state of states) show(row, state, 230, stillOf(state));
}

function section(className = ""): HTMLElement {
  return main.appendChild(Object.assign(document.createElement("section"), { className }));
}

/** Freezes the state at `seconds`, or lets it play. */
function show(
  row: Element,
  state: DayState,
  size: number,
  seconds: number | null,
  skin = "turquoise",
): void {
  const figure = row.appendChild(document.createElement("figure"));
  const box = figure.appendChild(document.createElement("div"));
  figure.append(state.id);
  box.innerHTML = markup({ size, skin });
  box.style.setProperty("--mw-k", String(size / MOXEL_RESIDENT_BASE));
  const drawing = box.firstElementChild ?? box;
  MoxelWorld.createWorld(box, drawing, { skin, reduceMotion: seconds !== null }).play(state.id);
  if (seconds === null) return;
  for (const animation of box.getAnimations({ subtree: true })) {
    const isBlink = animation instanceof CSSAnimation && animation.animationName === "mw-blink";
    animation.pause();
    animation.currentTime = isBlink ? 0 : seconds * 1000;
  }
}
