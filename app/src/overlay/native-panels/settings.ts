/**
 * NAME     settings: a native panel beside the main window with some of the settings controls
 * PURPOSE  Changes there are saved like those in the window, and the panel reflects every other change.
 * SCOPE    Exports createNativeSettings, for the wiring of the native panels.
 * NOTES    A key typed into the panel never leaves it: keys are saved from the window.
 */
import { createLog } from "#main/shared/log.ts";
import {
  computeModelsPatch,
  computeSettingsControlAction,
  modelSmartItems,
  NONE,
  providerPopupItems,
  type SwitchKey,
} from "../gates/native-settings.ts";
import { catalogue, MODELS, PROVIDERS, resolveModel } from "#main/providers/models/index.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { Bounds } from "#main/shell/contract.ts";
import { isOpen, type NativeSeat, PANEL_GUTTER } from "./chrome.ts";

const log = createLog("native-settings");

const SETTINGS_PANEL_W = 420;
const SETTINGS_PANEL_H = 460;
const ROWS = 11;
const SETTINGS_ROW_H = 40;
/** The width reserved for the rows' labels. */
const SETTINGS_LABEL_W = 132;
const SETTINGS_ROW_PAD_X = 16;
const SWITCH = { width: 40, height: 22 } as const;
const FIELD_HEIGHT = 26;
const KEY_MAX = 10_000;
const FROM_TOP = 100;

const SWITCHES: readonly { id: SwitchKey; row: number; a11yLabel: string }[] = [
  { id: "smart", row: 2, a11yLabel: "Smart model" },
  { id: "plainCode", row: 5, a11yLabel: "Plain code" },
  { id: "dataGate", row: 6, a11yLabel: "Data gate" },
];
const ROW = { key: 3, provider: 9, model: 10 } as const;

export interface NativeSettings {
  /** Does nothing while the panel is not allowed. */
  mountNativeSettings: () => void;
  destroyNativeSettings: () => void;
  mounted: () => boolean;
  /** Call after every save. */
  syncNativeSettingsControls: (before: Settings, after: Settings) => void;
  follow: () => void;
}

