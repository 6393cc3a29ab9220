/**
 * NAME     hand-guides: the steps in Final Cut that only the user's own hand can do
 */
import type { GuideDefinition, GuideStep } from "../guide.ts";
import { CHECK_CUBE, LUT_CLIP } from "./check-projects.ts";
import type { HandKind } from "./store.ts";

/**
 * What a guide has to name on screen. The folder matters to the Custom LUT guide alone, which
 * sends the user there for the cube file.
 */
interface Place {
  /** The check project's name. */
  project: string;
  /** Where the check LUT lies. */
  folder: string;
}

/**
 * Comes first in each guide, with the project's name as its label. A Custom LUT project names its
 * clip, the others just say "its clip".
 */
const open = (project: string, clip = "its clip"): GuideStep => ({
  title: `In the Ottervale Scratch library, open "${project}" and select ${clip}`,
  targetLabel: project,
});

/**
 * Being a full record over HandKind, it fails to compile when a kind is added without a guide. The
 * values that a guide asks for have to agree with what handKinds looks for: amount and sharpness
 * for noise reduction, for example. A changed step here needs a matching change there and in the
 * read-back.
 */
export const GUIDES: Readonly<Record<HandKind, (place: Place) => GuideDefinition>> = {
  "noise-reduction": ({ project }) => ({
    goal: "Show Final Cut's Noise Reduction to Ottervale once",
    phases: [
      open(project),
      { title: "Open the Effects browser", targetLabel: "Effects" },
      {
        title: "Search for Noise Reduction and drag it onto the clip",
        targetLabel: "Noise Reduction",
      },
      {
        title: "In the video inspector, set its Amount to High and its Sharpness to Medium",
        targetLabel: "Amount",
      },
    ],
  }),
  // One guide covers two effects, because both are read from a single export. It names the Luma
  // and the Hue vs Saturation curve, the same two that handKinds checks.
  curves: ({ project }) => ({
    goal: "Show Final Cut's curves to Ottervale once",
    phases: [
      open(project),
      {
        title:
          "Add Color Curves from the Effects browser and drag the Luma curve's top point down a little",
        targetLabel: "Color Curves",
      },
      {
        title:
          "Add Hue/Saturation Curves and, in Hue vs Saturation, pull a point on the red side down a little",
        targetLabel: "Hue/Saturation Curves",
      },
    ],
  }),
  "skin-colour": ({ project }) => ({
    goal: "Pick your skin once for the touch-up",
    phases: [
      open(project),
      {
        title:
          'In the video inspector, on "Skin smooth", click the mask button and choose Add Color Mask',
        targetLabel: "Skin smooth",
      },
      {
        title: "Drag once across bare cheek skin: not hair, lips, eyes or the background",
        targetLabel: "Color Mask",
      },
    ],
  }),
  "custom-lut": ({ project, folder }) => ({
    goal: "Show Final Cut's Custom LUT effect to Ottervale once",
    phases: [
      open(project, `"${LUT_CLIP}"`),
      {
        title: "Search the Effects browser for Custom LUT and drag it onto the clip",
        targetLabel: "Custom LUT",
        doneLabel: "Input Color Space",
      },
      {
        title: `In the inspector, open the LUT menu, choose Choose Custom LUT… and pick "${CHECK_CUBE}" in ${folder}`,
        targetLabel: "LUT",
        doneLabel: "Ottervale check",
      },
    ],
  }),
};
