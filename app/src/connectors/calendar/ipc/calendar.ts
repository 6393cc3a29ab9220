/**
 * NAME     calendar: the channels of the calendar's row in Settings
 * PURPOSE  The user sees whether the calendar can be read, and grants it there.
 * SCOPE    registerCalendarIpc
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { CalendarDetector } from "../calendar-detect.ts";

/** The page may open web addresses only, so this one stays here. */
const CALENDAR_PRIVACY_PANE_URL =
  "x-apple.systempreferences:com.apple.settings.PrivacySecurity.extension?Privacy_Calendars";

export function registerCalendarIpc({
  channels,
  fromTrustedFrame,
  openExternal,
  detector,
}: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  openExternal: (address: string) => Promise<void>;
  detector: CalendarDetector;
}): void {
  channels.handle(
    "calendar:status",
    fromTrustedFrame,
    () => ({
      ok: true,
      available: detector.available(),
      authStatus: detector.authStatus(),
      active: detector.active(),
    }),
    { ok: false },
  );
  channels.handle(
    "calendar:current",
    fromTrustedFrame,
    () => ({ ok: true, meeting: detector.getCurrentMeeting() }),
    { ok: false, meeting: null },
  );
  channels.handle("calendar:request-access", fromTrustedFrame, detector.requestAccess);
  channels.handle("calendar:open-access", fromTrustedFrame, () => {
    openExternal(CALENDAR_PRIVACY_PANE_URL).catch(() => {});
    return { ok: true };
  });
}
