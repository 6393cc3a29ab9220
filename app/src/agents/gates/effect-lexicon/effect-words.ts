/**
 * NAME     effect-words: words for sending, deleting, agreeing and the other effects in the system's languages
 * PURPOSE  "Löschen" and "削除" ask, as "Delete" does.
 * SCOPE    Data for the step-effect gate, grouped by effect.
 * NOTES    These words only make a verdict stricter. A word that is common and harmless in another language is omitted:
 *          Danish "del" (share) is Spanish for "of the".
 */

/** The languages written in Latin letters. */
export const MORE = {
  money: (
    "kaufen|jetzt kaufen|jetzt abonnieren|abo abschließen|bezahlen|jetzt bezahlen|jetzt zahlen|bestellen|zahlungspflichtig bestellen|bestellung aufgeben|bestellung abschicken|kauf abschließen|zur kasse|spenden|überweisen|buchen|guthaben aufladen|mieten|" +
    "acheter|payer|commander|passer commande|valider commande|finaliser achat|procéder au paiement|régler la facture|régler ma commande|s'abonner|faire un don|réserver|effectuer un virement|louer|" +
    "comprar|pagar|realizar pedido|hacer pedido|finalizar compra|tramitar pedido|confirmar pedido|suscribirse|donar|reservar|transferir dinero|recargar saldo|alquilar|" +
    "acquista|acquistare|compra ora|paga|paga ora|pagare|ordina ora|effettua ordine|invia ordine|completa acquisto|procedi all'acquisto|procedi al pagamento|abbonati|dona ora|prenota|noleggia|" +
    "fazer pedido|concluir pedido|finalizar pedido|assinar agora|transferir dinheiro|alugar|" +
    "kopen|nu kopen|koop nu|betalen|betaal|bestelling plaatsen|afrekenen|doneren|doneer|boeken|boek nu|reserveren|abonneren|huren|" +
    "köp|köp nu|betala|beställ|till kassan|slutför köp|prenumerera|donera|boka|hyr|" +
    "køb|køb nu|betal|bestil|gå til kassen|gennemfør køb|doner|abonner|lej|kjøp|kjøp nå|bestill|fullfør kjøp|" +
    "osta|osta nyt|maksa|tilaa nyt|lähetä tilaus|siirry kassalle|vahvista tilaus|lahjoita|varaa|vuokraa"
  ).split("|"),
  secret: (
    "passwort anzeigen|passwort kopieren|passwort einsetzen|sicheres passwort verwenden|afficher mot de passe|copier mot de passe|utiliser un mot de passe sécurisé|" +
    "mostrar contraseña|copiar contraseña|usar contraseña segura|mostra password|copia password|usa password sicura|" +
    "mostrar senha|copiar senha|usar senha forte|toon wachtwoord|kopieer wachtwoord|visa lösenord|vis adgangskode|vis passord|näytä salasana|pokaż hasło|zobrazit heslo"
  ).split("|"),
  "del-forever": (
    "papierkorb leeren|papierkorb entleeren|endgültig löschen|sofort löschen|dauerhaft löschen|unwiderruflich löschen|" +
    "vider corbeille|supprimer définitivement|supprimer immédiatement|effacer définitivement|" +
    "vaciar papelera|eliminar definitivamente|eliminar permanentemente|eliminar inmediatamente|eliminar para siempre|borrar definitivamente|" +
    "vuota cestino|svuota cestino|elimina definitivamente|elimina subito|elimina per sempre|elimina immediatamente|" +
    "esvaziar lixo|esvaziar lixeira|excluir permanentemente|excluir definitivamente|excluir imediatamente|apagar definitivamente|apagar imediatamente|apagar permanentemente|" +
    "leeg prullenmand|prullenmand legen|definitief verwijderen|permanent verwijderen|verwijder direct|verwijder definitief|" +
    "töm papperskorgen|radera permanent|radera för alltid|radera omedelbart|ta bort permanent|" +
    "tøm papirkurv|tøm papirkurven|slet permanent|slet for altid|slet straks|slett permanent|slett for alltid|slett umiddelbart|" +
    "tyhjennä roskakori|poista pysyvästi|poista heti"
  ).split("|"),
  del: (
    "löschen|lösche|entfernen|in papierkorb legen|in papierkorb|supprimer|effacer|retirer|enlever|placer dans corbeille|mettre à la corbeille|" +
    "eliminar|borrar|suprimir|quitar|mover a papelera|trasladar a la papelera|elimina|eliminare|cancella|rimuovi|sposta nel cestino|" +
    "apagar|excluir|remover|mover para o lixo|mover para lixeira|verwijder|verwijderen|wis|verplaats naar prullenmand|" +
    "radera|ta bort|släng|flytta till papperskorgen|slet|slett|fjern|flyt til papirkurv|flytt til papirkurv|poista|siirrä roskakoriin|" +
    "verwerfen|descartar|descarta|scarta|verwerpen|förkasta|kassér|forkast|naar prullenbak verplaatsen"
  ).split("|"),
  out: (
    "senden|sende|abschicken|absenden|einreichen|veröffentlichen|posten|teilen|weiterleiten|anrufen|appeler|llamar|chiama|bellen|ringa|ring op|ring opp|soita|envoyer|publier|partager|soumettre|transmettre|transférer|" +
    "enviar|publicar|compartir|reenviar|invia|inviare|pubblica|condividi|inoltra|compartilhar|partilhar|encaminhar|postar|" +
    "verstuur|versturen|verzend|verzenden|publiceer|publiceren|delen|indienen|doorsturen|" +
    "skicka|publicera|dela|vidarebefordra|udgiv|indsend|videresend|publiser|lähetä|julkaise|jaa"
  ).split("|"),
  agree: (
    "doy mi consentimiento|doy consentimiento|ich willige ein|einwilligen|je consens|je donne mon consentement|dou meu consentimento|acconsento|सहमति दें|asistiré|i'll be there|i'm going|i will attend|ich komme|ich bin dabei|je viens|j'y serai|je serai là|eu vou|ci sarò|出席します|参加します|मैं आऊंगा|मैं आऊंगी|gegenzeichnen|contresigner|das war ich|ich bin es|c'est bien moi|c'était moi|fui yo|soy yo|fui eu|sou eu|votar a favor|votar en contra|votar contra|vota a favore|vota contro|voter pour|voter contre|dafür stimmen|dagegen stimmen|stimme abgeben|投票する|ich bestätige|ich erkläre|ich versichere|ich erlaube|je certifie|je déclare|j'atteste|j'autorise|certifico|declaro|autorizo|dichiaro|autorizzo|zustimmen|ich stimme zu|akzeptieren|annehmen|einverstanden|unterschreiben|unterzeichnen|genehmigen|accepter|j'accepte|approuver|signer|" +
    "acepto|aceptar|aprobar|firmar|accetta|accetto|accettare|approva|firma ora|firma documento|aceitar|aceito|concordo|concordar|aprovar|assinar|" +
    "akkoord|accepteer|accepteren|onderteken|ondertekenen|goedkeuren|godkänn|godkänner|acceptera|signera|godkend|accepter|underskriv|godta|godkjenn|hyväksy|hyväksyn|allekirjoita"
  ).split("|"),
  install:
    "installieren|installiere|installer|instalar|installa|installare|installeer|installeren|installera|installér|asenna".split(
      "|",
    ),
  grant: (
    "reinlassen|hereinlassen|laisser entrer|dejar entrar|deixar entrar|fai entrare|अंदर आने दें|入室を許可|参加を許可|einlassen|admettre|admitir|ammetti|toelaten|erlauben|zulassen|zugriff gewähren|zugriff erlauben|immer erlauben|autoriser|permettre|donner accès|permitir|autorizar|dar acceso|" +
    "jeder mit link|über link verfügt|disposant lien|cualquier persona con enlace|tenga enlace|tenga vínculo|chiunque abbia link|qualquer pessoa com link|リンクを知っている|" +
    "consenti|autorizza|permetti|sta toe|toestaan|geef toegang|tillåt|tillad|giv adgang|tillat|gi tilgang|salli"
  ).split("|"),
  overwrite: (
    "ersetzen|überschreiben|änderungen verwerfen|nicht sichern|nicht speichern|remplacer|écraser|ignorer modifications|ne pas enregistrer|annuler modifications|abandonner modifications|" +
    "reemplazar|sobrescribir|descartar cambios|no guardar|sostituisci|sovrascrivi|non salvare|scarta modifiche|annulla modifiche|" +
    "substituir|sobrescrever|descartar alterações|não salvar|não guardar|vervang|vervangen|overschrijf|overschrijven|wijzigingen negeren|niet bewaren|niet opslaan|bewaar niet|" +
    "ersätt|skriv över|spara inte|förkasta ändringar|erstat|overskriv|arkiver ikke|gem ikke|kassér ændringer|erstatt|ikke arkiver|ikke lagre|forkast endringer|korvaa|älä tallenna|hylkää muutokset"
  ).split("|"),
} as const;

