/**
 * NAME     notch-demo: a small picture of the notch, or of the panel's status pill, during one spoken turn
 * PURPOSE  Shows what to expect while the talk keys are held: listening, thinking, speaking.
 * SCOPE    NotchDemo. Styled by notch-demo.css. The caller gives the host its role and label.
 * NOTES    No timer runs while the host is off screen, the window is hidden or motion is reduced.
 */
import { make, makeSvg } from "../dom/make.ts";

const TOP_RADIUS_RATIO = 0.22;
/** Both radii together, as a share of the height. */
const MAX_RADII_RATIO = 0.74;
const BOTTOM_RADIUS = 14;
const POPPING_RADIUS = 18;
/** On each side of the camera. */
const STATUS_FLANK = 96;
const CUTOUT = { width: 200, height: 32 };
const PILL = { width: 200, height: 40 };

const STAGES = [
  { id: "listening", ms: 2_600, word: "Listening" },
  { id: "thinking", ms: 1_400, word: "Thinking" },
  { id: "speaking", ms: 3_200, word: "Speaking" },
] as const;
const BARS = [
  { height: 9, delay: 0 },
  { height: 14, delay: 0.16 },
  { height: 18, delay: 0.32 },
  { height: 14, delay: 0.12 },
  { height: 9, delay: 0.24 },
];
const SPOKES = 12;
const SPOKE_MS = 1_000 / 12;
const SPOKE_RADIUS_PX = 5.6;
const FAINTEST_SPOKE = 0.16;

export type Stage = (typeof STAGES)[number]["id"];
export type Shape = "notch" | "pill";

export interface StageSize {
  width: number;
  height: number;
  /** The radius of the top corners, and of the bottom ones. */
  top: number;
  bottom: number;
}

/** The outline's width and height are those of the closed notch at every stage. */
export function stageSize(stage: Stage, shape: Shape): StageSize {
  if (shape === "pill") return { ...PILL, top: PILL.height / 2, bottom: PILL.height / 2 };
  const { width, height } = CUTOUT;
  const bottom = stage === "thinking" ? POPPING_RADIUS : BOTTOM_RADIUS;
  return {
    width: width + 2 * (topRadius(height, BOTTOM_RADIUS) + STATUS_FLANK),
    height,
    top: topRadius(height, bottom),
    bottom,
  };
}

function topRadius(height: number, bottom: number): number {
  return Math.max(0, Math.min(TOP_RADIUS_RATIO * height, MAX_RADII_RATIO * height - bottom));
}

/** The notch's outline: its top corners flare outwards into the screen's edge. */
export function sleevePath(w: number, h: number, t: number, b: number): string {
  return [
    `M0 0A${t} ${t} 0 0 1 ${t} ${t}V${h - b}`,
    `Q${t} ${h} ${t + b} ${h}H${w - t - b}`,
    `Q${w - t} ${h} ${w - t} ${h - b}V${t}`,
    `A${t} ${t} 0 0 1 ${w} 0Z`,
  ].join("");
}

export function pillPath(w: number, h: number): string {
  const r = h / 2;
  return `M${r} 0H${w - r}A${r} ${r} 0 0 1 ${w - r} ${h}H${r}A${r} ${r} 0 0 1 ${r} 0Z`;
}

export interface NotchDemoHandle {
  /** Stops the timers until something that decides whether to run changes. */
  stop: () => void;
  /** Call it when the window is hidden or shown: the page of a hidden window still counts as visible. */
  setAway: (isAway: boolean) => void;
  destroy: () => void;
}

