/**
 * NAME     cards: the lists of tasks and of the team beside the office
 * PURPOSE  They say in words what the office shows in pictures.
 * SCOPE    tasksCard, teamCard
 */
import { make } from "../../dom/make.ts";
import { Moxel3DStills } from "../../moxel3d-stills/index.ts";
import { type HqMoxel, type HqTask, type Sim, spotById } from "../sim/index.ts";
import { doingWords, progressWords } from "./words.ts";

/**
 * The element is built once and stays in the page. `paint` brings its contents up to date and may
 * be called as often as wanted, since unchanged words cause no change to the page.
 */
export interface Card {
  readonly element: HTMLElement;
  paint(sim: Sim): void;
}

export interface TeamCard extends Card {
  /** Draws the faces in 3D if the setting says so and the computer can. */
  paintFaces(look: unknown): void;
}

const FACE_PX = 34;

/**
 * Without `onSample` the card has no sample button.
 */
export function tasksCard(page: Document, onSample?: () => void): Card {
  const count = make(page, "span");
  const list = make(page, "ul");
  const title = make(page, "h3", {}, "Tasks ", count);
  const empty = make(page, "p", {}, "When Ottervale works for you, you see it here.");
  const element = make(page, "section", { class: "tw-card tw-tasks" }, title, empty, list);
  if (onSample) {
    const sample = make(page, "button", { class: "ot-btn" }, "Run a sample");
    sample.addEventListener("click", onSample);
    element.append(sample);
  }
  // The rows as last painted, in JSON. An empty list gives "[]", which differs from this first
  // value, so the first paint goes through even without tasks and sets the hint and the count.
  let painted = "";
  return {
    element,
    paint(sim) {
      // The sim's list is shown back to front. toReversed works on a copy, so the order in the sim
      // stays as it is.
      const rows = sim
        .tasks()
        .toReversed()
        .map((task) => rowOf(task, sim));
      const now = JSON.stringify(rows);
      if (now === painted) return;
      painted = now;
      // Failed tasks stay in the list but do not count as open. At zero the count is left blank.
      const open = sim
        .tasks()
        .filter(({ status }) => status !== "done" && status !== "failed").length;
      count.textContent = open > 0 ? `${open} open` : "";
      empty.hidden = rows.length > 0;
      list.replaceChildren(...rows.map((row) => taskRow(page, row)));
    },
  };
}

/**
 * Plain data, because rows are compared as JSON. Whatever taskRow shows must come from here, or a
 * change to it would not trigger a repaint.
 */
interface Row {
  title: string;
  meta: string;
  skin: string | null;
  /** From 0 to 100, or null while the end is unknown. */
  percent: number | null;
  isOpen: boolean;
}

function rowOf(task: HqTask, sim: Sim): Row {
  const moxel = sim.moxels().find(({ id }) => id === task.moxel);
  // A done task counts as full without asking the sim. Otherwise null stays null, and 0.456
  // becomes 46 percent.
  const progress = task.status === "done" ? 1 : sim.progressOf(task);
  const words = progressWords(task, progress);
  // A waiting task shows no name, even if a Moxel is already set on it.
  const who = moxel && task.status !== "waiting" ? `${moxel.name} · ` : "";
  return {
    title: task.title,
    meta: who + words,
    skin: moxel?.skin ?? null,
    percent: progress === null ? null : Math.round(progress * 100),
    isOpen: task.status !== "done" && task.status !== "failed",
  };
}

function taskRow(page: Document, { title, meta, skin, percent, isOpen }: Row): HTMLElement {
  const fill = make(page, "i");
  if (percent !== null) fill.style.width = `${percent}%`;
  const range = { "aria-valuemin": 0, "aria-valuemax": 100, "aria-valuenow": percent };
  const bar = make(
    page,
    "div",
    {
      class: percent === null ? "tw-bar is-endless" : "tw-bar",
      role: "progressbar",
      "aria-label": title,
      ...range,
    },
    fill,
  );
  const dot = make(page, "span", { class: "tw-dot", "data-skin": skin });
  const parts = [dot, make(page, "b", {}, title), make(page, "small", {}, meta)];
  // Closed tasks get no bar. Their words alone tell how they ended.
  return make(page, "li", {}, ...parts, isOpen ? bar : null);
}

export function teamCard(page: Document, five: readonly HqMoxel[]): TeamCard {
  // The same small elements are put into the rows below and found again by `paint`, so an update
  // touches one line of text and never rebuilds a row.
  const doing = new Map(five.map(({ id }) => [id, make(page, "small")]));
  const faces = five.map(({ skin }) => {
    const src = `look/moxel/${skin}.svg`;
    return make(page, "img", { class: "tw-face", src, width: FACE_PX, height: FACE_PX, alt: "" });
  });
  const rows = five.map(({ id, name }, i) =>
    make(page, "li", {}, faces[i], make(page, "b", {}, name), doing.get(id)),
  );
  const list = make(page, "ul", {}, ...rows);
  const element = make(page, "section", { class: "tw-team", "aria-label": "Team" }, list);
  return {
    element,
    paintFaces(look) {
      // Faces were made in the order of `five`, so the index pairs each image with its Moxel.
      for (const [i, { skin }] of five.entries()) {
        const face = faces[i];
        if (face) Moxel3DStills.paint(face, skin, look);
      }
    },
    paint(sim) {
      for (const moxel of sim.moxels()) {
        const task = sim.task(moxel.task);
        const words = doingWords(moxel, task, spotById(task?.spot));
        const line = doing.get(moxel.id);
        // Comparing first spares the page a change when a Moxel is still doing the same thing.
        if (line && line.textContent !== words) line.textContent = words;
      }
    },
  };
}