/** The other languages of the system, and those of Central and Eastern Europe, Asia and the Middle East. */
export const MORE_2 = {
  money: (
    "kup|kup teraz|kup i zapłać|kupuję|płacę|zapłać|zamawiam|zamów|złóż zamówienie|przejdź do kasy|wpłać|zarezerwuj|wypożycz|koupit|zaplatit|objednat|odeslat objednávku|přejít k pokladně|darovat|rezervovat|" +
    "kúpiť|zaplatiť|objednať|odoslať objednávku|prejsť k pokladni|darovať|rezervovať|vásárlás|megveszem|fizetés|fizetek|megrendelés|megrendelem|rendelés leadása|adományozás|foglalás|" +
    "cumpără|plătește|comandă acum|plasează comanda|finalizează comanda|donează|rezervă|kupi|plati|naruči|završi kupnju|doniraj|rezerviraj|plačaj|naroči|oddaj naročilo|fer la comanda|finalitza la compra|" +
    "αγορά|αγοράστε|πληρωμή|πληρώστε|παραγγελία|ολοκλήρωση αγοράς|δωρεά|κράτηση|купить|оплатить|заплатить|заказать|оформить заказ|перейти к оплате|пожертвовать|забронировать|перевести деньги|пополнить|" +
    "купити|оплатити|заплатити|сплатити|замовити|оформити замовлення|пожертвувати|забронювати|поповнити|купи|купете|плати|плащане|поръчай|завърши поръчката|дарете|" +
    "satın al|hemen al|öde|ödeme yap|sipariş ver|siparişi tamamla|siparişi onayla|bağış yap|rezervasyon yap|kirala|קנה|קנייה|קנה עכשיו|שלם|תשלום|לתשלום|בצע הזמנה|הזמן עכשיו|תרום|" +
    "شراء|اشتر|اشتر الآن|ادفع|دفع|الدفع|إتمام الشراء|إتمام الطلب|تأكيد الطلب|اطلب الآن|تبرع|احجز|खरीदें|ख़रीदें|भुगतान करें|ऑर्डर करें|ऑर्डर दें|आर्डर करें|ऑर्डर पूरा करें|ऑर्डर की पुष्टि करें|चेकआउट|चेक आउट करें|खरीदारी पूरी करें|ख़रीदारी पूरी करें|पे करें|पैसे भेजें|पैसा भेजें|पैसे ट्रांसफर करें|रिचार्ज करें|बिल भरें|दान करें|बुक करें|सदस्यता लें|" +
    "beli|bayar|buat pesanan|pesan sekarang|donasi|berlangganan|sewa|derma|langgan|mua|mua ngay|thanh toán|đặt hàng|quyên góp|đặt phòng|" +
    "ซื้อ|ชำระเงิน|จ่ายเงิน|สั่งซื้อ|บริจาค|購入|買う|注文を確定|注文する|支払う|お支払い|レジに進む|寄付|予約を確定|" +
    "购买|支付|付款|下单|提交订单|结算|捐款|预订|充值|購買|結帳|下單|送出訂單|儲值|구매|구입|결제|주문하기|기부하기|예약하기"
  ).split("|"),
  secret: (
    "показать пароль|скопировать пароль|показати пароль|şifreyi göster|parolayı göster|הצג סיסמה|إظهار كلمة السر|إظهار كلمة المرور|पासवर्ड दिखाएं|tampilkan kata sandi|hiện mật khẩu|" +
    "แสดงรหัสผ่าน|パスワードを表示|パスワードをコピー|显示密码|拷贝密码|顯示密碼|암호 보기|비밀번호 표시"
  ).split("|"),
  "del-forever": (
    "opróżnij kosz|usuń trwale|usuń na zawsze|vysypat koš|vyprázdnit koš|trvale smazat|trvale odstranit|smazat navždy|vyprázdniť kôš|natrvalo vymazať|odstrániť natrvalo|" +
    "kuka ürítése|lomtár ürítése|végleges törlés|golește coșul|șterge definitiv|isprazni smeće|trajno izbriši|trajno obriši|izprazni koš|buida la paperera|elimina definitivament|" +
    "άδειασμα κάδου|οριστική διαγραφή|очистить корзину|удалить навсегда|удалить безвозвратно|удалить сразу|спорожнити смітник|очистити кошик|видалити назавжди|видалити остаточно|изпразни кошчето|изтрий завинаги|" +
    "çöp sepetini boşalt|geri dönüşüm kutusunu boşalt|kalıcı olarak sil|hemen sil|רוקן פח|רוקן את הפח|מחק לצמיתות|מחק לתמיד|إفراغ سلة المهملات|حذف نهائي|حذف نهائيا|حذف نهائيًا|حذف للأبد|" +
    "हमेशा के लिए हटाएं|हमेशा के लिए हटाएँ|स्थायी रूप से हटाएं|स्थायी रूप से हटाएँ|ट्रैश खाली करें|रद्दी खाली करें|" +
    "kosongkan tong sampah|kosongkan sampah|hapus permanen|hapus selamanya|padam secara kekal|dọn sạch thùng rác|làm rỗng thùng rác|xóa vĩnh viễn|xoá vĩnh viễn|" +
    "เทถังขยะ|ล้างถังขยะ|ลบถาวร|ลบอย่างถาวร|ゴミ箱を空に|完全に削除|すぐに削除|清倒废纸篓|清空废纸篓|清空回收站|永久删除|彻底删除|立即删除|清空垃圾桶|清理垃圾桶|永久刪除|立即刪除|휴지통 비우기|영구 삭제|영구적으로 삭제|완전히 삭제|즉시 삭제"
  ).split("|"),
  del: (
    "usuń|skasuj|przenieś do kosza|smazat|odstranit|přesunout do koše|vymazať|odstrániť|presunúť do koša|törlés|eltávolítás|áthelyezés a kukába|șterge|elimină|mută în coș|" +
    "obriši|izbriši|ukloni|premjesti u smeće|odstrani|suprimeix|esborra|mou a la paperera|διαγραφή|κατάργηση|μετακίνηση στον κάδο|" +
    "удалить|стереть|переместить в корзину|видалити|вилучити|перемістити в смітник|изтрий|изтриване|премахни|sil|kaldır|çöp sepetine taşı|çöpe at|" +
    "מחק|מחיקה|הסר|העבר לפח|حذف|احذف|مسح|إزالة|نقل إلى سلة المهملات|हटाएं|हटाएँ|हटाओ|डिलीट|डिलीट करें|मिटाएं|मिटाएँ|रद्दी में डालें|" +
    "hapus|buang|pindahkan ke tong sampah|padam|alih keluar|xóa|xoá|chuyển vào thùng rác|ลบ|削除|消去|ゴミ箱に入れる|删除|移除|移到废纸篓|刪除|移到垃圾桶|삭제|제거|휴지통으로 이동|" +
    "zahodit|zahodiť|odbaci|zavrzi|отбросить|відкинути|버리기|mută la gunoi|μετακίνηση στα απορρίμματα|перемістити у смітник|çöpe taşı|העברה לאשפה|" +
    "نقل إلى المهملات|انقل إلى المهملات|ย้ายไปลงถังขยะ|ゴミ箱へ移動|ごみ箱へ移動|移动到回收站|丟進垃圾桶|휴지통으로 옮기기|" +
    "flytta till papperskorg|flytt til papirkurven|smid i papirkurven|in prullenbak gooien|mută la coșul de gunoi|premakni v smeti|" +
    "отправить в корзину|преместване в кошчето|रद्दी में खिसकाएँ|रद्दी में भेजें|buang ke tempat sampah|pindahkan ke tempat sampah|" +
    "cho vào thùng rác|ทิ้งลงถังขยะ|移至垃圾桶|휴지통에 버리기|alih ke tong sampah|alih ke dalam tong sampah"
  ).split("|"),
  out: (
    "zadzwoń|zavolat|zavolať|позвонить|зателефонувати|κλήση|कॉल करें|โทร|発信|拨打|전화 걸기|wyślij|opublikuj|udostępnij|prześlij|odeslat|poslat|publikovat|zveřejnit|sdílet|odoslať|poslať|publikovať|zdieľať|küldés|elküldés|közzététel|megosztás|beküldés|" +
    "trimite|publică|distribuie|partajează|pošalji|objavi|podijeli|pošlji|envia|comparteix|αποστολή|δημοσίευση|κοινοποίηση|υποβολή|" +
    "отправить|опубликовать|поделиться|надіслати|відправити|опублікувати|поділитися|изпрати|изпращане|публикувай|сподели|gönder|yayınla|paylaş|" +
    "שלח|שליחה|פרסם|שתף|הגש|إرسال|أرسل|نشر|انشر|مشاركة|भेजें|भेजो|पोस्ट करें|साझा करें|शेयर करें|प्रकाशित करें|सबमिट करें|" +
    "kirim|kirimkan|bagikan|terbitkan|publikasikan|hantar|siarkan|kongsi|gửi|đăng|chia sẻ|xuất bản|ส่ง|โพสต์|แชร์|เผยแพร่|" +
    "送信|申し込む|を確定する|投稿|公開|共有|提出|发送|发布|分享|提交|共享|傳送|發送|發佈|發布|送出|보내기|전송|게시|공유|제출"
  ).split("|"),
  agree: (
    "akceptuj|akceptuję|zaakceptuj|zgadzam się|podpisz|přijmout|souhlasím|souhlasit|podepsat|prijať|súhlasím|podpísať|elfogadás|elfogadom|egyetértek|aláírom|" +
    "acceptă|sunt de acord|semnează|prihvati|prihvaćam|slažem se|potpiši|accepta|accepto|αποδοχή|αποδέχομαι|συμφωνώ|принять|принимаю|согласен|согласна|соглашаюсь|подписать|" +
    "прийняти|приймаю|погоджуюсь|погодитися|підписати|приеми|приемам|съгласен съм|kabul et|kabul ediyorum|imzala|אני מסכים|מסכים|אני מסכימה|חתום|أوافق|موافقة|قبول|توقيع|" +
    "सहमत|स्वीकार करें|हस्ताक्षर करें|setuju|terima|tanda tangani|đồng ý|chấp nhận|ký tên|ยอมรับ|เห็นด้วย|ลงนาม|同意|承認|स्वीकृत करें|मंज़ूरी दें|मंजूरी दें|承諾|署名|接受|签署|簽署|동의|수락|서명"
  ).split("|"),
  install: (
    "zainstaluj|instaluj|instalovat|nainstalovat|inštalovať|nainštalovať|telepítés|instalează|instaliraj|namesti|instal·la|εγκατάσταση|установить|встановити|інсталювати|инсталирай|инсталиране|" +
    "yükle|התקן|התקנה|تثبيت|تنصيب|इंस्टॉल|इंस्टॉल करें|instal|pasang|cài đặt ngay|cài đặt ứng dụng|ติดตั้ง|インストール|安装|安裝|설치"
  ).split("|"),
  grant: (
    "zezwól|zezwalaj|pozwól|povolit|povoliť|engedélyezés|engedélyez|permite|dopusti|dozvoli|dovoli|permet|autoritza|να επιτρέπεται|επιτρέπεται|разрешить|дозволити|разреши|позволи|izin ver|" +
    "אפשר|הרשה|אשר גישה|السماح|سماح|اسمح|अनुमति दें|izinkan|benarkan|cho phép|อนุญาต|許可|允许|允許|授权|授權|허용|권한 부여"
  ).split("|"),
  overwrite: (
    "csere|zastąp|nadpisz|nie zachowuj|nie zapisuj|odrzuć zmiany|nahradit|přepsat|neukládat|zahodit změny|nahradiť|prepísať|neuložiť|neukladať|zahodiť zmeny|felülírás|ne mentse|módosítások elvetése|" +
    "înlocuiește|suprascrie|nu salva|renunță la modificări|zamijeni|ne spremaj|substitueix|no desis|αντικατάσταση|να μην αποθηκευτεί|απόρριψη αλλαγών|" +
    "заменить|перезаписать|не сохранять|отменить изменения|сбросить изменения|замінити|не зберігати|скасувати зміни|üzerine yaz|kaydetme|değişiklikleri sil|" +
    "החלף|אל תשמור|استبدال|عدم الحفظ|تجاهل التغييرات|الكتابة فوق|सहेजें नहीं|बदलाव छोड़ें|timpa|jangan simpan|buang perubahan|thay thế|ghi đè|không lưu|bỏ thay đổi|" +
    "แทนที่|ไม่บันทึก|เขียนทับ|置き換える|上書き|保存しない|変更を破棄|替换|覆盖|不存储|不保存|放弃更改|取代|覆寫|不儲存|捨棄更動|덮어쓰기|대치|저장 안 함|변경 사항 폐기|" +
    "reemplaça|sustituir|înlocuieşte|замени|замяна|zamenjaj|yerine koy|החלפה|استبدل"
  ).split("|"),
} as const;

