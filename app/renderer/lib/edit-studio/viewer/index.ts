/**
 * NAME     viewer: the edit's picture, its shape and its transport
 */
import { button, css, el, pict } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import type { Button, EditorModel, ViewRow } from "../view/index.ts";
import type { Player } from "./player.ts";
import { previewCard } from "./still-card.ts";

export function viewer(page: StudioPage, player: Player, model: EditorModel): HTMLElement {
  const { preview, transport } = model;
  const { card, shape } = preview;
  const { at, length } = transport;
  const made = page.edit();
  // A made edit's own shape goes before the card's, so the stage fits the movie and not the plan.
  const { w, h } = made?.shape ?? card.shape;
  const caption = card.caption ? ` with ${card.caption.label.toLowerCase()} captions` : "";
  const buttons = [transport.prev, transport.play, transport.next].flatMap((it) => it ?? []);
  // --st-r is width over height to three places: 1920 by 1080 gives 1.778, which is also the value
  // when a side is 0. The note in card.approx is about the preview card, so it is left out when
  // the player shows the edit.
  return css(
    el(
      "section",
      { class: "ws-viewer", "aria-label": "Viewer", "data-scroll": "viewer" },
      el(
        "div",
        { class: "ws-stage" },
        model.player ? player.playerFrame(`Your edit${caption}`) : previewCard(page, card),
      ),
      el(
        "div",
        { class: "ws-transport" },
        shape ? shapeMenu(page, shape) : el("span"),
        el(
          "div",
          { class: "ws-keys" },
          buttons.map((it) => transportButton(page, player, model, it)),
        ),
        el(
          "span",
          {
            class: "ws-time",
            role: "group",
            "aria-label": length ? `At ${at} of ${length}` : `At ${at}`,
          },
          el("b", {}, at),
          length && ` / ${length}`,
        ),
      ),
      card.approx && !model.player ? el("p", { class: "ws-approx" }, card.approx) : null,
    ),
    { "--st-r": w && h ? Math.round((w / h) * 1000) / 1000 : 1.778 },
  );
}

function transportButton(
  page: StudioPage,
  player: Player,
  model: EditorModel,
  { key, id, name }: Button,
): HTMLElement {
  // Play and Pause share the id "play" and one key, so the icon is picked by the player's state.
  const isPlay = id === "play";
  return button(
    {
      key,
      label: pict(isPlay && model.player?.playing ? "pause" : id),
      name,
      class: isPlay ? "ot-icon is-primary" : "ot-icon",
    },
    () => {
      const { state } = page;
      // With a player, the button acts on the movie. Without one it changes the page's state
      // before the render: play asks for a replay, and the others shift moment by one, even below
      // 0, since previewOf wraps a negative moment.
      if (model.player) player.transport(id);
      else {
        if (isPlay) state.replay = true;
        else state.moment += id === "next" ? 1 : -1;
        page.render();
      }
      page.focusKey(key);
    },
  );
}

function shapeMenu(page: StudioPage, row: ViewRow): HTMLElement {
  const menu = el(
    "select",
    {
      class: "ot-select",
      "data-key": row.key,
      "aria-label": row.label,
      disabled: row.disabled,
      title: row.held && `Held: ${row.held.why}`,
    },
    row.options.map(({ label, selected }, at) => el("option", { value: at, selected }, label)),
  );
  menu.addEventListener("change", () => {
    // The menu holds places in row.options and not the values themselves, so the place is turned
    // back into an option here.
    const option = row.options[Number(menu.value)];
    if (option) void page.setField(row.path, option.value).then(() => page.focusKey(row.key));
  });
  return menu;
}
