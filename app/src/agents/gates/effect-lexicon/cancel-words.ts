/**
 * NAME     cancel-words: whole button labels that leave a dialog without doing what it asks
 * PURPOSE  In a dialog that names an effect, only these buttons run without a question.
 * SCOPE    Exports CANCELS, DISMISSALS and KEEPS for the step-effect gate.
 */

/** Labels that abort the dialog's action, whatever it is. */
export const CANCELS: readonly string[] = (
  "cancel|back|go back|keep|keep it|keep editing|never mind|abbrechen|zurück|behalten|annuler|retour|conserver|" +
  "cancelar|atrás|volver|voltar|conservar|manter|annulla|indietro|mantieni|annuleer|annuleren|terug|behouden|" +
  "avbryt|tillbaka|annuller|annullér|tilbage|tilbake|peruuta|peru|kumoa|takaisin|anuluj|wstecz|zrušit|storno|zpět|" +
  "zrušiť|späť|mégse|mégsem|vissza|anulează|anulare|anulați|înapoi|odustani|natrag|prekliči|nazaj|cancel·la|enrere|" +
  "ακύρωση|άκυρο|πίσω|отмена|отменить|назад|скасувати|отказ|iptal|vazgeç|geri|ביטול|חזרה|إلغاء|إلغاء الأمر|رجوع|" +
  "रद्द करें|batal|batalkan|kembali|hủy|huỷ|hủy bỏ|quay lại|ยกเลิก|キャンセル|戻る|取消|返回|취소|뒤로"
).split("|");

/** "No" and "Close". They cancel too, except under "Save your changes?", where they discard the work. */
export const DISMISSALS: readonly string[] = (
  "no|close|dismiss|x|×|✕|nein|schließen|non|fermer|cerrar|chiudi|não|fechar|nee|sluit|sluiten|nej|stäng|luk|nei|lukk|" +
  "ei|sulje|nie|zamknij|ne|zavřít|zavrieť|nem|bezárás|nu|închide|zatvori|zapri|tanca|όχι|κλείσιμο|нет|закрыть|ні|" +
  "закрити|не|затваряне|hayır|kapat|לא|סגור|סגירה|لا|إغلاق|नहीं|बंद करें|tidak|tutup|không|đóng|ไม่|ไม่ใช่|ปิด|" +
  "いいえ|閉じる|否|关闭|關閉|아니요|아니오|닫기"
).split("|");

/** They answer a dialog that warns of a loss, and lose nothing: "Save", "Keep Both", "Skip", "Stay". */
export const KEEPS: readonly string[] = (
  "save|save as|save all|save changes|save and close|keep both|keep both files|skip|skip this file|skip these files|stay|" +
  "stay on page|stay on this page|sichern|speichern|speichern unter|alle speichern|änderungen speichern|beide behalten|" +
  "beide dateien behalten|überspringen|auf seite bleiben|enregistrer|enregistrer sous|tout enregistrer|" +
  "enregistrer les modifications|conserver les deux|garder les deux|passer|rester sur la page|guardar|guardar como|" +
  "guardar todo|guardar cambios|conservar ambos|mantener ambos|omitir|permanecer en la página|salva|registra|" +
  "salva con nome|salva tutto|salva modifiche|mantieni entrambi|conserva entrambi|salta|resta sulla pagina|salvar|" +
  "salvar como|salvar alterações|guardar alterações|manter ambos|manter os dois|pular|bewaar|opslaan|opslaan als|" +
  "alles opslaan|wijzigingen opslaan|bewaar beide|beide bewaren|beide behouden|overslaan|sla over|spara|spara som|" +
  "spara ändringar|behåll båda|hoppa över|gem|arkiver|gem som|behold begge|spring over|lagre|lagre som|hopp over|" +
  "tallenna|säilytä molemmat|ohita|zapisz|zachowaj|zapisz jako|zachowaj oba|pomiń|uložit|uložit jako|ponechat obě|" +
  "zachovat obě|přeskočit|uložiť|ponechať obe|preskočiť|mentés|mindkettő megtartása|kihagyás|salvează|salvare|" +
  "păstrează ambele|spremi|zadrži oba|preskoči|shrani|αποθήκευση|διατήρηση και των δύο|παράλειψη|сохранить|" +
  "сохранить как|сохранить все|оставить оба|сохранить оба|пропустить|зберегти|зберегти обидва|пропустити|запазване|" +
  "kaydet|ikisini de sakla|her ikisini de sakla|atla|שמור|שמירה|דלג|حفظ|الاحتفاظ بكليهما|تخطي|सहेजें|दोनों रखें|simpan|" +
  "simpan keduanya|lewati|lưu|giữ cả hai|bỏ qua|บันทึก|เก็บทั้งสองไฟล์|ข้าม|保存|別名で保存|両方とも残す|両方残す|スキップ|" +
  "存储|储存|另存为|保留两者|两者都保留|跳过|儲存|保留兩者|兩者都保留|略過|저장|둘 다 유지|모두 유지|건너뛰기|" +
  "salva come|tallenna nimellä|uložiť ako|mentés másként|salvează ca|spremi kao|shrani kot|desa|anomena i desa|αποθήκευση ως|" +
  "зберегти як|запазване като|farklı kaydet|שמירה בשם|احفظ|حفظ باسم|احفظ باسم|ऐसे सहेजें|simpan sebagai|lưu dạng|บันทึกเป็น|" +
  "名前を付けて保存|儲存為|다른 이름으로 저장|sauter|saltar|vynechať|omite|omet|пропускане|прескачане|דילוג|تخطى|langkau"
).split("|");
