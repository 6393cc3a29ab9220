/**
 * NAME     app-menu: the menu bar, as data
 * PURPOSE  Places the standard commands by each system's convention, and labels the update item
 *          with its action.
 * SCOPE    appMenuTemplate, updateMenuItem
 * NOTES    Close is a custom item: the system's role would destroy the window that hosts the main
 *          page.
 */
import type { UpdateState, UpdateStatus } from "#bridge/types/update.ts";
import { attempt } from "#main/shared/errors.ts";
import type { MenuItem } from "#main/shell/contract.ts";

const CHECKABLE: readonly UpdateStatus[] = ["idle", "current", "available", "error"];

type Offered = Partial<Pick<UpdateState, "status" | "version">> | null;
interface UpdateActions {
  onCheck?: () => unknown;
  onInstall?: () => unknown;
}

export function updateMenuItem(
  state: Offered | undefined,
  { onCheck, onInstall }: UpdateActions = {},
): MenuItem {
  const { status = "inert", version } = state ?? {};
  if (status === "ready")
    return item(["Restart to Update", version].filter(Boolean).join(" "), onInstall);
  return { ...item("Check for Updates…", onCheck), enabled: CHECKABLE.includes(status) };
}

export function appMenuTemplate({
  appName = "Ottervale",
  onClose,
  onSettings,
  update,
  dev = false,
}: {
  appName?: string;
  onClose?: () => unknown;
  onSettings?: () => unknown;
  update?: UpdateActions & { state: Offered };
  dev?: boolean;
} = {}): MenuItem[] {
  const separator: MenuItem = { type: "separator" };
  return [
    {
      label: appName,
      submenu: [
        { role: "about", label: `About ${appName}` },
        ...(update ? [updateMenuItem(update.state, update)] : []),
        separator,
        { ...item("Settings…", onSettings), accelerator: "CommandOrControl+," },
        separator,
        { role: "hide", label: `Hide ${appName}` },
        { role: "hideOthers" },
        { role: "unhide", label: "Show All" },
        separator,
        { role: "quit", label: `Quit ${appName}` },
      ],
    },
    { role: "editMenu" },
    ...(dev ? [{ role: "viewMenu" } satisfies MenuItem] : []),
    {
      label: "Window",
      submenu: [
        { role: "minimize" },
        { role: "zoom" },
        { ...item("Close", onClose), accelerator: "CommandOrControl+W" },
        separator,
        { role: "front" },
      ],
    },
  ];
}

function item(label: string, action?: () => unknown): MenuItem {
  return { label, click: () => void attempt(() => action?.()) };
}
