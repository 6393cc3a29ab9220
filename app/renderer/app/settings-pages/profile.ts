/**
 * NAME     profile: the Account page's photo row
 * PURPOSE  The chosen picture is cut to a small square before it is saved.
 * SCOPE    bindPhoto
 */
import { AvatarPick } from "#page/lib/account/avatar-pick.ts";
import { byId } from "../elements.ts";
import { commitControl, sendPatch } from "../saving/index.ts";
import { showStatus } from "../status.ts";

const PHOTO_FAILED = "Couldn’t save the photo. Try again.";

export function bindPhoto(): void {
  const picker = byId("pf-photo-file");
  byId("pf-photo-choose").addEventListener("click", () => picker.click());
  byId("pf-photo-remove").addEventListener("click", () => void saveAvatar(""));
  picker.addEventListener("change", () => {
    if (!(picker instanceof HTMLInputElement)) return;
    const [file] = picker.files ?? [];
    picker.value = ""; // or choosing the same file again would change nothing
    if (file) void choosePhoto(file);
  });
}

async function choosePhoto(file: File): Promise<void> {
  const picked = await AvatarPick.pick(file);
  if (picked.ok) await saveAvatar(picked.data);
  else showStatus(AvatarPick.message(picked.reason), { sticky: true, kind: "warning" });
}

function saveAvatar(avatar: string): Promise<void> {
  const save = () => sendPatch({ account: { avatar } }, PHOTO_FAILED);
  return commitControl("pf-photo", save, PHOTO_FAILED);
}
