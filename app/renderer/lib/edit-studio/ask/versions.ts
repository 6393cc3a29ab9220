/**
 * NAME     versions: Undo and Redo of a made edit, a version at a time
 */
import { isRecord } from "#page/lib/common/records.ts";
import { isOk } from "../shell/answers.ts";
import { button, el, pict, shortcut } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { takeBackLast } from "../timeline/hand-card.ts";
import type { History } from "../view/index.ts";

export type Way = "undo" | "redo";

export function historyButtons(page: StudioPage, { undo, redo }: History): HTMLElement {
  const buttons = [undo, redo].flatMap((it) => (it ? [it] : []));
  return el(
    "div",
    { class: "ws-history" },
    buttons.map(({ key, id, name, keys, disabled }) =>
      button(
        {
          key,
          label: pict(id),
          name,
          class: "ot-icon",
          disabled,
          attributes: { "aria-keyshortcuts": shortcut(keys), title: name },
        },
        () => void travel(page, id === "redo" ? "redo" : "undo", key),
      ),
    ),
  );
}

/** Asked of Moxel, aloud. The page answers also when there is nothing to undo. */
export function travelAsked(page: StudioPage, way: Way): void {
  const { header } = page.state.shown ?? {};
  if (!header || page.state.travelling) return;
  if (header.ask?.busy) page.sayHeld();
  else if (header.history?.[way]?.disabled === false) void travel(page, way);
  else page.say(`There’s nothing to ${way}`);
}

/**
 * Shows the version before or after. `key` is the button that keeps the focus. Undo first takes back the changes
 * made by hand that wait, one at a time: another version would drop them.
 */
export async function travel(page: StudioPage, way: Way, key?: string): Promise<void> {
  const { state, studio } = page;
  if (state.travelling || state.hands.sending || state.shown?.sheet) return;
  const { history } = state.st ?? {};
  const target = (way === "undo" ? history?.back : history?.forward)?.version;
  const control = state.shown?.header.history?.[way];
  const isHeld = !control || control.disabled;
  if (way === "undo" && !isHeld && takeBackLast(page)) return;
  if (!target) return;
  if (isHeld) return page.sayHeld();

  state.travelling = true;
  page.render();
  const answer = await page.send(way === "undo" ? studio.undo() : studio.redo());
  state.travelling = false;
  const direction = way === "undo" ? "back" : "forward";
  const given = isRecord(answer) && typeof answer["line"] === "string" ? answer["line"] : null;
  const shown = state.st?.edit?.revision ?? target;
  page.say(
    isOk(answer)
      ? `${way === "undo" ? "Back" : "Forward"} to version ${shown}`
      : given || `Couldn’t go ${direction} to version ${target}`,
  );
  if (!key) return;
  const isGone = key === "history.redo" && !state.shown?.header.history?.redo;
  page.returnTo(isGone ? "history.undo" : key); // the user may be typing by now
}
