/**
 * NAME     cancel-words: whole button labels that leave a dialog without doing what it asks
 * PURPOSE  In a dialog that names an effect, only these buttons run without a question.
 * SCOPE    Exports CANCELS and DISMISSALS for the step-effect gate.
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