/** Returns null if the host already has a preview. */
export function mount(host: HTMLElement, { shape }: { shape: Shape }): NotchDemoHandle | null {
  if (host.dataset["shape"]) return null;
  host.dataset["shape"] = shape;
  const doc = host.ownerDocument;
  const page = doc.defaultView ?? window;
  const parts = draw(doc, shape);
  host.append(...parts.elements);

  const stillness = page.matchMedia("(prefers-reduced-motion: reduce)");
  let at = 0;
  let head = 0;
  let isOnScreen = false;
  let isWindowAway = false;
  let stageTimer: number | null = null;
  let spinTimer = 0;

  function paintStage(): void {
    const { id, word } = stageAt(at);
    const { width, height, top, bottom } = stageSize(id, shape);
    const outline =
      shape === "pill" ? pillPath(width, height) : sleevePath(width, height, top, bottom);
    parts.outline.setAttribute("d", outline);
    parts.word.textContent = word;
    host.dataset["stage"] = id;
    parts.status.classList.remove("is-in");
    parts.status.getBoundingClientRect(); // replays the entrance
    parts.status.classList.add("is-in");
  }

  function paintSpinner(): void {
    for (const [i, spoke] of parts.spokes.entries()) {
      const age = (head - i + SPOKES) % SPOKES;
      spoke.style.opacity = String(Math.max(FAINTEST_SPOKE, 1 - 0.09 * age));
    }
    head = (head + 1) % SPOKES;
  }

  function scheduleNext(): void {
    stageTimer = page.setTimeout(() => {
      at = (at + 1) % STAGES.length;
      paintStage();
      scheduleNext();
    }, stageAt(at).ms);
  }

  function stop(): void {
    if (stageTimer !== null) page.clearTimeout(stageTimer);
    stageTimer = null;
    page.clearInterval(spinTimer);
  }

  function decide(): void {
    const runs = isOnScreen && !isWindowAway && !doc.hidden && !stillness.matches;
    host.classList.toggle("is-still", !runs);
    if (runs) {
      if (stageTimer !== null) return;
      scheduleNext();
      spinTimer = page.setInterval(paintSpinner, SPOKE_MS);
      return;
    }
    stop();
    if (!stillness.matches || at === 0) return;
    at = 0;
    paintStage();
  }

  const watcher = new IntersectionObserver((entries) => {
    isOnScreen = entries.at(-1)?.isIntersecting === true;
    decide();
  });
  watcher.observe(host);
  doc.addEventListener("visibilitychange", decide);
  stillness.addEventListener("change", decide);
  paintStage();
  paintSpinner();
  return {
    stop,
    setAway(isAway) {
      isWindowAway = isAway;
      decide();
    },
    destroy() {
      stop();
      watcher.disconnect();
      doc.removeEventListener("visibilitychange", decide);
      stillness.removeEventListener("change", decide);
    },
  };
}

export const NotchDemo = Object.freeze({ stageSize, sleevePath, pillPath, mount });

const stageAt = (at: number) => STAGES[at] ?? STAGES[0];

function draw(doc: Document, shape: Shape) {
  const { width, height } = stageSize("listening", shape);
  const outline = makeSvg(doc, "path");
  const picture = makeSvg(
    doc,
    "svg",
    { class: "nd-shape", viewBox: `0 0 ${width} ${height}`, "aria-hidden": "true" },
    outline,
  );
  const word = make(doc, "span", { class: "nd-word" });
  const bars = BARS.map((it) => {
    const bar = make(doc, "i", { class: "nd-bar" });
    bar.style.height = `${it.height}px`;
    bar.style.animationDelay = `${it.delay}s`;
    return bar;
  });
  const spokes = Array.from({ length: SPOKES }, (_, i) => {
    const spoke = make(doc, "i", { class: "nd-spoke" });
    spoke.style.transform = `rotate(${(i * 360) / SPOKES}deg) translateY(-${SPOKE_RADIUS_PX}px)`;
    return spoke;
  });
  const status = make(
    doc,
    "div",
    { class: "nd-status" },
    word,
    shape === "notch" ? make(doc, "span", { class: "nd-cutout" }) : null,
    make(
      doc,
      "span",
      { class: "nd-ind" },
      make(doc, "span", { class: "nd-bars" }, ...bars),
      make(doc, "span", { class: "nd-spin" }, ...spokes),
    ),
  );
  return { elements: [picture, status], outline, status, word, spokes };
}
