/**
 * NAME     models: works out what the page shows, from the main process's last state
 * PURPOSE  The edit's layout and what can be changed by hand on it are kept until the edit changes.
 * SCOPE    createModels
 */
import { isRecord } from "#page/lib/common/records.ts";
import { threadVersion } from "../ask/thread.ts";
import { EditStudioEdited, type EditLayout } from "../edited/index.ts";
import { EditStudioHandEdits, type HandEditModel } from "../hand-edits/index.ts";
import { EditStudioSections } from "../sections/index.ts";
import type { MadeEditView } from "../studio-state.ts";
import { type EditorModel, EditStudioView, type HandInput } from "../view/index.ts";
import type { Player } from "../viewer/player.ts";
import type { StudioPage } from "./page-state.ts";

export function createModels(page: StudioPage, player: Player) {
  const { state } = page;
  let laid: { spec: object; pictureKey: string; layout: EditLayout } | null = null;
  /** Of the version that the player shows, and of its recordings. */
  let signature = "";
  let hand: { layout: EditLayout; handles: object | null; model: HandEditModel | null } | null =
    null;
  /** The items that the waiting changes were made on. */
  let handShown: { edit: MadeEditView; model: HandEditModel | null } | null = null;

  function editLayout(): EditLayout | null {
    const edit = state.st?.mode === "editor" ? state.st.edit : null;
    if (!edit) return null;
    const { picture } = state.logo;
    const pictureKey = picture ? `${picture.width}x${picture.height}` : "";
    if (laid?.spec !== edit.spec || laid.pictureKey !== pictureKey) {
      const media: unknown = Reflect.get(edit.spec, "media");
      const next = JSON.stringify([edit.revision, media]);
      if (next !== signature) player.reset();
      signature = next;
      const held = edit.held.flatMap((it) => {
        const { what, why } = isRecord(it) ? it : {};
        return typeof what === "string" ? [{ what, why: typeof why === "string" ? why : "" }] : [];
      });
      const layout = EditStudioEdited.fromSpec(edit.spec, { held, picture });
      laid = { spec: edit.spec, pictureKey, layout };
    }
    return laid.layout.ok ? laid.layout : null;
  }

  function handModel(): HandEditModel | null {
    const layout = editLayout();
    const handles = state.st?.edit?.handles ?? null;
    if (!layout) return null;
    if (hand?.layout !== layout || hand.handles !== handles)
      hand = { layout, handles, model: EditStudioHandEdits.model(layout, handles) };
    return hand.model;
  }

  function followVersion(edit: MadeEditView): void {
    const model = handModel();
    threadVersion(state, edit, (hands) => {
      const { edit: before, model: items } = handShown ?? {};
      const isTheirs = before?.id === edit.id && before.revision === hands.base;
      if (!isTheirs || !items || !model) return { pending: [], typed: null };
      return EditStudioHandEdits.carry(items, model, hands);
    });
    handShown = { edit, model };
  }

  function handInput(): HandInput | null {
    const model = handModel();
    const { pending, discarded, chosen, reached, sending, typed } = state.hands;
    const isTyped = typed !== null && typed.id === chosen;
    return (
      model && {
        model,
        stateOf: (id) => EditStudioHandEdits.stateOf(model, pending, id),
        count: EditStudioHandEdits.count(pending),
        hasDiscarded: discarded.length > 0,
        full: EditStudioHandEdits.isFull(model, pending),
        omitted: state.st?.edit?.handlesOmitted ?? null,
        select: chosen,
        reached,
        sending,
        hasUntaken: typed !== null,
        ...(isTyped && { words: typed.text, refused: typed.refused }),
      }
    );
  }

  function editorModel(layout: EditLayout | null): EditorModel | null {
    const { st, busy } = state;
    if (!st) return null;
    const version = st.edit?.revision ?? null;
    if (layout && st.edit) followVersion(st.edit);
    return EditStudioView.build({
      sections: EditStudioSections.list(),
      spec: st.spec,
      ctx: st.ctx,
      part: state.part,
      more: [...state.moreOpen],
      presets: st.presets,
      preset: st.preset,
      price: busy ? { state: st.price.state === "made" ? "opening" : "pricing" } : st.price,
      stills: state.stills,
      moment: state.moment,
      reduceMotion: page.reduceMotion(),
      made: layout && {
        edit: layout,
        version,
        finalCut: st.finalCut ?? null,
        opening: busy,
        sheet: state.sheet,
        exporting: st.export ?? null,
        ask: st.ask ?? null,
        plan: st.plan,
        frame: player.frame(),
        ...(player.canPlay() && { player: { playing: player.isPlaying() } }),
        hands: handInput(),
        history: st.history ?? null,
        travelling: state.travelling,
        thread: state.thread,
      },
    });
  }

  return { editLayout, handModel, editorModel };
}
