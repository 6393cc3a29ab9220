/**
 * NAME     key-rules: the FCPXML key of a Motion template's control
 * PURPOSE  Final Cut addresses a control by its object's place in the scene. A derived key is a
 *          candidate until a project shows it set.
 * NOTES    "stored": the rule gives the keys that Final Cut itself stored. "file-refs": it rests on
 *          the references inside template files alone.
 */
export const ROOT_KEY = "9999";

export type Seen = "stored" | "file-refs";
export interface SceneObject {
  id: string;
  /** The element's name. */
  tag: string;
  name: string;
  /** Such as "Rig". */
  kind: string | null;
  parent: SceneObject | null;
}
export interface Scene {
  /** By id, in the file's order. */
  objectTable: ReadonlyMap<string, SceneObject>;
  /** By container: the tags of the objects that the template's own references reach through it. */
  containers: ReadonlyMap<string, ReadonlySet<string>>;
}
export type KeyAnswer = { key: string; seen: Seen } | { key: null; seen: null; why: string };

interface Rule {
  /** Put before the object's id. */
  container: string | null;
  seen: Seen;
}
export const KEY_RULE = {
  top: { container: null, seen: "stored" },
  filter: { container: "3", seen: "stored" },
  behavior: { container: "4", seen: "file-refs" },
  style: { container: "5", seen: "file-refs" },
  groupChild: { container: null, seen: "stored" },
  rigWidget: { container: "100", seen: "stored" },
} as const satisfies Record<string, Rule>;

const CONTAINER_TAGS: ReadonlyMap<string, string> = new Map([
  ["3", "filter"],
  ["4", "behavior"],
  ["5", "style"],
  ["100", "scenenode"],
]);
export const isContainer = (segment: string): boolean => CONTAINER_TAGS.has(segment);

const CHANNEL = /^\d{1,12}(?:\/\d{1,12}){0,15}$/;

/** `channel` is a path such as "./2/100". */
export function keyOf(scene: Scene, objectId: string, channel: string): KeyAnswer {
  const refused = (why: string) => ({ key: null, seen: null, why });
  const path = channel.replace(/^\.\//, "");
  if (!CHANNEL.test(path)) return refused("the channel is not a channel path");
  const object = scene.objectTable.get(objectId);
  if (!object) return refused("the published object is not in the template");

  const segments = [ROOT_KEY];
  let seen: Seen = "stored";
  for (const step of chainOf(object)) {
    const rule = ruleOf(step);
    if (!rule) {
      const place = step.parent ? `a ${shown(step.parent)}` : "the scene";
      return refused(`no known key rule for a ${shown(step)} inside ${place}`);
    }
    if (rule.container) {
      const tags = [...(scene.containers.get(rule.container) ?? [])];
      if (tags.some((tag) => tag !== CONTAINER_TAGS.get(rule.container ?? ""))) {
        const put = `put a ${tags.join(", ")} in container ${rule.container}`;
        return refused(`this template's own references ${put}`);
      }
      segments.push(rule.container);
    }
    segments.push(step.id);
    if (rule.seen === "file-refs") seen = "file-refs";
  }
  return { key: [...segments, path].join("/"), seen };
}

/** From the outermost object down to the given one. */
function chainOf(object: SceneObject): SceneObject[] {
  const chain: SceneObject[] = [];
  for (let at: SceneObject | null = object; at; at = at.parent) chain.unshift(at);
  return chain;
}

function ruleOf({ tag, kind, parent }: SceneObject): Rule | null {
  const isNode = tag === "layer" || tag === "scenenode";
  if (!parent) return isNode ? KEY_RULE.top : null;
  if (tag === "filter" || tag === "behavior" || tag === "style") return KEY_RULE[tag];
  if (isNode && parent.tag === "layer") return KEY_RULE.groupChild;
  const isWidget = tag === "scenenode" && kind === "Widget";
  return isWidget && parent.tag === "scenenode" && parent.kind === "Rig"
    ? KEY_RULE.rigWidget
    : null;
}

function shown({ tag, kind }: SceneObject): string {
  return kind ? `${tag} (${kind})` : tag;
}
