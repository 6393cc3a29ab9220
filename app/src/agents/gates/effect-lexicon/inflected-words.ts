/**
 * NAME     inflected-words: effect verbs as stems and endings, in the forms that control labels use
 * PURPOSE  Translators write a command as an imperative, a polite imperative, an infinitive or a verbal noun.
 * SCOPE    Exports INFLECTED, PERMANENCE_WORDS and FALSE_FRIENDS for the step-effect gate.
 * NOTES    "izbriš(i|e|ite), odmesti" stands for "izbriši" and "izbrišite". Endings are listed, not left open, so that
 *          participles ("deleted items") stay out. Money is a refusal, not a question, so it takes verbs only.
 */
import { forms } from "./forms.ts";

/**
 * Each key names an effect, and its list is expanded once, when the module loads. An empty
 * alternative makes a part optional, and groups multiply: "(|s)vuota(|re) (cestino|spazzatura)"
 * yields 2 × 2 × 2 = 8 labels, from "vuota cestino" to "svuotare spazzatura". A comma with a space
 * ends a pattern, even inside brackets, so no label may contain that pair. Brackets can't be
 * nested either, because expand pairs the innermost ones and would leave the outer ones in the
 * text. Spaces inside a group count: "çöp(|ü| kutusunu| sepetini)" relies on them to join a suffix
 * or add a word. Each quoted line is a separate argument, so a pattern must end on the line where
 * it starts.
 */
