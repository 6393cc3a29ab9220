/**
 * NAME     calendar-row: the Connectors page's calendar row
 * PURPOSE  The grant belongs to the system, so the row is read again whenever the window returns.
 * SCOPE    startConnectors, refreshConnectors
 * NOTES    The page has no tab while the main process does not answer about a calendar.
 */
import { ConnectorsView } from "#page/lib/settings/connectors-view.ts";
import { createLog, noAnswerIn } from "#page/lib/common/log.ts";
import { byId } from "../elements.ts";

const noAnswer = noAnswerIn(createLog("calendar"));

let reading = 0;

export async function startConnectors(): Promise<void> {
  const { ov } = window;
  byId("calendar-about").textContent = ConnectorsView.CAL_ABOUT;
  byId("calendar-action").addEventListener("click", () => void act());
  const answers = await ov.calendarStatus().then(
    () => true,
    () => false,
  );
  byId("tab-connectors").hidden = !answers;
}

/** Of several reads, only the latest is shown. */
export async function refreshConnectors(): Promise<void> {
  const { ov } = window;
  const mine = ++reading;
  const view = ConnectorsView.calendarView(await ov.calendarStatus().catch(noAnswer));
  const now = view.state === "on" ? await ov.calendarCurrent().catch(noAnswer) : null;
  if (mine !== reading) return;
  const { state, pill, action = "", actionLabel = "" } = view;
  byId("calendar-state").textContent = pill;
  byId("calendar-state").dataset["tone"] = state === "on" ? "ok" : state;
  byId("calendar-note").textContent = ConnectorsView.calendarNote(view, now);
  byId("calendar-action").hidden = !action;
  byId("calendar-action").dataset["action"] = action;
  byId("calendar-action").textContent = actionLabel;
}

async function act(): Promise<void> {
  const { ov } = window;
  const button = byId("calendar-action");
  if (button.dataset["action"] === "open-settings") return void ov.calendarOpenAccess();
  if (button.ariaBusy) return;
  button.ariaBusy = "true"; // not disabled, which would lose the focus
  await ov.calendarRequestAccess().catch(noAnswer);
  button.ariaBusy = null;
  await refreshConnectors();
}
