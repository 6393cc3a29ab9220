/**
 * NAME     life-page: the page script of the contact sheets in life.ts
 * PURPOSE  Films a real drawing with its life attached, on a clock of its own.
 * SCOPE    Bundled by life.ts. `data-sheet` on <main> chooses the sheet, `data-wav` holds the line.
 */
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { pcm16ToFloat32 } from "#page/lib/moxel/audio/pcm-lane.ts";
import { levels } from "#page/lib/moxel/audio/voice-envelope/levels.ts";
import { endMsg, envMsg, startMsg } from "#page/lib/moxel/audio/voice-envelope/messages.ts";
import { analyse } from "#page/lib/moxel/audio/voice-envelope/syllables.ts";
import { watchElement } from "#page/lib/moxel/audio/voice-envelope/watch-element.ts";
import {
  applySkin,
  markup,
  type MarkupOptions,
  MOXEL_NIB,
  MOXEL_RESIDENT_SIZES,
  MOXEL_SKINS,
} from "#page/lib/moxel/character/index.ts";
import { type LifeHandle, MoxelLife } from "#page/lib/moxel/character/life/index.ts";

/**
 * One tick of 10 ms covers 220.5 samples at this rate.
 */
const WAV = { headerBytes: 44, rate: 22_050 };
const TICK_MS = 10;

const main = document.querySelector("main") ?? document.body;
/**
 * atob returns a string with one character per byte, so the character codes are the file's bytes.
 */
const wav = Uint8Array.from(atob(main.dataset["wav"] ?? ""), (char) => char.charCodeAt(0));
/**
 * The header is skipped, or its bytes would be read as sound. The whole file is kept in `wav` for
 * playback.
 */
const samples = pcm16ToFloat32(wav.subarray(WAV.headerBytes));
const sheets: Record<string, () => void> = { figure, attention, gestures, speech, buttons };
// A sheet name that is not in the table draws nothing.
sheets[main.dataset["sheet"] ?? ""]?.();

function row(title: string, className = ""): HTMLElement {
  const heading = make(document, "h2", {}, title);
  return main.appendChild(make(document, "section", { class: className }, heading));
}

function draw(into: Element, options: MarkupOptions, caption = ""): HTMLElement {
  const host = into.appendChild(make(document, "figure"));
  // The markup replaces the host's content, so the caption has to be added after it.
  host.innerHTML = markup(options);
  host.append(caption);
  return host;
}

/**
 * Runs once per tick, with t in milliseconds from the figure's start. A script that wants
 * something once must test for t being 0.
 */
type Script = (life: LifeHandle, t: number, host: HTMLElement) => void;

/** Plays a script on a new figure, and leaves it standing as it is at `ms`. */
function still(into: Element, ms: number, size: number, script: Script, caption = `${ms}`) {
  const host = draw(into, { size }, caption);
  let t = 0;
  // This raf never calls back, so the life moves only when tick is called. With the fixed seed and
  // a clock that reads `t`, the same script gives the same picture on every run.
  const driver = MoxelLife.createDriver({ raf: () => 0 });
  const life = MoxelLife.attach(host, host, { seed: 5, now: () => t, wall: () => t, driver });
  life.own({ arms: true });
  // The tick comes first, so a script that reads the drawing at t finds what was written for t. A
  // time between two ticks stops at the earlier one, and a negative time leaves the figure as it
  // was attached.
  for (; t <= ms; t += TICK_MS) {
    life.tick(t);
    script(life, t, host);
  }
}

function strip(title: string, times: number[], size: number, script: Script): void {
  const into = row(title);
  // Every moment gets a new figure that plays from 0, because a figure cannot be copied halfway
  // through its life.
  for (const ms of times) still(into, ms, size, script);
}