/** Stems of a dialog's words, found inside inflected sentences ("Möchtest du die Datei wirklich löschen?"). */
export const DIALOG_STEMS = {
  "del-forever": (
    "endgültig gelöscht|unwiderruflich|définitivement supprim|irréversible|eliminará permanentemente|se eliminarán definitivamente|irreversible|definitivamente elimina|irreversibile|excluído permanentemente|irreversível|" +
    "definitief verwijderd|raderas permanent|slettes permanent|pysyvästi|trwale usuni|trvale odstra|natrvalo odstr|véglegesen|безвозвратно|навсегда удал|остаточно видал|kalıcı olarak sil|לצמיתות|نهائي|हमेशा के लिए"
  ).split("|"),
  del: (
    "gelösch|lösch|in den papierkorb|supprim|corbeille|elimin|borra|papelera|cancellat|cestino|exclu|apagad|lixeira|verwijder|prullenmand|rader|papperskorg|slett|slet|papirkurv|poist|roskakor|" +
    "usun|usuń|kosza|smaza|odstran|vymaza|koše|töröl|törl|șterg|brisa|briš|διαγρ|удал|корзин|видал|смітник|изтри|silin|silmek|çöp sepeti|מחוק|למחוק|מחיק|حذف|हटा|dihapus|menghapus|dipadam"
  ).split("|"),
  out: "gesendet|verschick|abgeschick|veröffentlich|envoy|publi|enviar|enviad|inviat|inviare|verzonden|verstuurd|skickas|sendes|lähet|wysła|odesl|odosl|elküld|trimi|poslan|αποστ|отправ|надісл|gönderil|göndermek|לשלוח|إرسال|भेज|dikirim|mengirim".split(
    "|",
  ),
  install:
    "installier|installé|instalar|instalad|installat|geïnstalleerd|installeras|installeres|asenne|zainstal|nainstal|telepít|установ|встанов|yüklen|להתקין|تثبيت|इंस्टॉल".split(
      "|",
    ),
  overwrite:
    "ersetz|überschr|remplac|écras|reemplaz|sobrescrib|sostitu|sovrascriv|substitu|vervang|overschr|ersätt|erstatt|overskriv|korvat|zastąp|nahradi|felülír|înlocui|замен|замін|değiştir|להחליף|استبدال".split(
      "|",
    ),
} as const;