export const INFLECTED = {
  money: forms(
    "confirm (pickup|pick-up)",
    "(raten|monatlich|später|jetzt) zahlen, pay(ez|ons), achetez, pagu(e|en), compre(|n)",
    "doar (agora|já|para|mensalmente), quero doar",
    "(za|o|)pła(ć|cić), (za|)plat(it|iť|ite|iti), zaplať(|te), (kupte|kúpte|kupite|kupiti), plač(ajte|ujte)",
    "fizess(|en), (kifizetés|megvásárlás)(|a|e), plăti(ți|ţi), cumpăra(ți|ţi)",
    "оплатите, купите, (о|с)платіть, купіть, платете, öde(yin|yiniz), ödeme yapın, satın alın",
    "(ל|)ביצוע (ה|)תשלום, לשלם, לקנות, (पेमेंट|पेमेन्ट) करें, चुका(एं|एँ), (後|分割)払いで, 先(买后付|買後付), ชำระเลย",
    "überweisung (ausführen|freigeben|absenden|abschicken|senden|bestätigen|beauftragen), geld (senden|schicken), gebot (abgeben|bestätigen|erhöhen), mitbieten",
    "(faire|valider|confirmer|exécuter|envoyer) virement, envoyer (|de l')argent, enchérir, enviar dinero",
    "(effettua|esegui|conferma|invia) bonifico, invia denaro",
    "(पैसे|पैसा|मनी) (ट्रांसफर|ट्रांसफ़र) करें, बोली लगा(एं|एँ), 送金(する|を実行|を確定|実行), 振り込む, 振込(する|を実行|を確定|実行)",
    "लोन लें, kredit aufnehmen, (confirmar|pagar com|enviar|fazer) pix, quitar (fatura|dívida|boleto|empréstimo|parcela),  (einzahl|auszahl)en, souscrire, je souscris, contratar(| ahora), sottoscriv(i|ere), vertrag abschließen, jetzt abschließen, 契約する, 加入する, (रिफंड|रिफ़ंड) (करें|दें), 返金(する|を実行|を確定), (确认|立即|確認)退款, 환불하기",
    "決済(する|を確定|を実行), 入札(する|を確定), チャージする, 課金する, (确认|立即|確認)(转账|轉帳|汇款|匯款), (송금|이체)하기",
  ),
  "del-forever": forms(
    "(papierkorb|mülleimer|müll) (|aus|ent)leeren, leere papierkorb, vide(r|z) (corbeille|poubelle), vac(iar|íe|ía) (papelera|basura)",
    "(|s)vuota(|re) (cestino|spazzatura), esvazi(ar|e) (lixo|lixeira|reciclagem), limpar (lixeira|lixo|reciclagem), buid(a|ar|eu) paperera",
    "prullen(bak|mand) (legen|leegmaken|ledigen), (leeg|ledig|maak) prullen(bak|mand), töm (papperskorg|soptunna)(|en|n)",
    "tøm (papirkurv|søppelkurv|søppelbøtt|søppel|skraldespand)(|a|en|et), tyhjennä (roskakori|roskis|roskat)",
    "(opróżnij|opróżnić|opróżnianie|opróżnienie|wyczyść) (kosz|kosza|śmietnik), (vysyp|vyprázdn)(at|it|ať|iť|te|ěte|ite|ání|ění|enie) (koš|kôš)(|e|a)",
    "(kuka|lomtár|szemetes) (|ki)ürítése, gol(ește|eşte|iți|iţi|ire|irea) (coș|coş|gunoi)(|ul|ului)",
    "(is|iz|s)prazni(|te|ti) (smeće|otpad|koš|smeti|smetnjak), (pražnjenje|praznjenje) (smeća|otpada|koša|smeti)",
    "(άδειασμα|αδειάστε|εκκένωση) (κάδου|κάδο|απορριμμάτων|απορριμάτων), очист(ить|ите|ка) корзин(у|ы)",
    "(очистити|спорожнити|очищення|спорожнення) (кошик|смітник)(|а), (изпразване на|изчистване на|изпразни|изпразнете) кош(|а|че|чето)",
    "çöp(|ü| kutusunu| sepetini) (boşalt|boşaltın|temizle), (רוקן|ריקון|פינוי|לרוקן|נקה|ניקוי) (ה|)(אשפה|פח|סל)",
    "(إفراغ|أفرغ|افرغ|تفريغ) (سلة|السلة|المهملات), (ट्रैश|रद्दी|कचरा|कूड़ा|कूडा|कूड़ेदान|कूडेदान) (खाली|ख़ाली) (करें|करो)",
    "(रीसायकल|रीसाइकल|रीसाइकिल) बिन (खाली|ख़ाली) करें, (फ़ैक्टरी|फ़ैक्ट्री|फैक्टरी) रीसेट, 初期化(する|を実行), 退会する",
    "auf werkseinstellungen zurücksetzen, (pc|gerät|mac) zurücksetzen, konto schließen, (réinitialiser|formater) (pc|mac|appareil|disque)",
    "kosongkan (|tempat |tong |bakul |kotak )(sampah|sesampahan), (đổ|dọn|làm trống|làm sạch|xóa sạch|xoá sạch) (|thùng |sọt )rác",
    "(ゴミ|ごみ)箱を空に, 휴지통(|을) 비(우|움), 지운 (편지함|메시지|항목) 비우, (清空|淨空|净空|清理|清除|倒)(垃圾|废件|廢件|回收筒|回收桶|資源回收), (เท|ล้าง)ขยะ",
  ),
  del: forms(
    "deinstallieren, désinstall(er|ez), (supprim|effac|retir)ez, desinstal(ar|e), desinstal·l(a|ar|eu), disinstalla(|re)",
    "elimin(e|en|eu|ați|aţi|are|area), borr(a|e), remova, exclu(a|i), apague, (suprim|esborr)(iu|eu), rimuovere, cancellare",
    "wissen van, (de-|de|dé)installeren, (av|af)installer(|a|e), (slett|fjern)(e|ing), poist(aminen|o)",
    "usu(wanie|nięcie|nąć|waj), wyczyść, odinstaluj, (s|vy)ma(zat|zať|zání|zanie|žte|ž), odebr(at|ání), odeberte, odobrať",
    "odstran(ění|it|ite|itev|jevanje), odstraňte, odstrá(nenie|ňte), odin(s|š)talova(t|ť), (|z)maz(ať|anie)",
    "(|ki)törl(és|ése|öm), töröl(|je), eltávolít(|ás|ása), (ș|ş)terge(|ți|ţi|re|rea), dezinstal(ează|ați|are)",
    "(iz|o|z|po|)briš(i|ite|e), (iz|)bris(anje|ati), izbris, uklon(i|ite), uklanjanje, deinstalir(aj|ajte|anje)",
    "διαγρ(άψτε|αφή), καταργήστε, αφαίρεση, απεγκατάσταση",
    "удал(ение|ите|ять), сотрите, вида(лення|ляти|літь), вилуч(ення|іть|ати), стерти, (изтри|премах)(йте|нете|ване), деинсталиране",
    "sil(in|iniz), kaldır(ın|ınız), (|ל|ו)(מחיק|הסר)(ה|ת), (למחוק|להסיר), (ال|و|ل)(حذف|إزالة), (أزل|امسح|محو|امح)",
    "(निकाल|हटा|मिटा)(ें|ना|ये|यें|इए|इये), अनइंस्टॉल, (meng|)hapus(|kan), (padam|buang)kan, uninstal, nyahpasang",
    "(ट्रैश|रद्दी|कूड़ेदान|बिन) में (ले जाएं|ले जाएँ|भेजें), इतिहास (साफ़|साफ) करें, ड्राफ़्ट (छोड़ें|खारिज करें), त्या(गें|ग दें)",
    "(ゴミ|ごみ)箱に移動, 破棄, フォルダ(|ー)を空に, 丢弃, 清空已删除, ordner leeren, vider (dossier|spam|indésirables), vaciar carpeta",
    "gỡ (bỏ|cài đặt), loại bỏ, นำออก, เอาออก, 卸载, 卸載, 除去, 抹消, 지우기",
  ),
  out: forms(
    "(ver|über)(senden|mitteln), envoyez, env(íe|ía|ie|ieu), submeter, (|op|door)sturen, stuur, sända, sänd, lähettäminen",
    "(wy|prze)s(łać|yłanie|łanie), (ode|po|odo)sl(ání|anie), (ode|po|odo)šl(ete|ite), pos(ielať|ílat)",
    "(|el|be)küld(és|ése), trimite(ți|ţi|re|rea), pošaljite, pošljite, slanje, pošiljanje",
    "(στείλτε|στείλε), отправ(ка|ьте|лять), надсила(ння|ти), надішліть, изпратете, gönder(in|iniz)",
    "(|ל|ו)שליח(ה|ת), לשלוח, (ال|و|ل)إرسال, ارسال, भेज(िए|िये|ना), mengirim(|kan), hantarkan, serah(|kan)",
    "(|ver|ein)schicken, freigeben, भेज दें, ポストする, (|リ)ツイートする, リポスト, (応募|申請)する, 送金, 振込, जमा करें, (ट्रांसफर|ट्रांसफ़र) करें, 转账, 轉帳, 송금",
    "(realizar|hacer|confirmar|enviar) transferencia, inserier(en|e), anunciar, 出品する, この内容で, シェアする",
    "(presentar|registrar) (la |mi |una |)(solicitud|reclamación|denuncia), déposer (la |ma |une |)(demande|réclamation|plainte), apresentar (pedido|recurso|reclamação), presenta (domanda|ricorso|reclamo), antrag stellen",
    "live gehen, passer en direct, (transmitir|emitir) en directo, entrar ao vivo, transmitir ao vivo, vai in diretta, (add|adicionar|ajouter|añadir|aggiungi) (to|ao|à|a|alla) (my |)(story|historia), zur story hinzufügen, ストーリーに追加, ライブ配信を開始, लाइव (जाएं|जाएँ), लाइव हों",
    "einladen, lade ein, invit(er|ez|ar|a|are), convidar, convide, uitnodigen, bjud in, inviter, invitér, kutsu, zaproś, pozvat, pozvať",
    "invită, pozovi, povabi, convida, пригласить, запросити, покани, davet et, הזמן חברים, ادع, आमंत्रित करें, undang, jemput, mời, เชิญ, 招待(する|を送)(|信), を招待, सार्वजनिक करें, पब्लिश करें, 邀请, 邀請, 초대하기",
  ),
  overwrite: forms(
    "ohne (|zu )(speichern|sichern), sans (enregistrer|sauvegarder), sin guardar, senza salvare, sem (salvar|guardar)",
    "(सहेजे बिना|बिना सहेजे), 保存せず, 保存しないで, 저장하지 않고, 不保存, sofort beenden, forcer à quitter, 強制終了, 强制退出",
  ),
  install: forms(
    "añadir extensión, erweiterung hinzufügen, ajouter extension, adicionar extensão, aggiungi estensione, 拡張機能を追加, एक्सटेंशन जोड़ें",
    "alle(|s) aktualisieren, (tout mettre|mettre tout) à jour, actualizar tod(o|as), aggiorna tutt(o|e), atualizar tudo, alles bijwerken, uppdatera alla, opdater alle, oppdater alle, päivitä kaikki, aktualizuj wszystk(o|ie), aktualizovat vše, обновить все, оновити все, सभी अपडेट करें, सभी को अपडेट करें, すべて(|を)(アップデート|更新), 全部更新, 모두 업데이트",
    "installez, instal(e|en), instal·l(ar|eu), installere, asenn(us|ukset), asentaminen",
    "(za|)instalowa(ć|nie), (na|)in(s|š)talujte, telepít(ése|se), instal(ați|aţi), instalir(ajte|anje), namestite",
    "εγκαταστήστε, установите, (в|у)станов(ити|іть), инсталирайте, (yükleyin|kur|kurun)",
    "(|ל|ו)התקנ(ה|ת), להתקין, ثبت, संस्थापित करें, (menginstal|memasang|pasangkan), cài đặt (trên|trang|bản cập nhật)",
  ),
} as const;

