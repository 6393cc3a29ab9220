/**
 * NAME     timeline: the edit's tracks over its length
 */
import { css, el } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import type { EditorModel, Span, Track } from "../view/index.ts";

const percent = (value: number) => `${value}%`;

export function timeline(_page: StudioPage, { timeline: model, tracks }: EditorModel): HTMLElement {
  const ticks = model.ticks
    .filter(({ pct }) => pct < 96)
    .map(({ label, pct }) => css(el("span", {}, label), { "--at": percent(pct) }));
  const playhead =
    model.playhead === null
      ? null
      : css(el("i", { class: "ws-playhead" }), { "--at": percent(model.playhead) });
  return el(
    "section",
    { class: "ws-timeline", "aria-label": model.title },
    el(
      "div",
      { class: "ws-tl-bar" },
      el("h2", {}, model.title),
      el("span", {}, model.length),
      el("span", {}, model.empty ?? model.note),
    ),
    el(
      "div",
      { class: "ws-tl-body" },
      el("div", { class: "ws-ruler", "aria-hidden": "true" }, ticks),
      tracks.map(trackOf),
      el("div", { class: "ws-rule" }, playhead),
    ),
  );
}

function trackOf({ id, label, on, hot, note, spans, whole }: Track): HTMLElement {
  const isBlock = whole && on && spans.length === 0;
  return el(
    "div",
    {
      class: hot ? "ws-track is-hot" : "ws-track",
      "data-track": id,
      "data-on": String(on),
      "data-key": `track.${id}`,
    },
    el("b", {}, label),
    el(
      "div",
      { class: "ws-lane" },
      isBlock ? el("span", { class: "ws-span is-whole" }) : null,
      spans.flatMap(spanOf),
      note && spans.length === 0 ? el("small", {}, note) : null,
    ),
  );
}

function spanOf({ label, from, to, at, dips = [] }: Span): HTMLElement[] {
  const place = (span: { from: number; to: number }) => ({
    "--from": percent(span.from),
    "--to": percent(span.to),
  });
  return [
    css(el("span", { class: "ws-span", title: at }, label), place({ from, to })),
    ...dips.map((dip) => css(el("i", { class: "ws-dip" }), place(dip))),
  ];
}
