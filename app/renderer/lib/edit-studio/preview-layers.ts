/**
 * NAME     preview-layers: what the section pages give the preview card to draw
 * SCOPE    Types only
 */
import type { LookPreview } from "./looks/look-preview.ts";

/** `still`: drawn without motion. */
export type PreviewLayer = (CaptionLayer | ZoomLayer | TintLayer) & { still?: boolean };

/** A caption as the file will carry it. */
export interface CaptionLayer extends LookPreview {
  kind: "caption";
  look: string;
  lookLabel: string;
}

export interface ZoomLayer {
  kind: "zoom";
  scale: number;
  anchor: "centre";
  eased: boolean;
}

export interface TintLayer {
  kind: "tint";
  /** A grade. */
  tone?: string;
  /** A film look. */
  look?: string;
  label: string;
}