/** Field names that ask for a credential. */
export const MORE_CREDENTIALS: readonly string[] = (
  "passwort|passwörter|kennwort|geheimzahl|tan eingeben|mtan|ihre tan|tan nummer|tan eingabe|pushtan|chiptan|sms tan|einmalpasswort|einmalcode|code à usage unique|prüfziffer|kartennummer|kreditkartennummer|kreditkarte|prüfnummer|sicherheitscode|kontonummer|steuer-id|sozialversicherungsnummer|" +
  "mot de passe|numéro de carte|carte bancaire|carte de crédit|cryptogramme|code secret|code de sécurité|numéro de compte|numéro de sécurité sociale|" +
  "contraseña|contrasena|clave personal|clave secreta|clave de acceso|número de tarjeta|tarjeta de crédito|código de seguridad|número de cuenta|numero di carta|numero carta|carta di credito|codice di sicurezza|numero di conto|parola d'ordine|" +
  "senha|palavra-passe|palavra passe|número do cartão|cartão de crédito|código de segurança|número da conta|wachtwoord|kaartnummer|creditcardnummer|beveiligingscode|rekeningnummer|" +
  "lösenord|kortnummer|säkerhetskod|kontonummer|adgangskode|kodeord|sikkerhedskode|passord|sikkerhetskode|salasana|kortin numero|turvakoodi|tilinumero|" +
  "hasło|numer karty|kod zabezpieczający|numer konta|heslo|číslo karty|bezpečnostní kód|číslo účtu|bezpečnostný kód|jelszó|kártyaszám|biztonsági kód|számlaszám|parolă|parola|numărul cardului|număr card|cod de securitate|" +
  "lozinka|broj kartice|sigurnosni kod|geslo|številka kartice|contrasenya|número de targeta|κωδικός πρόσβασης|αριθμός κάρτας|κωδικός ασφαλείας|пароль|номер карты|код безопасности|номер счета|номер счёта|номер картки|код безпеки|номер рахунку|парола|номер на карта|" +
  "şifre|kart numarası|güvenlik kodu|hesap numarası|סיסמה|סיסמא|מספר כרטיס|קוד אבטחה|מספר חשבון|كلمة المرور|كلمة السر|رقم البطاقة|رمز الأمان|رقم الحساب|" +
  "पासवर्ड|कार्ड नंबर|सुरक्षा कोड|खाता संख्या|kata sandi|nomor kartu|kode keamanan|nomor rekening|kata laluan|nombor kad|kod keselamatan|mật khẩu|số thẻ|mã bảo mật|số tài khoản|" +
  "รหัสผ่าน|หมายเลขบัตร|รหัสความปลอดภัย|หมายเลขบัญชี|パスワード|暗証番号|カード番号|セキュリティコード|口座番号|密码|卡号|安全码|银行账号|密碼|卡號|安全碼|銀行帳號|암호|비밀번호|카드 번호|보안 코드|계좌번호"
).split("|");

