/**
 * NAME     check-project: the project with which Final Cut Pro proves its effects, for tests
 */
import { PLACEHOLDER_URL } from "#main/editing/fcp/proof/sample-check.ts";

interface Step {
  name: string;
  ref?: string;
  params?: string;
  mask?: string;
}
export const SHAPE = '<mask-shape><param name="Radius" key="160" value="3"/></mask-shape>';
/** One effect behind a shape mask. */
export const step = ({ name, ref = "r3", params = "", mask = SHAPE }: Step) =>
  `<filter-video-mask><filter-video name="${name}" ref="${ref}">${params}</filter-video>${mask}</filter-video-mask>`;

/** `noise`: what this Final Cut calls Noise Reduction. */
export function checkProject(steps: readonly string[], noise = "Noise Reduction"): string {
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE fcpxml>
<fcpxml version="1.11"><resources>
<format id="r1" frameDuration="1001/30000s" width="1920" height="1080"/>
<asset id="r2" name="Trip" start="3600s" duration="300300/30000s" hasVideo="1" format="r1"><media-rep kind="original-media" src="${PLACEHOLDER_URL}"/></asset>
<effect id="r3" name="${noise}" uid="HENoiseReduction"/><effect id="r4" name="Color Curves" uid="cc-1"/>
<effect id="r5" name="Custom LUT" uid="FxPlug:14B39AEF-607D-42DF-98DD-DB3DD345E925"/>
</resources><library><event name="Ottervale Scratch"><project name="Skin check"><sequence format="r1" duration="60060/30000s"><spine><asset-clip ref="r2" duration="60060/30000s">${steps.join("")}</asset-clip></spine></sequence></project></event></library></fcpxml>`;
}
