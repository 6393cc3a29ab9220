/**
 * NAME     kept-view: the row through which data that was set aside comes back
 * PURPOSE  The main process supplies all of its words. Without a complete set the row stays hidden.
 * SCOPE    KeptView. The caller provides the markup, with the ids below.
 */
import type { KeptBringAnswer, KeptNotNowAnswer, KeptRow } from "#bridge/types/settings.ts";
import { createLog, noAnswerIn } from "../common/log.ts";

const noAnswer = noAnswerIn(createLog("kept-data"));

export interface KeptBridge {
  vaultKeptRow: () => Promise<KeptRow | null>;
  vaultKeptBring: () => Promise<KeptBringAnswer>;
  vaultKeptNotNow: () => Promise<KeptNotNowAnswer>;
}

export interface KeptRowModel {
  show: boolean;
  /** Made at launch: it can be declined. Otherwise the row stands for a set kept from earlier. */
  offer: boolean;
  title: string;
  line: string;
  button: string;
  notNow: string;
  about: string;
}

const HIDDEN: KeptRowModel = {
  show: false,
  offer: false,
  title: "",
  line: "",
  button: "",
  notNow: "",
  about: "",
};

export function rowModel(answer: KeptRow | null | undefined): KeptRowModel {
  if (!answer) return HIDDEN;
  const { title, line } = answer;
  const model =
    answer.kind === "offer"
      ? { ...HIDDEN, offer: true, title, line, button: answer.bring, notNow: answer.notNow }
      : { ...HIDDEN, title, line, button: answer.button, about: answer.about };
  const needed = [title, line, model.button, model.offer ? model.notNow : model.about];
  return needed.every((text) => text?.trim()) ? { ...model, show: true } : HIDDEN;
}

/** Wires the row's buttons. `refresh` reads the answer again; of several reads, only the latest is shown. */
export function mount(
  doc: Document,
  bridge: KeptBridge,
  onFailed: () => void,
): { refresh: () => Promise<void> } {
  const part = (name: string): HTMLElement => {
    const element = doc.getElementById(`vault-kept-${name}`);
    if (!element) throw new Error(`the page has no #vault-kept-${name}`);
    return element;
  };
  const [about, info] = [part("about"), part("info")];
  let reading = 0;

  async function refresh(): Promise<void> {
    const mine = ++reading;
    const answer = await bridge.vaultKeptRow().catch(noAnswer);
    if (mine === reading) paint(rowModel(answer));
  }

  function paint({ show, offer, ...words }: KeptRowModel): void {
    part("row").hidden = !show;
    if (!show) return;
    part("title").textContent = words.title;
    part("line").textContent = words.line;
    part("bring").textContent = words.button;
    part("not-now").textContent = words.notNow;
    part("not-now").hidden = !offer;
    about.textContent = words.about;
    info.hidden = offer;
    info.setAttribute("aria-label", words.title);
    if (offer) showAbout(false);
  }

  function showAbout(shown: boolean): void {
    about.hidden = !shown;
    info.setAttribute("aria-expanded", String(shown));
  }

  /** The main process asks for confirmation itself, and restarts the app once the data is back. */
  function answerWith(
    name: string,
    request: () => Promise<{ ok: boolean; reason?: string }>,
  ): void {
    const button = part(name);
    button.addEventListener("click", () => {
      if (button.ariaBusy) return;
      button.ariaBusy = "true"; // not disabled, which would lose the focus
      void request()
        .catch(noAnswer)
        .then((answer) => {
          button.ariaBusy = null;
          if (!answer || answer.reason === "failed") onFailed();
          return refresh();
        });
    });
  }

  info.addEventListener("click", () => showAbout(about.hidden !== false));
  answerWith("not-now", bridge.vaultKeptNotNow);
  answerWith("bring", bridge.vaultKeptBring);
  return { refresh };
}

export const KeptView = Object.freeze({ rowModel, mount });
