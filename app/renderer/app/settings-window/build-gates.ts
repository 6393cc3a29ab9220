/**
 * NAME     build-gates: hides what this build does not have
 * PURPOSE  Users never see development settings, nor words about video editing where it is off.
 * SCOPE    applyPackaged and applyVideoEditing. Until the main process has answered, both hide.
 */
import type { HostInfo } from "#bridge/types/host.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { showOpeningPage } from "./pages.ts";

const all = (selector: string) => document.querySelectorAll<HTMLElement>(selector);

/** The main process refuses developer settings in a packaged build, whatever the page shows. */
export function applyPackaged(host: Partial<HostInfo>): void {
  const packaged = SettingsNav.packagedFrom(host, location.href);
  document.body.dataset["packaged"] = String(packaged);
  for (const element of all("[data-dev-only]")) element.hidden = packaged;
}

export function applyVideoEditing({ videoEditing = false }: Partial<HostInfo>): void {
  for (const element of all("[data-video-only]")) element.hidden = !videoEditing;
  for (const field of all("[data-parked-example]")) {
    const { parkedExample = "" } = field.dataset;
    const example = (field.dataset["example"] ??= field.getAttribute("placeholder") ?? "");
    field.setAttribute("placeholder", videoEditing ? example : parkedExample);
  }
  const shown = document.querySelector<HTMLElement>('#set-tabs [aria-selected="true"]');
  if (shown?.hidden) showOpeningPage();
}
