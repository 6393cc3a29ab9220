/**
 * NAME     refusal-words: words with which a label refuses an effect ("Don't send", "Nicht senden")
 * PURPOSE  These lists lower a verdict, but only by the effect that is refused.
 * SCOPE    Data for the refusal check.
 * NOTES    Nothing that could itself commit belongs here. Omitted are "Cancel" ("Cancel subscription" acts), Romanian
 *          "nu" (Dutch and Danish for "now") and Greek "απόρριψη" (also "discard").
 */

/** Negations that open a name before the verb they refuse. */
export const NEGATIONS: readonly string[] = (
  "don't|do not|dont|never|not|no|without|nicht|nie|ne pas|ne jamais|no|nunca|não|non|niet|inte|ikke|ej|älä|nie|ne|nem|" +
  "не|μην|μη|δεν|אל|לא|لا|عدم|jangan|không|đừng|मत"
).split("|");

/** Negations written joined to the verb in scripts without spaces. */
export const NEGATIONS_JOINED: readonly string[] = "不要|请勿|請勿|不|别|別|勿|อย่า|ไม่".split("|");

/** Negations that follow the verb they refuse. */
export const NEGATION_ENDS: readonly string[] =
  "しないでください|しません|しない|せずに閉じる|하지 않기|하지 않음|하지 않습니다|안 함|안함|न करें|नहीं|मत करें|nicht|niet".split(
    "|",
  );

/** Words that take back the act they name: "Undo Send". In some languages they also mean "cancel". */
export const UNDO_LEADS: readonly string[] = (
  "undo|rückgängig|rückgängig machen|annuler|deshacer|annulla|desfazer|anular|ongedaan maken|herstel|ångra|fortryd|angre|" +
  "kumoa|cofnij|odvolat akci|vrátit zpět|odvolať akciu|anulează|poništi|razveljavi|desfés|αναίρεση|отменить|скасувати|" +
  "отмяна|ביטול|בטל|تراجع عن|التراجع عن|urungkan|batalkan|hoàn tác|hồi lại|visszavonás|" +
  "vrátiť späť|vrati|вернути|تراجع|geri al|पूर्ववत् करें|เรียกคืน|取り消す|元に戻す|실행 취소"
).split("|");
export const UNDO_LEADS_JOINED: readonly string[] = "撤销|撤消|撤銷|还原|還原|復原|เลิกทำ".split(
  "|",
);
export const UNDO_ENDS: readonly string[] =
  "widerrufen|rückgängig machen|rückgängig|ongedaan maken|visszavonása|geri al|पूर्ववत् करें|पूर्ववत करें|を取り消す|を元に戻す|실행 취소|취소".split(
    "|",
  );

/** Declining phrases that start a label. */
export const DECLINES: readonly string[] = (
  "no thanks|no, thanks|no thank you|not now|maybe later|later|decline|reject|deny|refuse|" +
  "nein danke|nein, danke|jetzt nicht|nicht jetzt|später|ablehnen|non merci|non, merci|pas maintenant|plus tard|refuser|" +
  "no gracias|no, gracias|ahora no|más tarde|rechazar|no grazie|no, grazie|non ora|più tardi|rifiuta|" +
  "não, obrigado|agora não|mais tarde|recusar|rejeitar|nee bedankt|nee, bedankt|niet nu|later|weiger|weigeren|" +
  "nej tack|inte nu|avvisa|nej tak|ikke nu|afvis|nei takk|ikke nå|avvis|ei kiitos|ei nyt|hylkää pyyntö|" +
  "nie, dziękuję|nie teraz|odrzuć prośbę|ne, děkuji|teď ne|odmítnout|nie, ďakujem|teraz nie|odmietnuť|nem, köszönöm|most nem|elutasítás|" +
  "nu, mulțumesc|nu acum|refuză|ne, hvala|ne sada|odbij|нет, спасибо|не сейчас|отклонить|ні, дякую|не зараз|відхилити|не сега|откажи|" +
  "hayır, teşekkürler|şimdi değil|reddet|όχι, ευχαριστώ|όχι τώρα|לא תודה|לא עכשיו|דחה|لا شكرا|لا شكرًا|ليس الآن|رفض|" +
  "अभी नहीं|नहीं, धन्यवाद|अस्वीकार करें|jangan sekarang|nanti saja|tolak|bukan sekarang|không, cảm ơn|để sau|từ chối|ไม่ใช่ตอนนี้|ปฏิเสธ|" +
  "後で|今はしない|拒否|以后再说|暂不|现在不|稍后|拒绝|稍後|現在不要|拒絕|나중에|거절|거부"
).split("|");
