/**
 * NAME     check-facts: what an FCPXML text says about a skin check project
 * SCOPE    checkFacts, for the text as it was written and as Final Cut exported it
 */
import { parseXml, type XmlElement } from "#main/editing/story/harvest/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import {
  cut,
  type EffectId,
  EFFECTS,
  type Refusal,
  STEP_NAMES,
  type StepId,
} from "./effect-tables.ts";

export interface CheckValue {
  name: string;
  key: string | null;
  value: string | null;
  keyframes?: string[];
}
export interface CheckStep {
  step: StepId;
  name: string;
  effect: EffectId | null;
  uid: string | null;
  params: CheckValue[];
  maskKeys: string[];
  shapes: number;
}
export interface CheckProjectFacts {
  ok: true;
  project: string | null;
  event: string | null;
  frameDuration: string | null;
  duration: string | null;
  steps: CheckStep[];
  media: {
    ref: string;
    start: string | null;
    format: string | null;
    duration: string | null;
  } | null;
}
export interface Resources {
  root: XmlElement;
  byId: ReadonlyMap<string, XmlElement>;
}

/** Every element below, in the document's order. */
export function* below(element: XmlElement, name: string): Generator<XmlElement> {
  for (const child of element.children) {
    if (child.name === name) yield child;
    yield* below(child, name);
  }
}
export const childrenOf = (element: XmlElement, name: string): XmlElement[] =>
  element.children.filter((child) => child.name === name);
export const attribute = (element: XmlElement | undefined, name: string): string | null =>
  element?.attrs.get(name) ?? null;

export function readExport(text: string): ({ ok: true } & Resources) | Refusal {
  let root: XmlElement;
  try {
    root = parseXml(text);
  } catch (error) {
    return { ok: false, why: `the file could not be read: ${cut(errorMessage(error), 100)}` };
  }
  if (root.name !== "fcpxml")
    return { ok: false, why: "that file is not a Final Cut project export" };
  const byId = new Map<string, XmlElement>();
  for (const kind of ["effect", "format", "asset"]) {
    for (const element of below(root, kind)) {
      const id = attribute(element, "id");
      if (id) byId.set(id, element);
    }
  }
  return { ok: true, root, byId };
}

/** The effect that a filter names. */
export function effectOf(filter: XmlElement, { byId }: Resources): XmlElement | null {
  const resource = byId.get(attribute(filter, "ref") ?? "");
  return resource?.name === "effect" ? resource : null;
}

export function checkFacts(text: string): CheckProjectFacts | Refusal {
  const read = readExport(text);
  if (!read.ok) return read;
  const { root, byId } = read;
  const [project] = below(root, "project");
  const [event] = below(root, "event");
  const [sequence] = project ? below(project, "sequence") : [];
  const format = byId.get(attribute(sequence, "format") ?? "");
  const clip = [...below(root, "asset-clip")].find(
    (one) => byId.get(attribute(one, "ref") ?? "")?.name === "asset",
  );
  const asset = byId.get(attribute(clip, "ref") ?? "");
  return {
    ok: true,
    project: attribute(project, "name"),
    event: attribute(event, "name"),
    frameDuration: attribute(format, "frameDuration"),
    duration: attribute(sequence, "duration"),
    steps: [...below(root, "filter-video-mask")].flatMap((mask) => stepOf(mask, read) ?? []),
    media: asset
      ? {
          ref: attribute(asset, "id") ?? "",
          start: attribute(asset, "start"),
          format: attribute(asset, "format"),
          duration: attribute(asset, "duration"),
        }
      : null,
  };
}

export function stepNamed(name: string | null): StepId | null {
  const found = Object.entries(STEP_NAMES).find(([, one]) => one === name);
  return found ? (found[0] as StepId) : null;
}

function stepOf(mask: XmlElement, resources: Resources): CheckStep | null {
  const [filter] = childrenOf(mask, "filter-video");
  const step = stepNamed(attribute(filter, "name"));
  if (!filter || !step) return null;
  const resource = effectOf(filter, resources);
  const label = attribute(resource ?? undefined, "name");
  const [effect] = Object.entries(EFFECTS).find(([, one]) => one.label === label) ?? [];
  const shapes = childrenOf(mask, "mask-shape");
  const keys = shapes.flatMap((shape) =>
    [...below(shape, "param")].flatMap((param) => attribute(param, "key") ?? []),
  );
  return {
    step,
    name: STEP_NAMES[step],
    effect: (effect as EffectId | undefined) ?? null,
    uid: attribute(resource ?? undefined, "uid"),
    params: childrenOf(filter, "param").flatMap((param) => valueOf(param) ?? []),
    maskKeys: [...new Set(keys)],
    shapes: shapes.length,
  };
}

export function valueOf(param: XmlElement): CheckValue | null {
  const name = attribute(param, "name");
  if (name === null) return null;
  const [key, value] = [attribute(param, "key"), attribute(param, "value")];
  const keyframes = [...below(param, "keyframe")].map((one) => attribute(one, "value") ?? "");
  const isMoving = value === null && keyframes.length > 0;
  return { name, key, value, ...(isMoving && { keyframes }) };
}
