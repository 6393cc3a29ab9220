/**
 * NAME     radios: a group of choices with one Tab stop, moved through with the arrow keys
 */
export interface Radio {
  key: string;
  selected: boolean;
  disabled: boolean;
}

const STEPS: ReadonlyMap<string, 1 | -1> = new Map([
  ["ArrowRight", 1],
  ["ArrowDown", 1],
  ["ArrowLeft", -1],
  ["ArrowUp", -1],
]);

/** The chosen one that can be used, else the first that can. */
export function stopOf<It extends Radio>(radios: readonly It[]): It | undefined {
  const usable = radios.filter(({ disabled }) => !disabled);
  return usable.find(({ selected }) => selected) ?? usable[0];
}

/** Chooses the next usable one, round the ends. */
export function arrows<It extends Radio>(
  element: HTMLElement,
  radios: readonly It[],
  from: It,
  choose: (radio: It) => void,
): void {
  element.addEventListener("keydown", (event) => {
    const step = STEPS.get(event.key);
    if (!step) return;
    event.preventDefault();
    const at = radios.indexOf(from);
    const order = radios.map((_, n) => radios.at((at + step * (n + 1)) % radios.length));
    const next = order.find((radio) => radio && !radio.disabled);
    if (next && next !== from) choose(next);
  });
}
