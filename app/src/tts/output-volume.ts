/**
 * NAME     output-volume: parses the system's volume line
 * PURPOSE  Decides whether the speakers are silent. A line that cannot say counts as audible.
 * SCOPE    parseVolumeSettings, isOutputSilent
 */
export interface VolumeReading {
  /** 0 to 100. Null for outputs that report none, such as HDMI. */
  volume: number | null;
  muted: boolean | null;
}

/** Reads `output volume:44, input volume:48, alert volume:100, output muted:false`. */
export function parseVolumeSettings(text: string | null = ""): VolumeReading {
  const volume = /output volume:\s*(\d*)/i.exec(text ?? "")?.[1];
  const muted = /output muted:\s*(true|false|)/i.exec(text ?? "")?.[1];
  return {
    volume: volume ? Number(volume) : null,
    muted: muted ? muted.toLowerCase() === "true" : null,
  };
}

export function isOutputSilent(reading?: VolumeReading | null): boolean {
  return reading?.muted === true || reading?.volume === 0;
}