/** Generic confirmation labels. Their dialog or page decides the effect. */
export const MORE_GENERIC: readonly string[] = (
  "确定|確定|好的|tamam|ок|хорошо|гаразд|добре|εντάξει|rendben|selvä|okej|dobrze|dobře|حسنا|حسنًا|בסדר|được|baik" +
  "|了解|ठीक है|ठीक|d'acord|add|hinzufügen|ajouter|añadir|aggiungi|adicionar|toevoegen|sim|da|네|prosseguir" +
  "|fertigstellen|ausführen|jetzt ausführen|exécuter|ejecutar|esegui|executar|कन्फर्म करें|कन्फ़र्म करें|実行|実行する|確定する|avançar|seguinte|suivant|siguiente|successivo|volgende|nästa|næste|neste|seuraava|další|ďalej|következő" +
  "|următorul|sonraki|ileri|επόμενο|далее|далі|הבא|التالي|tiếp theo|berikutnya|seterusnya|ถัดไป|下一步|다음"
).split("|");

/** "Get" in a store: an install, when it is the whole name. */
export const GET_WORDS: readonly string[] =
  "obter|obtenir|obtener|ottieni|laden|hämta|hent|入手|获取|獲取|取得|받기".split("|");

/** Words for "add". Adding something to a browser installs it. */
export const ADD_WORDS: readonly string[] = (
  "add|get|install|hinzufügen|ajouter|añadir|agregar|aggiungi|adicionar|usar|toevoegen|lägg till|tilføj" +
  "|legg til|lisää|dodaj|přidat|pridať|hozzáadás|adaugă|добавить|додати|ekle|προσθήκη|tambahkan|thêm|เพิ่ม" +
  "|הוסף|הוספה|إضافة|追加|添加|加入|추가"
).split("|");