export function createNativeSettings(
  seat: NativeSeat,
  deps: {
    apply: (patch: object) => void;
    hasKey: (provider: string) => boolean;
  },
): NativeSettings {
  const { overlay, send } = seat;
  let isMounted = false;
  /** Handles by control. Controls that the addon could not create are absent. */
  const settingsHandles = new Map<SwitchKey | "apikey" | "provider" | "modelSmart", number>();

  function computeSettingsPanelFrame(): Bounds {
    const size = { width: SETTINGS_PANEL_W, height: SETTINGS_PANEL_H };
    const bounds = seat.windowBounds();
    const area = seat.workArea();
    if (bounds) {
      const beside = Math.round(bounds.x + bounds.width + PANEL_GUTTER);
      // On a small display, overlap the window rather than go off screen.
      const x = Math.min(beside, area.x + area.width - SETTINGS_PANEL_W);
      return { x, y: Math.round(bounds.y), ...size };
    }
    const x = area.x + Math.round((area.width - SETTINGS_PANEL_W) / 2);
    return { x, y: area.y + FROM_TOP, ...size };
  }

  function addControls(scroll: number, settings: Settings): void {
    const x = SETTINGS_LABEL_W + SETTINGS_ROW_PAD_X;
    const wide = SETTINGS_PANEL_W - SETTINGS_LABEL_W - 2 * SETTINGS_ROW_PAD_X;
    const top = (row: number, height: number) =>
      row * SETTINGS_ROW_H + Math.max(0, (SETTINGS_ROW_H - height) / 2);
    const keep = (
      id: Parameters<typeof settingsHandles.set>[0],
      made: { ok: boolean; handle?: number },
    ) => made.ok && made.handle !== undefined && settingsHandles.set(id, made.handle);

    for (const { id, row, a11yLabel } of SWITCHES) {
      const { width, height } = SWITCH;
      const look = { id, initial: Boolean(settings[id]), a11yLabel };
      keep(id, overlay.createSwitch(scroll, x, top(row, height), width, height, look));
    }
    const field = (row: number) => [scroll, x, top(row, FIELD_HEIGHT), wide, FIELD_HEIGHT] as const;
    const { provider } = settings;
    keep(
      "apikey",
      overlay.createSecureField(...field(ROW.key), {
        id: "apikey",
        placeholder: keyPlaceholder(provider),
        maxLength: KEY_MAX,
      }),
    );
    keep(
      "provider",
      overlay.createPopUp(...field(ROW.provider), {
        id: "provider",
        items: settingsProviderItems(),
        selected: provider,
        pullsDown: false,
      }),
    );
    keep(
      "modelSmart",
      overlay.createPopUp(...field(ROW.model), {
        id: "smart-model",
        items: settingsModelSmartItems(provider),
        selected: currentModelSmart(settings),
        pullsDown: false,
      }),
    );
  }

  function keyPlaceholder(provider: string): string {
    return deps.hasKey(provider)
      ? `${provider} key configured — enter a new key to replace`
      : `Paste your ${provider} API key`;
  }

  function refreshSecureFieldPlaceholder(settings = seat.settings()): void {
    const field = settingsHandles.get("apikey");
    if (field) overlay.setSecureFieldPlaceholder(field, keyPlaceholder(settings.provider));
  }

  function handleSettingsControlEvent(event: unknown): void {
    try {
      const action = computeSettingsControlAction(event);
      if (action.kind === "refresh-placeholder") refreshSecureFieldPlaceholder();
      if (action.kind === "apply-patch") deps.apply(action.patch);
      if (action.kind === "apply-models-smart") {
        const { models, provider } = seat.settings();
        const usual = MODELS.get(provider)?.smart;
        deps.apply({ models: computeModelsPatch(models, provider, action.modelValue, usual) });
      }
    } catch (error) {
      log.error("control event failed:", errorMessage(error));
    }
  }

  function mountNativeSettings(): void {
    if (isMounted || !isOpen("settings", seat)) return;
    const { x, y, width, height } = computeSettingsPanelFrame();
    const panel = overlay.createSettingsPanel(x, y, width, height, { theme: "midnight" });
    if (!panel.ok) return;
    const scroll = overlay.createScrollView(panel.handle, 0, 0, width, height, {
      contentH: ROWS * SETTINGS_ROW_H,
      flipped: true,
      overlayScrollers: true,
    });
    if (!scroll.ok || scroll.handle === undefined) {
      overlay.destroySettingsPanel();
      return;
    }
    addControls(scroll.handle, seat.settings());
    overlay.registerSettingsControlCallback(handleSettingsControlEvent);
    isMounted = true;
    send("nativesettings:mounted", {});
  }

  function destroyNativeSettings(): void {
    if (!isMounted) return;
    overlay.unregisterSettingsControlCallback();
    overlay.destroySettingsPanel();
    settingsHandles.clear();
    isMounted = false;
    send("nativesettings:unmounted", {});
  }

  return {
    mounted: () => isMounted,
    destroyNativeSettings,
    mountNativeSettings,
    syncNativeSettingsControls(before, after) {
      if (!isMounted) return;
      for (const { id } of SWITCHES) {
        const handle = settingsHandles.get(id);
        if (handle && before[id] !== after[id]) overlay.setSwitchState(handle, Boolean(after[id]));
      }
      const { provider } = after;
      const isMoved = provider !== before.provider;
      const [providers, models] = [
        settingsHandles.get("provider"),
        settingsHandles.get("modelSmart"),
      ];
      if (providers && isMoved) overlay.setPopUpValue(providers, provider);
      if (models) {
        if (isMoved) overlay.setPopUpItems(models, settingsModelSmartItems(provider));
        overlay.setPopUpValue(models, currentModelSmart(after));
      }
      refreshSecureFieldPlaceholder(after);
    },
    follow() {
      if (!isMounted) return;
      const { x, y, width, height } = computeSettingsPanelFrame();
      overlay.setSettingsPanelFrameAnimated(x, y, width, height, 0);
    },
  };
}

function settingsProviderItems() {
  return providerPopupItems({ providers: PROVIDERS, models: MODELS, packaged: isRealPackaged() });
}

function settingsModelSmartItems(provider: string) {
  return modelSmartItems(catalogue()[provider] ?? null);
}

function currentModelSmart(settings: Settings): string {
  return resolveModel(settings, settings.provider, "smart") ?? NONE;
}