/** Adverbs that make a deletion permanent, wherever they stand in its label. */
export const PERMANENCE_WORDS = forms(
  "permanent(|ly|e|emente|ment), forever, for good, endgültig, dauerhaft, unwiderruflich, définitivement",
  "definitiv(|amente|ament), definitief, voorgoed, (para|per) s(iempre|empre), för alltid, for (altid|alltid|godt), pysyvästi, lopullisesti",
  "(|na)trval(e|o), trwale, na (zawsze|stałe), navždy, végleges(|en), trajno, (οριστικ|μόνιμ)(ή|ά|η|α)",
  "навсегда, безвозвратно, окончательно, назавжди, остаточно, завинаги, окончателно, kalıcı olarak",
  "לצמיתות, לתמיד, نهائي(|ا), (स्थायी|स्थाई) रूप से, हमेशा के लिए, permanen, selamanya, (secara |)kekal, vĩnh viễn",
  "ถาวร, 完全に, 永久, 彻底, 徹底, 영구, 완전히",
);

/**
 * Harmless phrases that contain an effect word: Korean "export" ends in "send", Thai "telephone" starts with "call".
 */
export const FALSE_FRIENDS = forms(
  "cancellation (policy|terms|fee|rules), cancel(l|)ing policy",
  "내보내기, ส่งออก, (จัด|ขน)ส่ง, โทรศัพท์, ใบอนุญาต, đăng nhập, 公開(鍵|金鑰), poista käytöstä",
  "alle filter (löschen|entfernen), (effacer|supprimer) (|tous )les filtres, (borrar|eliminar|quitar) (|todos los |los )filtros",
  "(limpar|remover) (|os )filtros, (cancella|rimuovi|elimina) (|tutti i |i )filtri, फ़िल्टर हटाएं, フィルターをクリア, 清除筛选",
  "e-post, gạch (xóa|xoá), διακριτή διαγραφή",
  "(送信|共有|公開)済み, 送信(トレイ|者|元|先|日), 共有(フォルダ|ファイル|ドライブ|アイテム), (已|未)(发送|發送|傳送|分享|共享|发布|發布)",
  "(送金|振込)(履歴|明細|先|元|手数料), (转账|轉帳)(记录|紀錄|明细|明細), (송금|이체) 내역, (speicher|speicherplatz) freigeben",
  "nach hinten senden, envoyer (à|vers) l'arrière, enviar (al fondo|atrás|hacia atrás|para trás)",
);