function figure(): void {
  for (const className of ["", "dark"]) {
    const into = row("Five skins", className);
    // The empty class name is falsy, so the light row shows the resident sizes and the dark row
    // the three listed ones.
    for (const skin of Object.keys(MOXEL_SKINS))
      for (const size of className ? [32, 40, 160] : Object.values(MOXEL_RESIDENT_SIZES))
        draw(into, { skin, size }, `${size}`);
  }
  const skins = Object.keys(MOXEL_SKINS);
  strip("Recoloured during one wave", [340, 520, 700, 880, 1060], 160, (life, t, host) => {
    if (t === 0) life.gesture("wave");
    // The skin changes every 180 ms from 430 on, and the stills at 340, 520, 700, 880 and 1060
    // fall halfway between changes. At 520, (520 - 250) / 180 is 1.5, which gives skin 1. Before
    // 250 the index would be negative, so it is held at 0.
    applySkin(host, skins[Math.max(0, Math.floor((t - 250) / 180))]);
  });
  const pencils = row("The ring is the nib");
  for (const state of ["drawing", "writing"]) {
    const host = draw(pencils, { size: 300, pencil: true }, state);
    host.className = `moxel-point-cursor moxel-point-cursor--${state}`;
    const ring = { cx: MOXEL_NIB.x, cy: MOXEL_NIB.y, r: 3, fill: "none", stroke: "#ff7a63" };
    // The ring goes inside the drawing's own SVG, so it shares the nib's coordinates and scales
    // with the figure.
    host.firstElementChild?.append(makeSvg(document, "circle", ring));
  }
}

function attention(): void {
  const feelings = row("Feelings");
  for (const name of ["neutral", ...Object.keys(MoxelLife.FEELINGS)])
    still(feelings, 900, 160, (life) => life.expr(name), name);
  strip(
    "Listens to a second of speech, then nods",
    [0, 300, 900, 1200, 1340, 1420, 1560, 1720, 2200],
    160,
    (life, t) => {
      life.mode("listen");
      // Speech at a level of 0.7 stops at 1000 ms. The stills before that show the listening, and
      // those after it the response to the silence.
      life.user(t < 1000 ? 0.7 : 0, t < 1000);
    },
  );
  strip("Thinks", [0, 60, 150, 600, 2100, 2260, 2350, 2800], 160, (life) => life.mode("think"));
  strip("Blinks", [100, 150, 170, 200, 250, 290, 380], 160, (life) => {
    life.own({ blinks: true });
    life.mode("attend");
  });
}

function gestures(): void {
  for (const [id, { dur }] of Object.entries(MoxelLife.GESTURES)) {
    // Times are rounded to whole ticks, so the caption names the moment that was really reached.
    // For a gesture of 1250 ms, the share 0.45 gives 562.5 and becomes 560.
    const times = [0.1, 0.2, 0.3, 0.45, 0.6, 0.8].map(
      (share) => Math.round((share * dur) / 10) * 10,
    );
    strip(id, times, 104, (life, t) => t === 0 && life.gesture(id));
  }
}

function speech(): void {
  const env = levels(samples, WAV.rate);
  const { nuclei, durMs } = analyse(env);
  for (const hasLevels of [true, false]) {
    const line = { gen: 1, lane: "blob", at: 0 } as const;
    const script: Script = (life, t) => {
      // The line starts once, at 0, so t is also the time within the audio. Later ticks must not
      // start it again.
      if (t > 0) return;
      life.own({ blinks: true });
      life.mode("speak");
      life.voice(startMsg(line));
      // Both messages carry the same `line`, which ties the levels to the speech just started.
      if (hasLevels) life.voice(envMsg({ ...line, env }));
    };
    const title = hasLevels ? "With levels" : "Levels withheld";
    const traces = { eyes: [] as number[], face: [] as number[], head: [] as number[] };
    // Read back from the drawing, so that the plot shows what was really written.
    still(make(document, "div"), durMs, 84, (life, t, host) => {
      script(life, t, host);
      // Takes the vertical part of a value such as "1 1.1". A missing element or part gives NaN,
      // which the callers replace with the resting value.
      const second = (part: string, property: "scale" | "translate") =>
        parseFloat(host.querySelector<SVGElement>(part)?.style[property].split(" ")[1] ?? "");
      // A vertical scale of 1.1 becomes 0.4. The translations below are negated, so moving up
      // counts as positive in the plot.
      traces.eyes.push(((second(".moxel-eyes", "scale") || 1) - 1) * 4);
      traces.face.push(-(second(".moxel-face", "translate") || 0) / 3);
      traces.head.push(-(second(".moxel-head", "translate") || 0) / 3);
    });
    plot(
      row(`${title}: audio (grey), syllables (lines), eyes (coral), face (teal), head (purple)`),
      traces,
      nuclei,
    );
    // A syllable at 400 ms gives stills at 340 and 460. The first five syllables are enough to
    // compare.
    const times = nuclei.slice(0, 5).flatMap(({ t }) => [t - 60, t + 60]);
    strip("60 ms before and after a syllable", times, 144, script);
  }
}

