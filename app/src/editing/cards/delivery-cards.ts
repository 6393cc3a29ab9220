/**
 * NAME     delivery-cards: the questions on the way from a running edit to a delivered one
 */
import { isCount, isNumber, isPositiveCount } from "#main/shared/values.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import { amountText } from "./price.ts";
import { type LaneCard, sheet } from "./sheet.ts";
import { cleanName, curl, minutesText, movieName } from "./text.ts";

type Name = string | null | undefined;

export function importCard(edit: { project?: Name; library?: Name; more?: number }): LaneCard {
  const library = cleanName(edit.library, 40);
  const { more } = edit;
  const others = isPositiveCount(more)
    ? ` and ${more} clip ${more === 1 ? "project" : "projects"}`
    : "";
  return sheet("import", {
    title: `Add your edit to ${library ? `your ${library} library` : "Final Cut Pro"}?`,
    subline: `“${movieName(edit.project) || "your edit"}”${others}`,
  });
}

/** `more`: the agent messages asked for. */
export function budgetCard({ name, more }: { name?: Name; more?: number | null }): LaneCard {
  if (isNumber(more) && more > 0) {
    return sheet("budget", {
      title: "Your edit needs a little more to finish.",
      subline: `About ${amountText(more)}`,
    });
  }
  const card = sheet("budget", {
    title: "Your edit has used what you approved.",
    subline: `I can’t say how much more ${cleanName(name) || "your recording"} needs.`,
  });
  // A yes to an unknown amount approves nothing.
  return { ...card, actions: card.actions.filter(({ id }) => id !== "video-budget-yes") };
}

/** The job's own question, before it changes something. */
export function confirmCard({ ask, why }: { ask: string; why: string }): LaneCard {
  return sheet("confirm", { title: cleanName(ask, 160), subline: cleanName(why, 160) });
}

/** Names the project in full: an earlier version may stand beside it. */
export function timelineCard({ project, event }: { project?: Name; event?: Name }): LaneCard {
  const place = cleanName(event, 40);
  return sheet("timeline", {
    title: `Open “${cleanName(project, 80) || "your edit"}” in Final Cut Pro’s timeline`,
    subline: `Double-click it in ${place ? `the “${place}” event` : "the browser"}. The steps come up once it’s open.`,
  });
}

/** For an editor whose steps are only known from its own menus. */
export function editorCard({ label, project }: { label: string; project?: Name }): LaneCard {
  return sheet("timeline", {
    title: `Open your project in ${label}`,
    subline: `The steps that bring in “${movieName(project) || "your edit"}” come up once it’s in front.`,
  });
}

export function sequenceCard({ project }: { project?: Name }): LaneCard {
  return sheet("timeline", {
    title: `Open “${cleanName(project, 80) || "your edit"}” in Premiere Pro’s Timeline`,
    subline: "Double-click it in the Project panel. The steps come up once it’s open.",
  });
}

/** `why`: the cause as a clause. Moxel also says it aloud, unless there are no credits left. */
export function carryOnCard({ name, why = "" }: { name?: Name; why?: string }): LaneCard {
  const cause = capitalised(curl(why)) || "It stopped part-way";
  return sheet("carry-on", {
    title: `Carry on with ${cleanName(name) || "your edit"}?`,
    subline: `${cause}. What was done is kept.`,
  });
}

export function exportCard({ project }: { project?: Name }): LaneCard {
  return sheet("export", {
    title: "Export the movie now?",
    subline: `“${movieName(project) || "your edit"}” is in your editor.`,
  });
}

export function editorOffCard(): LaneCard {
  return sheet("editor-off", {
    title: "The editor is switched off.",
    subline: "Your edit is kept as it is.",
  });
}

/** Names the edit: the user may have meant another recording. */
export function cantChangeCard({ name, why }: { name?: Name; why?: Name }): LaneCard {
  return sheet("cant-change", {
    title: `I can’t make that change to “${cleanName(name, 80) || "your edit"}”.`,
    subline: capitalised(cleanName(why, 160)) || "Your edit is as it was.",
  });
}

/** "Editing C0004 · step 4 of 11 · about 3 min left" */
export function progressLine(edit: {
  name?: Name;
  done?: number;
  total?: number;
  eta_s?: number | null;
}): string {
  const { done, total } = edit;
  const left = minutesText(edit.eta_s);
  return [
    `Editing ${cleanName(edit.name) || "your recording"}`,
    isCount(done) && isPositiveCount(total) && `step ${Math.min(done, total)} of ${total}`,
    left && `${left} left`,
  ]
    .filter(Boolean)
    .join(" · ");
}