function plot(into: Element, traces: Record<string, number[]>, nuclei: { t: number }[]): void {
  // This may be a fraction. Each window is worked out from its index, so the cut-off halves do not
  // add up and the sound stays in step with the traces.
  const perTick = (WAV.rate * TICK_MS) / 1000;
  const ticks = Math.floor(samples.length / perTick);
  // One unit across is one tick, and the height is four units. The chart is stretched to fit its
  // size, so the strokes are kept from scaling with it.
  const frame = {
    viewBox: `0 0 ${ticks} 4`,
    width: 1440,
    height: 320,
    preserveAspectRatio: "none",
  };
  const chart = into.appendChild(makeSvg(document, "svg", frame));
  const add = (d: string, stroke: string, width = 1.5) =>
    chart.append(
      makeSvg(document, "path", {
        d,
        stroke,
        fill: "none",
        "stroke-width": width,
        "vector-effect": "non-scaling-stroke",
      }),
    );
  for (let i = 0; i < ticks; i++) {
    const peak = Math.max(...samples.subarray(i * perTick, (i + 1) * perTick));
    // The bar is centred on 0.6. A peak of 0.5 runs from 0.25 to 0.95.
    add(`M ${i} ${0.6 - peak * 0.7} v ${peak * 1.4}`, "#8c887e", 2.5);
  }
  for (const { t } of nuclei) add(`M ${t / TICK_MS} 0 v 4`, "#262624", 0.5);
  Object.values(traces).forEach((values, k) => {
    // The traces rest at 2.1, 2.95 and 3.8, one below the other. Since y grows downwards, values
    // are subtracted, and an eye value of 0.4 is drawn at 1.78.
    const points = values.map((value, i) => `${i} ${2.1 + k * 0.85 - value * 0.8}`);
    add(`M ${points.join(" L ")}`, ["#d95742", "#009185", "#6e52a6"][k] ?? "");
  });
}

function buttons(): void {
  const host = draw(main, { size: 320 });
  // No clock or driver is handed in here, unlike in `still`, so this figure runs by itself.
  const life = MoxelLife.attach(host, host);
  life.own({ arms: true, blinks: true });
  const offer = (title: string, names: readonly string[], run: (name: string) => unknown) => {
    const into = row(title);
    for (const name of names)
      into
        .appendChild(make(document, "button", {}, name))
        .addEventListener("click", () => run(name));
  };
  offer("Skins", Object.keys(MOXEL_SKINS), (skin) => applySkin(host, skin));
  offer("Modes", MoxelLife.MODES, (mode) => life.mode(mode));
  offer("Feelings", ["neutral", ...Object.keys(MoxelLife.FEELINGS)], (name) => life.expr(name));
  offer("Gestures", Object.keys(MoxelLife.GESTURES), (id) => life.gesture(id));
  let lastGen = 0;
  offer("Speech", ["with levels", "without levels"], (choice) => {
    // Each click gets a number of its own, which its end message repeats, so a line that ends late
    // can be told from one started after it.
    const gen = ++lastGen;
    const audio = new Audio(URL.createObjectURL(new Blob([wav], { type: "audio/wav" })));
    watchElement(audio, wav, {
      gen,
      // Without levels, the envelope message alone is held back. The others still reach the life,
      // as in the "Levels withheld" sheet.
      out: (message) => (message.kind !== "env" || choice === "with levels") && life.voice(message),
    });
    audio.addEventListener("ended", () => life.voice(endMsg({ gen })));
    return audio.play();
  });
}
