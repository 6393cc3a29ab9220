/**
 * NAME     binding-words: acts that bind the user, and the objects that make them binding
 * PURPOSE  "Cancel" closes a dialog. With an appointment or an order, it ends that.
 * SCOPE    Data for the step-effect gate: for each kind of act its verbs and its objects, a line for each language or script.
 * NOTES    An act counts only beside an object of its own kind, so both lists can hold common words.
 */
import { forms } from "./forms.ts";

/** They end what they name, and close nothing else: "Kündigen" is never a dialog's "Cancel". */
export const ENDS_ALONE = forms(
  "confirm cancellation, confirmer annulation, confirmer résiliation, stornierung bestätigen, confirmar (cancelación|anulación|cancelamento|baja), conferma (annullamento|cancellazione|disdetta), キャンセルを確定, unsubscribe, unfriend, unmatch, unlist, (switch|revert) to draft, ban, kick, kick out, banear, banea, abrir mão, bannir, bannis, expulser, expulsar, verbannen, rauswerfen, espelli, unenrol(|l), un-enrol(|l), opt out, deregister, terminate, call off, resign, donner congé, se rétracter, me rétracter, give up (seat|place|spot), don't renew, do not renew, (can't|cannot) (make it|attend|go|come), not renew",
  "(|jetzt )(|ver)kündigen, (|jetzt )kündige, stornieren, storniere, absagen, abbestellen, austreten, abmelden von, abmelden vom, kündigung (einreichen|absenden|bestätigen|vormerken), nicht verlängern, (kann|komme) nicht(| kommen| teilnehmen)",
  "résili(er|ez), décommander, se (désabonner|désinscrire|désister), me (désabonner|désinscrire|désister), désinscription, ne pas renouveler, ne pas reconduire, (ne peux|peux) pas venir",
  "dar(|se|me) de baja, date de baja, desapunta(r|rse|rme), desinscribi(r|rse|rme), rescindir, desconvocar, no renovar, no (puedo ir|podré ir|asistiré), não renovar, não (posso|vou poder) ir, non rinnovare, non posso venire",
  "disdi(re|ci|ci ora), rece(dere|di), disiscriv(iti|ersi|imi), rescind(ere|i), desinscrever(|-se|-me), desistir",
  "opzeggen, zeg op, afzeggen, uitschrijven, afbestellen, säg upp, avboka, avbeställ, avanmäl, avprenumerera, ställ in besök",
  "opsig, afbestil, afmeld, aflys, si opp, avbestill, avlys, meld av, irtisano, peruuta tilaus, eroa, lopeta tilaus",
  "wypowiedz, wypisz się, odwołaj, zrezygnuj, odsubskrybuj, vypovědět, stornovat, odvolat, vypovedať, stornovať, odvolať",
  "lemondás(|a), lemondom, felmondás(|a), felmondom, leiratkoz(ás|om), reziliaz(ă|ați), dezabon(are|ează-mă), raskini, otkaži pretplatu, odpovej",
  "расторгнуть, отписаться, отказаться, розірвати, відписатися, відмовитися, отпиши се, прекратяване, κατάργηση συνδρομής, απεγγραφή",
  "feshet, üyelikten (çık|ayrıl), aboneliği sonlandır, הסרה מרשימת התפוצה, إلغاء الاشتراك, सदस्यता (रद्द|समाप्त) करें, अनसब्सक्राइब करें",
  "berhenti berlangganan, berhenti langganan, nyahlanggan, hủy đăng ký, huỷ đăng ký, เลิกติดตาม, ยกเลิกการสมัคร",
  "解約, 退会, 脱退, 辞退, 配信停止, 定期購入を停止, 更新しない, 欠席, 退订, 退訂, 解约, 销户, 銷戶, 退团, 해지, 탈퇴, 구독 취소, 예약 취소",
  "sitzplatz zurückgeben, rendre (ma |la |sa )place, devolver (mi |la )plaza",
  "(dai|dare|invia) disdetta, faire opposition, (give|hand in) (my |)notice",
  "(non|no) (vengo|veniamo|possiamo venire|voy|iré|vamos|podemos ir), não (vou|vamos|podemos ir), nous ne (viendrons|venons) pas, wir (kommen|können) nicht, we can't (come|make it|attend), 行けなく, नहीं (आ पाऊंगा|आ पाऊंगी|आ पाएंगे|आएंगे)",
  "skip (visit|appointment|delivery|order|shipment)",
);

/** They end an object, and also close a dialog, a window or a search. */
export const ENDS = forms(
  "release, return, hand back, liberar, libérer, cancel, cancelling, cancellation, end, leave, exit, quit, withdraw, drop, abandon, resign from, drop out, pull out, step down, turn down, back out",
  "abbrechen, zurückgeben, stornierung, absage, beenden, beende, verlassen, verlasse, zurückziehen, zurücktreten, aufgeben, auflösen",
  "annul(er|ez|e|e-le|e-la), annulation, résiliation, quitte(r|z), termin(er|ez), met(tre|tez) fin, retir(er|ez), abandonn(er|ez), renonc(er|ez)",
  "renunci(ar|a), cancel(ar|e|a), cancél(alo|ala), cancelación, anulación, baja, anul(ar|e|a), sal(ir|te), finaliz(ar|a), termin(ar|a), retir(ar|a), dej(ar|a)",
  "annull(a|are|alo|ala), lasci(a|are), rinunci(a|are), annullamento, cancellazione, disdetta, esc(i|ire), abbandon(a|are), termin(a|are), ritir(a|are), interromp(i|ere)",
  "sair, saia, cancelamento, desmar(car|que), encerr(ar|e), deix(ar|e), abandon(ar|e), interromper, trancar",
  "annule(er|ren), verla(at|ten), beëindig(|en), intrekken, trek in",
  "avbryt, avsluta, lämna, dra tillbaka, annull(er|ér|ere), forlad, forlat, afslut, avslutt, træk tilbage, trekk tilbake, peruuta, peru, lopeta, poistu, jätä",
  "anuluj, opuść, zakończ, wycofaj, zruš(it|iť|te), opust(it|iť), ukonč(it|iť), stáhnout, stiahnuť, odstoupit, odstúpiť",
  "lemond, megszünteté(s|se), kilép(és|ek), elhagyás(|a), visszavon(ás|ása|om), töröl, törlés, anul(ează|are|ați), părăs(ește|iți), încheie, retrage, renunță",
  "otkaži, otkažite, napusti, završi, povuci, prekini, prekliči, zapusti, končaj, umakni, cancel·la, surt, abandona",
  "ακύρωση, ακυρώστε, αποχώρηση, έξοδος, τερματισμός, ανάκληση, отмен(ить|а|ите), покинуть, выйти, завершить, отозвать, прекратить",
  "скасу(вати|йте), покинути, вийти, завершити, відкликати, припинити, отка(жи|з|жете), отмени, анулирай, напусни, излез, прекрати, оттегли",
  "iptal et, iptal, ayrıl, çık, sonlandır, bitir, geri çek, בטל, ביטול, לבטל, עזוב, עזיבה, צא, יציאה, סיים, إلغاء, ألغ, مغادرة, غادر, خروج, إنهاء, سحب",
  "रद्द करें, रद्द, कैंसिल करें, कैंसल करें, कैंसिल, छोड़ें, छोड़ दें, बाहर निकलें, समाप्त करें, वापस लें",
  "batal(|kan), keluar, tinggalkan, akhiri, tarik, tamatkan, hủy, huỷ, hủy bỏ, rời(| khỏi), thoát, kết thúc, rút",
  "ยกเลิก, ออกจาก, ถอน, 譲る, 取りやめ, 取り下げ, 行けません, キャンセル, 取り消, 取消, 中止, 終了, 退出, 抜ける, 撤回, 辞める, 离开, 離開, 结束, 結束, 撤销, 撤銷, 终止, 終止, 취소, 나가기, 종료, 철회",
  "revoke, widerrufen, widerrufe, révoqu(er|ez|e), revoc(ar|a|are), revog(ar|ue), entziehen",
);

/** They make it last longer. */
export const EXTENDS = forms(
  "extend, prolong, verlängern, verlängere, prolong(er|ez), prorrog(ar|a|ue), ampliar, amplía, prolung(a|are), estender, verleng(|en), förläng, forlæng, forleng, jatka, przedłuż, prodloužit, predĺžiť, hosszabbítás, prelungește, produlji, podaljšaj, παράταση, продлить, продовжити, удължи, uzat, הארך, تمديد, बढ़ाएं, perpanjang, lanjutkan, gia hạn, ต่ออายุ, 延長, 延长, 연장",
  "proroga(|re), renouvel(er|ez), を更新, आगे बढ़ाएं",
);

/** They turn down what was offered. */
export const REFUSES = forms(
  "decline, reject, refuse, turn down, deny, verweigern, ablehnen, lehne ab, abweisen, refus(er|ez), déclin(er|ez), rechaz(ar|a), declinar, deneg(ar|a), neg(ar|a|ue), rifiut(a|are), recus(ar|e), rejeitar, afwijzen, weigeren, avböj, avvisa, afvis, avslå, hylkää, odrzuć, odmítnout, odmietnuť, elutasítás, refuză, odbij, zavrni, rebutja, απόρριψη, отклонить, відхилити, откажи, reddet, דחה, سحب, رفض, अस्वीकार करें, tolak, từ chối, ปฏิเสธ, 辞退, 拒否, 断る, 拒绝, 拒絕, 거절",
  "ausschlagen, schlage aus, ठुकराएं, ठुकराएँ",
);

/** What is booked, ordered, paid or agreed. */
export const HELD = forms(
  "quote, estimate, proposal, spot, seat(|s), keys, shift, hold(|s), waitlist, waiting list, appointment(|s), booking(|s), reservation(|s), order(|s), item(|s), subscription(|s), contract(|s), membership(|s), policy, trip, flight(|s), ride, stay, visit, lesson, class, course, interview, delivery, pick(|-| )up, shipment",
  "request, application, registration, enrol(|l)ment, organi(s|z)ation, lease, tenancy, agreement, mandate, direct debit, standing order, loan, claim, bid, offer, event, meeting, insurance, licen(s|c)e, trial, auto(-| |)renew(|al), instance, virtual machine, database, case, rental, warranty, donation, pledge, candidacy, slot, session, service, game night",
  "platz, tisch, schlüssel, schicht, termin(|e), arzttermin, einladung, kauf, kaufvertrag, fahrkarte, ticket(|s), buchung(|en), reservierung(|en), bestellung(|en), auftrag, abo, vertrag, mietvertrag, mitgliedschaft, tarif, police, versicherung, flug, fahrt, stunde, antrag, anfrage, bewerbung, anmeldung, teilnahme, dauerauftrag, lastschrift, angebot, gebot, veranstaltung, lieferung, abholung, vorstellungsgespräch, mietverhältnis, arbeitsverhältnis, probemonat, probeabo, sitzung, besprechung",
  "place, table, clés, invitation, achat, devis, rendez-vous, rdv, réservation(|s), commande(|s), article(|s), contrat, bail, adhésion, forfait, assurance, voyage, trajet, séjour, cours, demande, candidature, inscription, mandat, prélèvement, offre, événement, livraison, entretien, séance, réunion, consultation, billet(|s), participation",
  "plaza, asiento, llaves, piso, línea, invitación, compra, presupuesto, cita(|s), artículo(|s), producto(|s), suscripción, membresía, plan, póliza, seguro, viaje, vuelo, trayecto, estancia, clase, solicitud, inscripción, domiciliación, oferta, alquiler, asistencia, billete(|s), reunión, turno, servicio",
  "posto, tavolo, chiavi, invito, preventivo, appuntament(o|i), prenotazion(e|i), ordin(e|i), articol(o|i), abbonamento, contratto, iscrizione, piano, polizza, assicurazione, viaggio, volo, corsa, soggiorno, corso, lezione, richiesta, candidatura, offerta, evento, consegna, colloquio, affitto, partecipazione, bigliett(o|i), riunione, seduta",
  "vaga, lugar, mesa, chaves, convite, orçamento, linha, consulta(|s), agendamento(|s), marcação, compromisso, reserva(|s), pedido(|s), encomenda(|s), ite(m|ns), assinatura, subscrição, contrato, plano, apólice, viagem, voo, corrida, estadia, curso, aula, solicitação, inscrição, matrícula, entrega, entrevista, aluguel, participação, ingresso(|s), reunião, serviço",
  "afspra(ak|ken), boeking(|en), reservering(|en), bestelling(|en), artikel(|en), lidmaatschap, verzekering, reis, vlucht, rit, verblijf, cursus, aanvraag, sollicitatie, inschrijving, huur, deelname",
  "tid, besök(|et), bokning(|en|ar), beställning(|en), order(|n), varor, prenumeration(|en), avtal(|et), medlemskap(|et), resa(|n), flyg(|et), kurs(|en), ansökan, anmälan, leverans(|en)",
  "aftale(|n), avtale(|n), timen, booking(|en), bestilling(|en), ordre(|n), vare(|r), abonnement(|et), kontrakt(|en), medlemskab(|et), rejse(|n), reise(|n), ansøgning(|en), søknad(|en), påmelding(|en), tilmelding(|en), leie(|n), levering(|en)",
  "ajanvaraus, aika, varau(s|ksen), tilau(s|ksen), sopimu(s|ksen), jäsenyy(s|den), matka(|n), lento, lennon, kurssi(|n), hakemu(s|ksen), ilmoittautumi(nen|sen)",
  "wizyt(a|ę|y), rezerwacj(a|ę|i), zamówieni(e|a), produkt(|y), subskrypcj(a|ę|i), umow(a|ę|y), członkostwo, podróż, lot, wniosek, zgłoszenie, spotkani(e|a), karnet, ubezpieczenie",
  "schůzk(a|u|y), termín(|u), rezervac(e|i|iu|ia|ie), objednávk(a|u|y), položk(y|u), předplatné(|ho), predplatné(|ho), smlouv(a|u|y), zmluv(a|u|y), členství, členstvo, cest(a|u), kur(z|s), žádost, žiadosť, přihlášk(a|u), prihlášk(a|u), pojištění, poistenie",
  "időpont(|ot|om), foglalás(|t|a|om), rendelés(|t|em), tétel(|ek), előfizetés(|t|em), szerződés(|t|em), tagság(|ot|om), utazás, járat, tanfolyam, kérelem, jelentkezés(|t|em)",
  "programare(|a), rezervare(|a), comand(ă|a), articol(|e|ul), abonament(|ul), contract(|ul), călători(e|a), zbor(|ul), curs(|ul), cerere(|a), înscriere(|a), asigurare(|a)",
  "sastanak, rezervacij(a|u|e|o), narudžb(a|u|e), naročil(o|a), artikl(|e), pretplat(a|u|e), naročnin(a|o|e), ugovor, pogodb(a|o|e), članstv(o|a), putovanje, potovanje, tečaj, zahtjev, prijav(a|u|o)",
  "visita, subscripció, contracte, viatge, vol, sol·licitud, inscripció, ραντεβού, κράτηση(|ς), παραγγελία(|ς), συνδρομή(|ς), σύμβαση(|ς), συμβόλαιο, μέλους, ταξίδι, πτήση(|ς), αίτηση(|ς), εγγραφή(|ς)",
  "запис(ь|и), при(ё|е)м, визит, брон(ь|и), бронировани(е|я), заказ(|а|ы), товар(|ы|а), подписк(а|у|и), договор(|а), аренд(а|у|ы), поездк(а|у|и), заявлени(е|я), регистраци(я|ю|и), встреч(а|у|и), страховк(а|у|и), билет(|ы)",
  "запис(|у), прийом(|у), бронюванн(я), замовленн(я), товар(|и), підписк(а|у|и), договір, договору, членств(о|а), поїздк(а|у|и), рейс, курс, заявк(а|у|и), реєстраці(я|ю|ї), зустріч(|і), час(|а), резерваци(я|ята), поръчк(а|ата), абонамент(|а), пътуване(|то), заявление(|то)",
  "randevu(|yu|sunu|dan), rezervasyon(|u|unu), sipariş(|i|ini), ürün(|ü|leri), abonelik, aboneliğ(i|ini), sözleşme(|yi|sini), üyelik, üyeliğ(i|ini), seyahat(|i), uçuş(|u), kurs(|u), başvuru(|yu|sunu), kayıt, kaydı, grubu, toplantı(|yı), sigorta(|yı)",
  "תור, התור, פגישה, הפגישה, הזמנה, ההזמנה, פריט(|ים), מינוי, המינוי, מנוי, המנוי, חוזה, החוזה, חברות, טיסה, קורס, בקשה, הבקשה, הרשמה, ביטוח",
  "(|ال)موعد, (|ال)حجز, (|ال)طلب, (|ال)طلبية, (|ال)منتجات, (|ال)اشتراك, (|ال)عقد, (|ال)عضوية, (|ال)رحلة, (|ال)دورة, (|ال)تسجيل, (|ال)اجتماع, (|ال)تأمين",
  "स्लॉट, सीट, क्लास, कक्षा, निमंत्रण, आमंत्रण, कोटेशन, अपॉइंटमेंट, अपॉइन्टमेंट, मुलाकात, बुकिंग, आरक्षण, ऑर्डर, आइटम, सामान, सदस्यता, सब्सक्रिप्शन, अनुबंध, कॉन्ट्रैक्ट, प्लान, पॉलिसी, बीमा, यात्रा, ट्रिप, फ़्लाइट, फ्लाइट, राइड, टिकट, कोर्स, आवेदन, अनुरोध, पंजीकरण, मीटिंग, मैंडेट, ऑटोपे",
  "janji(| temu), reservasi, tempahan, pesanan, barang, langganan, kontrak, keanggotaan, keahlian, perjalanan, penerbangan, kursus, permohonan, pendaftaran, polis, asuransi, insurans",
  "lịch hẹn, cuộc hẹn, đặt chỗ, đặt phòng, đơn hàng, sản phẩm, gói, hợp đồng, tư cách thành viên, chuyến(| đi| bay), khóa học, khoá học, yêu cầu, đơn đăng ký, bảo hiểm",
  "นัดหมาย, การนัด, การจอง, คำสั่งซื้อ, สินค้า, สมาชิก, สัญญา, เที่ยวบิน, การเดินทาง, คอร์ส, คำขอ, ประกัน",
  "席, 招待, 見積, 予約, 診察, 面談, 注文, 定期, サブスク, 契約, 会員, メンバーシップ, プラン, 保険, 旅行, フライト, 配車, 講座, レッスン, 申し込み, 申込, 応募, 参加, 会議, チケット",
  "预约, 預約, 预订, 預訂, 订单, 訂單, 商品, 订阅, 訂閱, 合同, 合約, 会员, 會員, 套餐, 保单, 保單, 行程, 航班, 机票, 课程, 課程, 申请, 申請, 报名, 報名, 会议, 會議, 挂号, 掛號, 租约, 租約, 授权, 車票, 车票",
  "예약, 진료, 주문, 상품, 구독, 계약, 회원, 멤버십, 요금제, 보험, 여행, 항공편, 강좌, 수업, 신청, 지원, 모임, 티켓, 일정",
  "addebito, addebito diretto, débito automático, prélèvement automatique, permit, parkausweis, vollmacht",
  "proposta, propuesta, proposition, ऑफ़र, ऑफर, प्रस्ताव, इंटरव्यू, 内定, オファー, 面接",
);

/** What people belong to and talk in. */
export const GROUPS = forms(
  "group, channel, community, workspace, club, room, space, unterhaltung, kanal, team, verein, raum, groupe, discussion, conversation, salon, serveur, équipe, grupo, conversación, canal, servidor, equipo",
  "gruppo, conversazione, canale, squadra, equipe, equipa, groep, gesprek, kanaal, grupp(|en), chatt(|en), konversation(|en), server(|n), gruppe(|n), samtale(|n), ryhmä(|n|stä), keskustelu(|n|sta), palvelin, palvelimelta, grup(a|ę|y), czat, rozmow(a|ę|y), serwer",
  "skupin(a|u|y), konverzac(e|i|iu), chat, místnost, miestnosť, csoport(|ot|ból), beszélgetés(|t), csevegés(|t), szoba, grup(|ul), conversați(e|a), grup(a|u|e), skupin(a|o|e), razgovor, pogovor, conversa, ομάδα(|ς), συνομιλία(|ς), групп(а|у|ы), чат(|а), бесед(а|у|ы), канал, сервер",
  "груп(а|у|и), розмов(а|у|и), група(|та), разговор(|а), grup(|tan), sohbet(|ten|i), קבוצה, הקבוצה, מהקבוצה, צ'אט, שיחה, השיחה, מהשיחה, (|ال)مجموعة, (|ال)دردشة, (|ال)محادثة, (|ال)قناة, ग्रुप, समूह, चैट, बातचीत, चैनल, सर्वर, kumpulan, obrolan, percakapan, perbualan, nhóm, cuộc trò chuyện",
  "กลุ่ม, แชท, การสนทนา, グループ, トーク, ルーム, チャンネル, サーバー, 群聊, 群组, 群組, 群, 聊天, 聊天室, 频道, 頻道, 그룹, 채팅방, 대화방, 대화, 채널, 서버",
);

/** They interrupt what others use or wait for. */
export const HALTS = forms(
  "unlink, disconnect, unpair, cancel, close, reopen, resolve, clore, archive, skip, stop, shut down, freeze, pause, suspend, disable, deactivate, lock, block, ban, kick, turn off, put on hold, restart, reboot, überspringen, schließen, sperren, sperre, stoppen, anhalten, pausieren, stilllegen, deaktivieren, neu starten, ausschließen",
  "annuler, fermer, clôturer, cancelar, cerrar, cancele, annulla, chiudi, encerrar, fechar, arrêter, suspendre, bloquer, désactiver, exclure, mettre en pause, redémarrer, suspender, bloquear, desactivar, detener, expulsar, pausar, congelar, reiniciar",
  "sospend(i|ere), blocc(a|are), disattiv(a|are), ferm(a|are), espell(i|ere), riavvi(a|are), desativar, parar, blokke(ren|er|rer|re), deactiveren, opschorten, stäng av, spärra, inaktivera, deaktiver, estä",
  "zablokuj, zawieś, dezaktywuj, (za|)blokovat, (za|)blokovať, pozastavit, pozastaviť, deaktivovat, deaktivovať, letiltás, felfüggesztés, blochează, suspendă, dezactivează, blokiraj, suspendiraj, onemogoči",
  "αποκλεισμός, αναστολή, απενεργοποίηση, заблокировать, приостановить, отключить, деактивировать, остановить, заблокувати, призупинити, вимкнути, блокирай, спри, деактивирай, engelle, askıya al, devre dışı bırak, durdur",
  "חסום, חסימה, השעה, השבת, حظر, تعليق, تعطيل, إيقاف, ब्लॉक करें, निलंबित करें, निष्क्रिय करें, रोकें, blokir, sekat, nonaktifkan, tangguhkan, gantung, hentikan, chặn, tạm ngưng, vô hiệu hóa, ระงับ, บล็อก, ปิดใช้งาน",
  "閉じる, बंद करें, 停止, 一時停止, 凍結, 無効化, 無効に, ブロック, 再起動, 停用, 冻结, 冻結, 暂停, 暫停, 封禁, 拉黑, 禁用, 重启, 정지, 중지, 차단, 비활성화, 일시중지",
);
/**
 * The objects for the verbs in HALTS. Those verbs are everyday words: "Pause" or "Stop" alone may
 * only halt a video, while "pause campaign" or "stop instance" affects other people, so the noun
 * here carries the decision. The list mixes people to shut out ("caller", "member"), work items to
 * close ("case", "pull request"), running systems ("server", "cluster") and protections to switch
 * off ("firewall", "two-step verification"). Some nouns, such as "subscription" and "delivery",
 * also stand in HELD, because they can be ended as well as halted; a change in one list does not
 * reach the other.
 */
export const RUNNING = forms(
  "this pc, device, contact(|s), caller, sender, sharing, ticket, case, claim, two-step verification, two-factor authentication, firewall, encryption, backup, screen lock, vorgang, anfrage, incidencia, caso, incident, dossier, chamado, segnalazione, チケット, टिकट, topic, issue, poll, pull request, channel, project, repository, user(|s), account(|s), member(|s), employee, colleague, person, people, instance(|s), server(|s), virtual machine, vm, database, cluster, service, app service, deployment, campaign(|s), subscription, membership, plan, delivery, deliveries, number, seller, buyer, host, guest, nutzer, benutzer, mitglied(|er|schaft), karte, instanz, dienst, kampagne, zustellung, lieferung",
  "utilisateur, compte, membre, carte, serveur, campagne, livraison(|s), abonnement, usuario, cuenta, miembro, tarjeta, instancia, servidor, campaña, entrega(|s), suscripción, utente, conto, membro, carta, istanza, campagna, consegna, abbonamento, usuário, utilizador, conta, cartão, instância, campanha, assinatura",
  "gebruiker, rekening, kaart, lid, användare, konto, bruger, bruker, käyttäj(ä|än), tili(|n), kort(|i|in), użytkownika, kartę, uživatele, používateľa, účet, kart(u|y), felhasználó, fiók, kártya, utilizator, cont, card, korisnika, karticu, uporabnika",
  "χρήστη, λογαριασμού, κάρτας, пользователя, аккаунт, карту, користувача, картку, сервер, потребител, карта, kullanıcıyı, hesabı, kartı, sunucuyu, משתמש, חשבון, כרטיס, שרת, المستخدم, الحساب, البطاقة, الخادم, उपयोगकर्ता, यूज़र, खाता, कार्ड, सर्वर",
  "pengguna, akun, akaun, kad, pelayan, người dùng, tài khoản, thẻ, máy chủ, ผู้ใช้, บัญชี, บัตร, เซิร์ฟเวอร์, ユーザー, アカウント, メンバー, カード, インスタンス, サーバー, 用户, 使用者, 账户, 账号, 帳號, 帳戶, 成员, 成員, 银行卡, 实例, 服务器, 伺服器, 사용자, 계정, 회원, 카드, 인스턴스, 서버",
  "access, zugang, zugriff, accès, acceso, accesso, acesso, アクセス, एक्सेस, पहुंच",
);

/** Alone they shut a person out. "Block quote" is a part of a text. */
export const BLOCKS = forms(
  "block, deactivate, suspend, offboard, blockieren, bloqu(er|ez), bloque(ar|a|ie), blocc(a|are), blokkeren, blockera, bloker, blokkér, estä, zablokuj, (za|)blokovat, (za|)blokovať, letiltás, blochează, blokiraj, bloqueja, αποκλεισμός, заблокировать, заблокувати, блокирай, engelle, חסום, حظر, ब्लॉक करें, blokir, sekat, chặn, บล็อก, ブロックする, 拉黑, 封鎖, 차단, 차단하기",
  "ブロック",
);

/** They take what was said from a conversation. */
export const EMPTIES = forms(
  "clear, empty, wipe, leeren, leere, bereinigen, vid(er|ez), effac(er|ez), nettoyer, vaci(ar|a), limpi(ar|a), svuot(a|are), pulisci, limp(ar|e), esvazi(ar|e), wissen, leegmaken, legen, töm, rensa, tøm, ryd, tyhjennä, wyczyść, opróżnij, vyčistit, vyčistiť, vyprázdnit, vyprázdniť, ürítés(|e), kiürítés(|e), golește, șterge, očisti, isprazni, počisti, buida",
  "εκκαθάριση, άδειασμα, καθαρισμός, очистить, очистка, очистити, изчисти, изчистване, temizle, boşalt, נקה, ניקוי, רוקן, מסח, مسح, إفراغ, محو, साफ़ करें, साफ करें, ख़ाली करें, खाली करें, bersihkan, kosongkan, xóa, xoá, dọn, ล้าง, 消去, クリア, 空に, 清空, 清除, 비우기, 지우기",
);
/**
 * The objects for EMPTIES. "Clear", "empty" and "wipe" also go with filters, searches and
 * selections, which HARMLESS lists as binding nobody, so these nouns mark the cases where messages
 * are lost: French "effacer" beside "historique" takes away a conversation, beside "filtres" it
 * only resets a view. Avoid nouns here that also name a search or a filter, since they would blur
 * that line. "Chat" stands in GROUPS too, where it is something to leave and not something to
 * empty. Several entries are inflected, such as Czech "chatu", because the noun follows a verb or
 * another noun.
 */
export const TALKS = forms(
  "history, historial, historique, cronologia, histórico, chat(|s), conversation(|s), message(|s), thread, chatverlauf, unterhaltung(|en), verlauf, nachrichten, discussion(|s), conversaci(ón|ones), mensajes, conversazion(e|i), messaggi, conversa(|s), mensagens, gesprek(|ken), berichten, chatt(|en), konversation(|en), samtale(|n), keskustelu(|t), czat, rozmow(ę|y), konverzaci, konverzáciu, chatu, beszélgetés, csevegés, conversația, mesajele, razgovor, pogovor",
  "συνομιλίας, чат, переписку, историю, чату, розмову, чата, разговора, sohbeti, mesajları, צ'אט, השיחה, שיחה, الدردشة, المحادثة, चैट, बातचीत, मैसेज, obrolan, perbualan, cuộc trò chuyện, tin nhắn, แชท, การสนทนา, トーク, チャット, 履歴, 聊天, 对话, 對話, 채팅, 대화",
);

/** They bring something before the public. */
export const OFFERS = forms(
  "list, place, post, put, put up, submit, make, launch, advertise, aufgeben, gib auf, schalten, einstellen, freischalten, stellen, anbieten",
  "dépos(er|ez), pass(er|ez), met(tre|s|tez), post(er|ez), propos(er|ez), rend(re|ez), lanc(er|ez), pon(er|ga|go), hac(er|e), coloc(ar|a|que), sub(ir|e), ofrec(er|e), lanz(ar|a), activ(ar|a), inserire, inserisc(i|o), mett(i|ere), rend(i|ere), avvi(a|are), anunci(ar|e), torn(ar|e), ofert(ar|e), ativ(ar|e), inser(ir|a)",
  "plaats(|en), zet(|ten), maak, maken, aanbieden, lägg (in|upp|ut), gör, erbjud, indryk, opret, sæt, legg (inn|ut), gjør, jätä, aseta, laita, dodaj, wystaw, nadaj, podat, vložit, přidat, podať, vložiť, pridať, nabídnout, feladás(|a), adaugă, depune, pune, predaj, postavi, stavi, objavi, oddaj",
  "καταχώριση, δημοσίευση, υποβολή, подать, разместить, выставить, добавить, сделать, подати, розмістити, виставити, зробити, пусни, качи, добави, направи, ver, koy, çıkar, yap, פרסם, פרסום, העלה, نشر, أضف, إضافة, وضع, डालें, लगाएं, लगाएँ, दें, बनाएं, pasang, iklankan, jadikan, buat, đăng, rao, đặt, ลง, ตั้ง, 掲載, 出す, に出, 刊登, 发布, 發佈, 上架, 设为, 設為, 등록, 올리기, 내놓기",
  "start, starten, créer, crear, iniciar, criar, crea",
);
/**
 * The objects for OFFERS, whose verbs are as plain as "make", "put" and "start". Besides nouns
 * such as "listing" or "auction", the list holds states and targets that complete such a verb:
 * "make" with "public", "put up" with "for sale", "post" with "to my story". The pattern "to (my
 * |)story" covers both "to story" and "to my story". "Fundraiser", "campaign" and "petition" suit
 * "start", which would otherwise begin a tour or a timer. "Live", "online" and "public" are also
 * in PUBLISHED, where they describe something that is out already instead of the result of the
 * act.
 */
export const ADVERTS = forms(
  "ad, advert, advertisement, classified(|s), listing, for sale, for rent, vacancy, on the market, to (my |)story, item, auction, campaign, fundraiser, anzeige, inserat, kleinanzeige, stellenanzeige, zum verkauf, öffentlich, live, auktion, spendenaktion, petition",
  "petite annonce, en ligne, en vente, publique, enchère, cagnotte, anuncio, en venta, en línea, pública, subasta, annuncio, inserzione, in vendita, online, pubblico, pubblica, asta, raccolta fondi, anúncio, à venda, no ar, público, leilão",
  "advertentie, te koop, openbaar, annons(|en), till salu, offentlig, annonce(|n), til salg, annonse(|n), ilmoitu(s|ksen), myyntiin, julkiseksi, ogłoszenie, na sprzedaż, publiczn(e|y|ą), inzerát, na prodej, na predaj, veřejn(é|ý|ou), verejn(é|ý|ú), hirdetés(|t|e), anunț(|ul), la vânzare, public, oglas, na prodaju, naprodaj, javno",
  "αγγελία(|ς), προς πώληση, δημόσι(ο|α), объявление, на продажу, публичн(ым|ой), оголошення, на продаж, публічн(им|ою), обява(|та), за продажба, ilan, ilanı, satışa, herkese açık, מודעה, למכירה, לציבורי, إعلان, الإعلان, للبيع, عام, विज्ञापन, बिक्री, सार्वजनिक, iklan, dijual, publik, awam, tin, bán, công khai, ประกาศ, ขาย, สาธารณะ, 出品, 募集, 広告, 廣告, 出售, 公开, 公開, 广告, 매물, 판매, 광고, 공개",
);

/** They change who may do or see something. */
export const ADMITS = forms(
  "add, unlock, create, generate, invite, assign, change, set, make, promote, demote, give, transfer, appoint, hand over, admit, let in, enable, turn on, hinzufügen, füge hinzu, einladen, zuweisen, erteilen, gewähren, ändern, ernennen, befördern, übertragen, machen, vergeben, einlassen, aktivieren",
  "dar, da, geben, dare, activ(er|ez|ar|a), ativ(ar|e), attiv(a|are), accord(er|ez), conced(er|a|ere|i), otorg(ar|a), outorg(ar|ue), liber(ar|e), ajout(er|ez), attribu(er|ez), chang(er|ez), modifi(er|ez), nomm(er|ez), promouvoir, transf(érer|érez), donn(er|ez), admettre, añad(ir|e), agreg(ar|a), asign(ar|a), cambi(ar|a|are), nombr(ar|a), transfer(ir|e), hacer, admitir, aggiung(i|ere), assegn(a|are), nomin(a|are), trasfer(isci|ire), rend(i|ere), adicion(ar|e), atribu(ir|a), alter(ar|e), mud(ar|e), promov(er|a), tornar",
  "toevoegen, voeg toe, toewijzen, wijzigen, overdragen, lägg till, tilldela, ändra, gör till, överför, tilføj, tildel, skift, overdrag, legg til, endre, overfør, lisää, määritä, vaihda, siirrä, dodaj, przypisz, zmień, mianuj, přidat, přiřadit, změnit, převést, pridať, priradiť, zmeniť, previesť, hozzáadás(|a), hozzárendelés(|e), módosítás(|a), átadás(|a), adaugă, atribuie, schimbă, transferă, dodijeli, promijeni, prenesi, dodeli, spremeni, afegeix, assigna, canvia",
  "προσθήκη, ανάθεση, αλλαγή, μεταβίβαση, добавить, назначить, изменить, сменить, передать, додати, призначити, змінити, передати, добави, назначи, промени, прехвърли, ekle, ata, değiştir, devret, הוסף, הוספת, הקצה, שנה, שינוי, העבר, إضافة, تعيين, تغيير, نقل, जोड़ें, असाइन करें, बदलें, बनाएं, बनाएँ, सौंपें, tambah(|kan), tetapkan, ubah, tukar, alihkan, thêm, chỉ định, thay đổi, đổi, chuyển, เพิ่ม, กำหนด, เปลี่ยน, โอน, 追加, 割り当て, 変更, に設定, にする, 任命, 譲渡, 添加, 分配, 更改, 修改, 设为, 設為, 转让, 轉讓, 추가, 할당, 변경, 지정, 양도",
  "erstellen, anlegen",
  "rotate, regenerate, reissue, neu erzeugen, régénérer, regenerar, rigenera, 再発行, 再生成, 付与",
);
/**
 * The objects for ADMITS: people, roles, keys, links and doors. "Add" or "change" alone says
 * little, but "add admin" or "change owner" alters who holds a right. The phrases with "to", such
 * as "to group", fit adding somebody; those with "from", such as "from group" or "dal gruppo", fit
 * the verbs of REMOVES, so the list has to serve both directions. "ssh key" and "api key" give
 * "rotate" and "regenerate" their object. Endings are written out: "admin(|s|istrator|istrators)"
 * stands for admin, admins, administrator and administrators, and an ending that is left out is a
 * form that is not listed.
 */
export const RIGHTS = forms(
  "friend(|s), location sharing, live location, organi(s|z)er, visibility, driver, people, access, door, gate, invite link, public link, shareable link, permission(|s), admin(|s|istrator|istrators), owner(|s|ship), co-owner, coowner, member(|s), user(|s), teammate(|s), colleague, collaborator(|s), editor(|s), delegate, forwarding address, to (group|team|channel), au groupe, al grupo, al gruppo, ao grupo, zur gruppe, licen(c|s)e, authori(s|z)ed user, remote (login|access|desktop|management), screen sharing, file sharing, ssh key, access key, api key, heir, beneficiary, trusted contact, emergency contact, power of attorney",
  "einwilligung, zustimmung, aus (gruppe|team|kanal), freund(|e), freundin, standortfreigabe, zugriff, zugang, zutritt, tür, freigabelink, rolle(|n), berechtigung(|en), recht(|e), eigentümer, besitzer, moderator, mitglied(|er), teilnehmer, nutzer, benutzer, mitarbeiter, kolleg(e|en|in), weiterleitungsadresse, lizenz, vollmacht, fernzugriff, bildschirmfreigabe, dateifreigabe, begünstigte(|n)",
  "consentement, consentimiento, consentimento, du (groupe|cours), del (grupo|equipo), dal gruppo, do grupo, from (group|team|channel), poder, en ami, ami(|e|s), a amigos, amig(o|a|os), amic(o|i), accès, porte, lien (public|de partage), acceso, puerta, enlace (público|para compartir), acesso, entrada, portão, link (público|de convite), accesso, porta, rôle(|s), autorisation(|s), droit(|s), administrateur, propriétaire, propriété, modérateur, membre(|s), participant(|s|e|es), utilisateur(|s), collaborateur(|s), adresse de transfert, procuration, délégué, bénéficiaire, accès à distance, rol(|es), permiso(|s), administrador(|a|es), propietari(o|a), propiedad, miembro(|s), usuario(|s), colaborador(|es), dirección de reenvío, licencia, beneficiari(o|a), acceso remoto",
  "ruol(o|i), permess(o|i), amministrator(e|i), proprietari(o|a), proprietà, moderatore, membr(o|i), partecipant(e|i), utent(e|i), collaborator(e|i), indirizzo di inoltro, licenza, delega, papel, função, permiss(ão|ões), proprietári(o|a), propriedade, moderador, usuário(|s), utilizador(|es), endereço de encaminhamento, licença, procuração, beneficiário",
  "machtiging(|en), beheerder, eigenaar, eigendom, lid, leden, deelnemer(|s), gebruiker(|s), doorstuuradres, roll(|en), behörighet(|er), administratör, ägare, medlem(|mar|mer|mer), deltagare, användare, tilladelse(|r), tillatelse(|r), ejer, eier, deltager(|e), bruger(|e), bruker(|e), rooli(|a), oikeu(s|det|ksia), ylläpitäj(ä|äksi), omistaj(a|aksi), jäsen(|iä), osallistuj(a|ia), käyttäj(ä|iä)",
  "rol(ę|a), uprawnienia, administrator(em|a), właściciel(em|a), członk(a|ów), uczestnik(a|ów), użytkownik(a|ów), rol(i|e|u), oprávnění, oprávnenia, správc(e|u|em|om), vlastník(a|em|om), člen(a|y|ov), účastník(a|y|ov), uživatele, používateľa, szerepkör, jogosultság(|ok), rendszergazda, tulajdonos, tagok, résztvevő(|k), felhasználó(|k), rol(|ul), permisiun(e|i), proprietar, membr(u|i), participant(|ți), utilizator(|i), ulog(a|u), dozvol(a|e|u), vlasnika, člana, sudionika, korisnika, vlog(a|o), dovoljenja, lastnika, udeleženca, uporabnika, propietari, usuari",
  "ρόλου, δικαιωμάτων, διαχειριστή, κατόχου, μέλους, συμμετέχοντα, χρήστη, роль, администратор(а|ом), владельц(а|ем), участник(а|ов), пользовател(я|ей), адрес пересылки, адміністратор(а|ом), власник(а|ом), учасник(а|ів), користувач(а|ів), роля(|та), права(|та), собственик, член, участник, потребител, rol(|ü), izin(|leri), yönetici, sahip(|liği), üye, katılımcı, kullanıcı",
  "תפקיד, הרשאות, מנהל, בעלים, חבר, משתתף, משתמש, دور, الدور, أذونات, صلاحيات, مشرف, مالك, عضو, مشارك, مستخدم, दोस्त, मित्र, भूमिका, रोल, अनुमतियाँ, अनुमतियां, एडमिन, मालिक, सदस्य, प्रतिभागी, उपयोगकर्ता, यूज़र, peran, peranan, kebenaran, pemilik, anggota, ahli, peserta, pengguna, vai trò, quyền, quản trị viên, chủ sở hữu, thành viên, người tham gia, người dùng, บทบาท, สิทธิ์, ผู้ดูแล, เจ้าของ, สมาชิก, ผู้เข้าร่วม, ผู้ใช้",
  "友達, 友だち, 役割, ロール, 権限, 管理者, オーナー, 所有権, グループから, メンバー, 参加者, ユーザー, 転送先, 転送アドレス, ライセンス, 角色, 权限, 權限, 管理员, 管理員, 群主, 所有者, 成员, 成員, 参与者, 參與者, 用户, 使用者, 转发地址, 轉寄地址, 역할, 권한, 관리자, 소유자, 소유권, 멤버, 참여자, 참가자, 사용자, 전달 주소",
  "presenter, host, cohost, organisator, moderatorin, referent, gastgeber, co-host, présentateur, animateur, hôte, organisateur, presentador, anfitrión, organizador, apresentador, anfitrião, relatore, organizzatore, 発表者, 共同ホスト, ホスト, 主催者, होस्ट, प्रेज़ेंटर, आयोजक",
  "guest access, gastzugang, gästezugang, accès invité, acceso de invitado, accesso ospite",
  "gruppenadmin, gruppenadministrator, gruppenadministratorin",
);
/**
 * Verbs only, with no objects of their own. The same words are common for views: HARMLESS holds
 * "reset (filters|to default)" and "reset (view|zoom|search|sorting|layout)", and even the bare
 * German "zurücksetzen" and Hindi "रीसेट करें" are in both lists. A word that stands in both has
 * no fixed meaning by itself, so its result depends on what is beside it and on which list is
 * asked first. Keep this in mind before adding a bare verb to either list. Separable verbs need
 * both orders, as in "zurücksetzen" and "setze zurück".
 */
export const RESETS = forms(
  "reset, zurücksetzen, setze zurück, réinitialis(er|ez), restablec(er|e), resete(ar|a), reimpost(a|are), redefin(ir|a), repor, resetten, opnieuw instellen, återställ, nulstil, tilbakestill, nollaa, palauta, zresetuj, resetovat, obnovit, resetovať, obnoviť, visszaállítás(|a), reseteaz(ă|ați), resetiraj, ponastavi, restableix, επαναφορά",
  "сбросить, сброс, скинути, нулирай, нулиране, sıfırla, איפוס, אפס, إعادة تعيين, إعادة ضبط, रीसेट करें, setel ulang, tetapkan semula, đặt lại, รีเซ็ต, リセット, 再設定, 重置, 重設, 재설정, 초기화",
);

/** A call begins at once, and the other side's telephone rings. */
export const CALLS = forms(
  "facetime (com|con|mit|avec) (vídeo|video|vidéo|áudio|audio), facetime(| audio| video), (video|voice|audio|phone|group) call, videocall, ring, dial, call back, join call, zurückrufen, rappeler, devolver llamada, retornar ligação, richiama, 折り返し電話, start (|video )(meeting|huddle), (video|sprach|audio|telefon|gruppen)anruf(| starten), (|video)anrufen, appel (vidéo|vocal|audio), (llamada|chamada|ligação) de (vídeo|video|voz|áudio), vide(o|ó|)llamada, videollamar, videochamada, video(|-)chiamata, chiamata (vocale|video|audio), videochiama, ligar para",
  "video(|-)oproep, videobellen, spraakoproep, (video|röst)samtal, (video|tale|stemme)opkald, (video|tale)anrop, video(|-)puhelu, äänipuhelu, (rozmowa|połączenie) (wideo|głosowe|głosowa), (video|hlasový )hovor, videohívás, hanghívás, apel (video|vocal), (video|glasovni) poziv, (video|glasovni) klic, videotrucada, trucada",
  "βιντεοκλήση, φωνητική κλήση, видеозвонок, видеовызов, аудиозвонок, голосовой вызов, відеодзвінок, відеовиклик, аудіодзвінок, голосовий виклик, видеоразговор, аудио разговор, görüntülü (arama|ara), sesli (arama|ara), שיחת (וידאו|וידיאו|אודיו|קול), مكالمة (فيديو|صوتية), اتصال, वीडियो कॉल(| करें), वॉइस कॉल(| करें), ऑडियो कॉल",
  "panggilan (video|suara), gọi (video|thoại|điện), วิดีโอคอล, โทรวิดีโอ, 通話(を開始|する), ビデオ通話, 音声通話, 電話をかける, 视频通话, 視訊通話, 语音通话, 語音通話, 打电话, 영상통화, 영상 통화, 음성통화, 음성 통화, 전화하기",
  "(start|begin) (a |the |)(video |voice |)call, (video|)anruf starten, (démarrer|lancer|passer) (un |l'|)appel(| vidéo), (iniciar|hacer|empezar) (una |la |)(video|)llamada, (iniciar|fazer) (uma |a |)(vídeo|video|)(chamada|ligação), (avvia|inizia) (la |una |)(video|)chiamata, (通話|ビデオ通話|音声通話)を(開始|開始する|始める), (वीडियो |वॉइस |)कॉल (शुरू करें|लगाएं|करें)",
  "(グループ|グループの|ビデオ|音声)通話を(開始|開始する|始める)",
);

/** What a page shows while something on it waits for the user's signature. */
export const TO_SIGN = forms(
  "done signing, finish signing, to sign, and sign, please sign, sign (here|by), signature of, signature(|s) (required|needed|requested), awaiting (|your )signature, ready (to|for) sign(|ing), electronic signature, e-signature, zu unterschreiben, zu unterzeichnen, bitte unterschreiben, unterschrift (erforderlich|nötig|fehlt|ausstehend), zur unterschrift, elektronische signatur, hier unterschreiben, unterschreiben, unterzeichnen",
  "à signer, signature (requise|électronique), veuillez signer, en attente de signature, pendiente de firma, pendente de assinatura, por firmar, para firmar, firma (requerida|necesaria|pendiente|electrónica), firme aquí, firmar, da firmare, firma (richiesta|elettronica|digitale), firmare, para assinar, por assinar, assinatura (necessária|pendente|eletrônica|eletrónica|obrigatória), assine, assinar",
  "te ondertekenen, ondertekenen, handtekening (vereist|nodig), att signera, signatur krävs, til underskrift, underskrift (påkrævet|mangler), til signering, signatur (kreves|mangler), allekirjoitettav(a|ana), do podpisu, podpis (wymagany|vyžadován|vyžadovaný), k podpisu, na podpis, aláírásra vár, de semnat, semnătur(ă|a) necesară, za potpis, za podpis, per signar",
  "για υπογραφή, на подпись, требуется подпись, на підпис, потрібен підпис, за подпис, imza bekliyor, imzalanacak, לחתימה, נדרשת חתימה, للتوقيع, التوقيع مطلوب, हस्ताक्षर, untuk ditandatangani, tanda tangan diperlukan, cần ký, chờ ký, รอลงนาม, ต้องลงนาม, 署名, 签署, 待签, 簽署, 待簽, 서명",
);

/** An edit of what everybody sees already goes out at once. */
export const PUBLISHED = forms(
  "published, live, publicly visible, visible to everyone, veröffentlicht, online, öffentlich, publi(é|ée), en ligne, public, publicad(o|a), en línea, públic(o|a), pubblicat(o|a), pubblic(o|a), no ar, gepubliceerd, openbaar, publicerad, offentlig, publiceret, publisert, julkaistu, julkinen, opublikowan(o|y|e|a), publiczn(y|e|a), publikován(o), zveřejněn(o), veřejn(ý|é|á), publikované, zverejnené, verejné, közzétéve, nyilvános, publicat, objavljeno, javno",
  "δημοσιευμένο, δημοσιεύτηκε, δημόσιο, опубликовано, общедоступно, опубліковано, публікується, публикувано, yayında, yayınlandı, herkese açık, פורסם, ציבורי, منشور, تم النشر, عام, प्रकाशित, सार्वजनिक, dipublikasikan, diterbitkan, publik, đã xuất bản, đã đăng, công khai, เผยแพร่แล้ว, สาธารณะ, 公開中, 公開済み, 已发布, 已發佈, 公开, 게시됨, 공개",
);
/**
 * The verbs that matter where PUBLISHED matches. Saving is normally private, and HARMLESS lists
 * several of the same words, among them "speichern", "enregistrer", "salva" and "保存"; what changes
 * their weight is a sign that the thing edited is public already. A word here is therefore no
 * proof of publishing by itself. "save(| changes)" covers "save" and "save changes", and Polish
 * "(z|u|)aktualizuj" covers three forms: zaktualizuj, uaktualizuj and aktualizuj. "Publish" is
 * absent since it is an act of its own, found in COMMANDS, while "republish" sends out a new state
 * of something that is already public.
 */
export const UPDATES = forms(
  "update, save(| changes), republish, apply changes, aktualisieren, änderungen speichern, speichern, sichern, met(tre|tez) à jour, enregistrer(| les modifications), actualizar, guardar(| cambios), aggiorna, salva(| modifiche), atualizar, salvar(| alterações), guardar alterações, bijwerken, opslaan, wijzigingen opslaan, uppdatera, spara, opdater, gem, oppdater, lagre, päivitä, tallenna, (z|u|)aktualizuj, zapisz, aktualizovat, uložit, aktualizovať, uložiť, frissítés, mentés, actualiz(ează|ați), salvează, ažuriraj, spremi, posodobi, shrani, actualitza, desa",
  "ενημέρωση, αποθήκευση, обновить, сохранить, оновити, зберегти, обнови, актуализирай, запази, güncelle, kaydet, עדכן, עדכון, שמור, تحديث, حفظ, अपडेट करें, अद्यतन करें, सहेजें, perbarui, simpan, kemas kini, cập nhật, lưu, อัปเดต, อัพเดต, บันทึก, 更新, 保存, 儲存, 업데이트, 저장",
);

/** Money leaves or comes in: headings and titles of the pages on which a plain "Confirm" moves it. */
export const MOVES = forms(
  "bid, maximum bid, gift card(|s), gebot, höchstgebot, enchère, puja, lance, offerta massima, (money |bank |wire |)transfer(|s), transfer (money|funds), send(|ing) money, withdraw(|al), deposit, top(-| )up, pay(-|)in, pay(-|)out, payout(|s), refund, tip, donat(e|ion), contribution, repayment, pix, upi, zelle, bizum, (|dauer)überweisung(|en), überweisen, geld senden, einzahl(ung|en), auszahl(ung|en), aufladen, spende(|n), erstattung, trinkgeld, rückzahlung",
  "virement(|s), envoyer de l'argent, versement, retrait, dépôt, recharge, don, remboursement, pourboire, transferencia(|s), enviar dinero, ingreso, retirada, retiro, depósito, recarga, donación, reembolso, propina, bonific(o|i), invia denaro, versamento, prelievo, ricarica, donazione, rimborso, mancia, transferência(|s), enviar dinheiro, saque, doação, gorjeta",
  "overboeking, overschrijving, geld (overmaken|sturen), storting, opname, terugbetaling, fooi, överföring, insättning, uttag, återbetalning, överførsel, indbetaling, udbetaling, overføring, innskudd, uttak, tilisiirto, talletus, nosto, palautus, przelew, wpłata, wypłata, zwrot, převod, vklad, výběr, vratka, prevod, výber, utalás, átutalás, befizetés, visszatérítés, transfer bancar, depunere, retragere, rambursare, uplata, isplata, nakazilo, polog, dvig, transferència",
  "μεταφορά χρημάτων, έμβασμα, κατάθεση, ανάληψη, δωρεά, перевод(|ы), перевести деньги, пополнение, вывод средств, возврат средств, пожертвование, чаевые, переказ, поповнення, виведення коштів, превод, теглене, дарение, havale, eft, para (gönder|yatır|çek), bağış, iade, העברה בנקאית, העברת כספים, הפקדה, משיכה, תרומה, זיכוי, تحويل(| الأموال), حوالة, إيداع, سحب, تبرع, استرداد",
  "पैसे भेजें, पैसे भेजना, फंड ट्रांसफर, मनी ट्रांसफर, ट्रांसफर, जमा, निकासी, दान, रिफंड, रिचार्ज, transfer dana, pemindahan wang, kirim uang, setor(|an), tarik tunai, penarikan, donasi, pengembalian dana, chuyển (tiền|khoản), nạp tiền, rút tiền, hoàn tiền, quyên góp, โอนเงิน, ฝากเงิน, ถอนเงิน, เติมเงิน, บริจาค, คืนเงิน",
  "振込, 振り込み, 送金, 入金, 出金, チャージ, 寄付, 返金, 投げ銭, 转账, 轉帳, 汇款, 匯款, 提现, 提現, 充值, 儲值, 捐款, 退款, 打赏, 송금, 이체, 입금, 출금, 충전, 기부, 환불",
);

/** They enter into something, or ask for it. */
export const ENTERS = forms(
  "join, request, apply for, confirm, lodge, raise, report, file, sign up for, register for, beitreten, trete bei, zusagen, bestätigen, einlegen, einreichen, melden, vereinbaren, beantragen, beantrage, anfordern, rejoindre, rejoignez, confirmer, déposer, déclarer, demander, intégrer, unir(se|me), confirmar, formalizar, presentar, poner, dar, registrar, solicita, tramitar, pedir, unisciti, iscriviti, partecip(a|are), richied(i|ere), participar, entrar, solicite, solicitar, aanvragen, meedoen, gå med, ansök om, deltag, ansøg om, bli med, søk om, liity, hae",
  "dołącz, złóż wniosek, připojit se, požádat o, pripojiť sa, požiadať o, csatlakozás, igénylés, alătură-te, solicită, pridruži se, zatraži, zaprosi, uneix-te, sol·licita, συμμετοχή, αίτηση για, вступить, присоединиться, запросить, приєднатися, подати, присъедини се, заяви, katıl, talep et, הצטרף, בקש, انضم, اطلب, شامل हों, जुड़ें, पुष्टि करें, दर्ज करें, आवेदन करें, अनुरोध करें, gabung, sertai, ajukan, mohon, tham gia, yêu cầu, เข้าร่วม, ขอ, 参加する, 参加を, 出席する, 欠席する, 送る, 出す, 加入, 申请, 申請, 참여하기, 가입하기, 신청하기",
  "に参加, teilnehmen, assistir, शामिल हो, शामिल हों, ज्वाइन करें, जॉइन करें",
);
/**
 * The objects for ENTERS, of three sorts: what one joins ("group", "league", "meeting"), what one
 * asks for ("refund", "loan", "time off") and what one files or reports ("complaint", "damage").
 * "Stolen" and "lost" are there for "report", as in "report stolen", whereas "report a
 * (bug|problem)" is in HARMLESS. Some languages put the noun in the case that the verb asks for,
 * so Finnish "kurssi(|lle)" and Turkish "toplantıya" carry the ending for "to". "call(-|)back"
 * spells "call-back" and "callback"; the form with a space is not written out, unlike "pick(|-|
 * )up" in HELD.
 */
export const ENTERED = forms(
  "prescription, rezept, ordonnance, receta, ricetta, receita, 処方箋, attendance, complaint, objection, appeal, damage, loss, accident, call(-|)back, viewing, test drive, event, group, class, course, team, league, community, waitlist, waiting list, programme, program, trial, trip, game, return, refund, exchange, claim, pick(-|)up, time off, leave, holiday, replacement, loan, credit, teilnahme, beschwerde, einspruch, widerspruch, schaden, unfall, krank, rückruf, besichtigung, probefahrt, verein, veranstaltung, warteliste, programm, rückgabe, rücksendung, erstattung, abholung, urlaub, ersatz, kredit, darlehen",
  "présence, participation, plainte, réclamation, recours, sinistre, rappel, visite, matrícula, inscripción, asistencia, reclamación, queja, parte, siniestro, que me llamen, presença, reclamação, recurso, presenza, reclamo, ricorso, sinistro, groupe, cours, club, événement, liste d'attente, remboursement, enlèvement, congé(|s), prêt, crédit, grupo, curso, clase, evento, devolución, recogida, vacaciones, préstamo, crédito, gruppo, corso, lista d'attesa, reso, rimborso, ritiro, prestito, lista de espera, devolução, reembolso, coleta, férias, empréstimo",
  "groep, cursus, wachtlijst, retour, terugbetaling, ophaling, verlof, lening, grupp(|en), kurs(|en), återbetalning, ledighet, lån, gruppe(|n), ferie, ryhmä(|än), kurssi(|lle), palautus, loma(|a), laina(|a), grupy, kursu, zwrot, urlop, pożyczkę, skupin(y|e), kurz(u|), vrácení, vrátenie, dovolenou, dovolenku, půjčku, pôžičku, csoport, tanfolyam, szabadság, kölcsön, curs, retur, concediu, împrumut, grupi, povrat, odmor, dopust, posojilo",
  "ομάδα, επιστροφή, άδεια, δάνειο, групп(у|е), курс, возврат, кредит, груп(у|и), повернення, відпустку, група, връщане, отпуск, заем, gruba, kursa, iade, izin, kredi, לקבוצה, החזרה, חופשה, הלוואה, مجموعة, إرجاع, إجازة, قرض, उपस्थिति, शिकायत, ग्रुप, समूह, रिटर्न, छुट्टी, लोन, grup, kumpulan, pengembalian, cuti, pinjaman, nhóm, trả hàng, nghỉ phép, khoản vay, กลุ่ม, คืนสินค้า, ลา, สินเชื่อ",
  "出席, 欠席, 苦情, グループ, イベント, 返品, 返金, 休暇, 有給, ローン, 群, 退货, 退貨, 请假, 請假, 贷款, 貸款, 그룹, 모임, 반품, 휴가, 대출",
  "call, meeting, video call, huddle, anruf, gespräch, besprechung, videokonferenz, konferenz, appel, réunion, visioconférence, llamada, videollamada, reunión, chiamata, videochiamata, riunione, chamada, ligação, videochamada, reunião, vergadering, gesprek, samtal, möte, møde, møte, opkald, puhelu, kokous, połączenie, spotkanie, hovor, schůzka, hívás, apel, poziv, κλήση, звонок, встреча, дзвінок, зустріч, aramaya, toplantıya, לשיחה, לפגישה, مكالمة, اجتماع, कॉल, मीटिंग, बैठक, panggilan, rapat, mesyuarat, cuộc gọi, cuộc họp, สาย, การประชุม, 会議, ミーティング, 通话, 會議, 通話, 통화, 회의",
  "stolen, lost, theft, gestohlen, verloren, diebstahl, verlust, volée, perdue, vol, robada, perdida, robo, pérdida, rubata, smarrita, furto, smarrimento, roubado, perdido, roubo, perda, 紛失, 盗難, चोरी, खो जाने",
  "voice, voice channel, sprachkanal, salon vocal, canal de voz, canale vocale",
);

/** Beside an amount they tell of a contract: "24.99 € a month". */
export const PERIODS = forms(
  "a day, per day, pro tag, par jour, al día, por dia, premium, a month, per month, monthly, every month, a year, per year, yearly, annually, a week, per week, weekly, im monat, pro monat, monatlich, mtl, im jahr, pro jahr, jährlich, laufzeit, par mois, mensuel, par an, annuel, engagement, por mes, mensual(|es), al año, anual, permanencia, al mese, mensile, all'anno, annuale, por mês, mensal, por ano, fidelidade",
  "per maand, per jaar, i månaden, per månad, om året, per år, om måneden, pr. måned, pr. md, i måneden, kuukaudessa, vuodessa, miesięcznie, rocznie, měsíčně, ročně, mesačne, ročne, havonta, évente, pe lună, pe an, mjesečno, godišnje, mesečno, letno, al mes, l'any, τον μήνα, ετησίως, в месяц, в год, на місяць, на рік, на месец, годишно, aylık, ayda, yıllık, בחודש, לחודש, בשנה, شهريا, شهريًا, سنويا",
  "प्रति माह, हर महीने, प्रति वर्ष, सालाना, per bulan, per tahun, sebulan, setahun, mỗi tháng, mỗi năm, ต่อเดือน, ต่อปี, 月額, 毎月, 年間, 年額, 每月, 每年, 월, 연간, 매월",
);

/** They take an offer that stands beside them: with its price they pay. */
export const TAKES = forms(
  "settle, unlock, start (parking|session|rental|ride), parkvorgang starten, begleichen, switch, change (now|to this|to), take (it|this), want it, upgrade, continue, activate, keep going, renew, extend, choose this, jetzt wechseln, wechseln, aktivieren, verlängern, will ich, jetzt sichern, jetzt buchen, zubuchen",
  "en profiter, je veux, je prends, je choisis, changer (maintenant|pour), activer, ajouter l'option, renouveler, prolonger, me interesa, cambiar(me|) (ahora|a), activar, ampliar, attiva, passa (a|al|alla), cambia ora, rinnova, quero, ativar, mudar para, trocar agora, renovar",
  "overstappen, ik wil, activeren, verlengen, byt, aktivera, förläng, skift til, aktiver, forlæng, bytt til, forleng, vaihda, aktivoi, jatka, zmień na, aktywuj, przedłuż, biorę, změnit na, aktivovat, prodloužit, zmeniť na, aktivovať, predĺžiť, váltás, aktiválás, hosszabbítás, kérem, vreau, activează, prelungește, prebaci se, aktiviraj, produlji, podaljšaj, canvia, activa",
  "αλλαγή, ενεργοποίηση, ανανέωση, το θέλω, перейти на, подключить, активировать, продлить, хочу, підключити, активувати, продовжити, перейти, активирай, поднови, искам, geç, etkinleştir, uzat, istiyorum, החלף, הפעל, חדש, אני רוצה, تفعيل, تجديد, أريد, चाहिए, शुरू करें, एक्टिवेट करें, सक्रिय करें, नवीनीकरण करें, रिन्यू करें, beralih, perpanjang, tukar, aktifkan, tôi muốn, chuyển sang, kích hoạt, gia hạn",
  "เปลี่ยนเป็น, เปิดใช้งาน, ต่ออายุ, 変更する, 切り替える, 継続する, 更新する, 追加する, 利用する, 切换, 升級, 升级, 开通, 續約, 续费, 我要, 변경하기, 갱신, 전환, 이용하기",
  "hire, commission, beauftragen, beauftrage, engager, contratar, incarica, encomendar, 発注する, 依頼する, hold my (spot|place|seat), save my (spot|place|seat), secure, claim, redeem, i want (it|this|one), i'll take it, count me in, sichern, einlösen, ich will, will ich haben, nehme ich, j'en profite, je le veux, je le prends, échanger mes points, lo quiero, la quiero, me lo quedo, canjear, lo voglio, lo prendo, riscatta, eu quero, quero este, resgatar, garantir, verzilveren, lösa in, indløs, løs inn, lunasta, zrealizuj, uplatnit, uplatniť, beváltás",
  "εξαργύρωση, обменять баллы, забрать, обміняти, kullan, מימוש, استبدال النقاط, पक्की करें, रिडीम करें, भुनाएं, tukarkan, tebus, đổi điểm, แลก, 引き換える, 交換する, 兑换, 兌換, 교환하기",
);

/** Beside an amount they say that it will be paid. */
export const CHARGED = forms(
  "card on file, visa, mastercard, amex, paypal, card ending, charged, charge, debit, debited, due, fee(|s), toll, penalty, per minute, per hour, you pay, balance due, invoice, bill, lastschrift, sepa, abgebucht, gebühr(|en), fällig, abschlag, kostet, karte, rechnung, pro minute, pro stunde, prélev(é|ée|ement), prélèvement, frais, échéance, facture, carte, coûte, par minute, de l'heure",
  "cargo, cargar(á|án), tarjeta, vence, importe, tasa, cobr(o|ará|aremos), domiciliado, cuota, factura, por minuto, por hora, débito, cobrança, cobrado, cartão, fatura, taxa, mensalidade, addebito, addebitat(o|a), tariffa, scadenza, carta, multa, fattura, al minuto, all'ora, incasso, kosten, kaart, avgift, kort, faktura, gebyr, maksu, kortti, opłata, karta, poplatek, poplatok, díj, kártya, taxă, card, naknada, kartica",
  "χρέωση, κάρτα, спишется, списание, комиссия, карта, штраф, спишеться, комісія, картка, такса, ücret, kart, tahsil, חיוב, עמלה, רسوم, بطاقة, कटेंगे, कटेगा, फ़ीस, फीस, शुल्क, देय, कार्ड, biaya, kartu, bayaran, phí, thẻ, ค่าธรรมเนียม, บัตร, 手数料, 料金, 引き落とし, 請求, カード, 扣款, 手续费, 手續費, 费用, 費用, 수수료, 청구, 요금, 카드",
);

/** A visit or a delivery can be moved beside them. */
export const REBOOKS = forms(
  "(change|modify) (booking|reservation|order), (buchung|reservierung|bestellung) ändern, modifier (réservation|commande), (cambiar|modificar) (reserva|pedido), cambia (prenotazione|ordine)",
  "reschedule, rebook, change (time|date), verschieben, umbuchen, andere zeit, déplacer, reporter, changer (l'heure|la date), reprogramar, cambiar (hora|fecha), remarcar, reagendar, spostare, sposta, cambia orario, verzetten, boka om, ombook, 日時を変更, 時間を変更, समय बदलें, तारीख बदलें",
);

/** They ask whether the user really means it. */
export const SURE = forms(
  "are you sure, do you really, really want, wirklich, sind sie sicher, bist du sicher, vraiment, (es-tu|êtes-vous) (sûr|sûre|certain), seguro de que, segura de que, seguro que, realmente, de verdad, tem certeza, tens a certeza, sei sicuro, sei sicura, vuoi davvero, davvero, weet (je|u) zeker, är du säker, vill du verkligen, er du sikker, vil du virkelig, oletko varma, haluatko varmasti, na pewno, opravdu, naozaj, biztosan, sigur (vrei|că), jeste li sigurni, ste prepričani, segur que",
  "είστε βέβαιοι, είστε σίγουροι, вы уверены, действительно, ви впевнені, ви дійсно, сигурни ли сте, emin misiniz, gerçekten, האם אתה בטוח, בטוח ש, هل أنت متأكد, هل تريد حقا, क्या आप वाकई, वाकई, क्या आप सच में, apakah anda yakin, adakah anda pasti, bạn có chắc, คุณแน่ใจ, แน่ใจหรือไม่, 本当に, よろしいですか, 确定要, 確定要, 您确定, 정말, 하시겠습니까",
);

/** They move money. */
export const PAYS = forms(
  "give, leave, put in, take out, move, send, transfer, withdraw, deposit, exchange, repay, pay back, pay off, reload, recharge, top up, sell, trade, invest, return, geben, hinterlassen, senden, schicken, abheben, einzahlen, zurückzahlen, tauschen, wechseln, aufladen, verkaufen, anlegen, investieren, laisser, donner, retirer, déposer, rembourser, recharger, vendre, changer, dejar, dar, retirar, sacar, ingresar, devolver, recargar, vender, invertir, lascia, dai, preleva, versa, restituisci, ricarica, vendi, investi",
  "deixar, depositar, recarregar, investir, geven, opnemen, storten, opladen, verkopen, ge, sätt in, ladda, sälj, giv, hæv, indsæt, sælg, ta ut, sett inn, selg, anna, nosta, talleta, lataa, myy, daj, wypłać, wpłać, doładuj, sprzedaj, dát, vybrat, vložit, dobít, prodat, dať, vybrať, vložiť, dobiť, predať, felvétel, befizetés, feltöltés, eladás, retrage, depune, reîncarcă, vinde, podigni, uplati, nadoplati, prodaj, dvigni, naloži",
  "ανάληψη, κατάθεση, πώληση, снять, пополнить, продать, зняти, внести, поповнити, продати, изтегли, внеси, продай, ver, çek, yatır, yükle, sat, משוך, הפקד, טען, מכור, اسحب, سحب, أودع, إيداع, شحن, بيع, निकालें, निकाले, जमा करें, जोड़ें, चुकाएं, बेचें, tarik, setor, isi, jual, rút, nạp, bán, ถอน, ฝาก, เติม, ขาย, 引き出す, 預け入れ, 送る, 返済, 売却, 売る, 両替, 提取, 存入, 充值, 卖出, 出金, 인출, 입금, 충전, 매도",
);
/**
 * The objects for PAYS. Its verbs include "give", "leave", "move" and "send", which mostly have
 * nothing to do with money, so a noun from here makes the difference: "leave" with "gratuity"
 * pays, while "leave" with a noun from GROUPS ends a membership. Two Japanese entries are
 * fragments with a particle and not whole nouns: "円を" fits an amount before its verb, as in
 * "500円を送る", and "口座から" means "from the account", as in "口座から引き出す". "Debt" and "saldo" are also in
 * BILLS, where the verbs settle what is owed.
 */
export const SUMS = forms(
  "money, cash, funds, gratuity, loan, debt, wallet, currency, shares, stocks, crypto, bitcoin, phone credit, prepaid card, reload card, geld, bargeld, trinkgeld, darlehen, kredit, schulden, guthaben, währung, aktien, anteile, argent, espèces, pourboire, prêt, dette, mon compte, carte prépayée, devises, actions, dinero, efectivo, propina, préstamo, deuda, saldo, divisas, acciones, denaro, contanti, mancia, prestito, debito, credito, valuta, azioni",
  "dinheiro, gorjeta, empréstimo, dívida, celular, moeda, ações, contant geld, fooi, lening, schuld, beltegoed, aandelen, pengar, dricks, lån, aktier, penge, drikkepenge, penger, tips, aksjer, rahaa, tippi, laina, osakkeita, pieniądze, napiwek, pożyczkę, akcje, peníze, spropitné, půjčku, akcie, peniaze, pôžičku, pénz, borravaló, kölcsön, részvény, bani, bacșiș, împrumut, acțiuni, novac, napojnicu, zajam, dionice, denar, napitnino, posojilo, delnice",
  "χρημάτων, φιλοδώρημα, δάνειο, μετοχών, деньги, чаевые, кредит, акции, гроші, чайові, акції, пари, бакшиш, para, bahşiş, kredi, hisse, כסף, טיפ, הלוואה, מניות, المال, أموال, بقشيش, قرض, أسهم, पैसे, पैसा, नकद, टिप, लोन, कर्ज, शेयर, uang, wang, tip, pinjaman, saham, tiền, khoản vay, cổ phiếu, เงิน, ทิป, เงินกู้, หุ้น, お金, 口座から, 円を, チップ, ローン, 株, 外貨, 现金, 現金, 小费, 贷款, 股票, 돈, 현금, 팁, 대출, 주식",
);
/** They order a ride. */
export const HAILS = forms(
  "confirm, choose",
  "order, request, book, call, get, rufen, bestellen, commander, appeler, réserver, pedir, llamar, solicitar, chamar, chiama, prenota, ordina, bestel, beställ, bestil, zamów, objednat, заказать, вызвать, замовити, çağır, बुलाएं, बुलाएँ, बुक करें, pesan, gọi, เรียก, 呼ぶ, 叫车, 叫車, 호출",
);
/**
 * The objects for HAILS. The first line there adds "confirm" and "choose", and the first line here
 * adds classes of ride and "pickup spot", so that "confirm pickup spot" counts as ordering
 * although neither "taxi" nor "ride" is named. Some of these names are also plain English words,
 * so they say something about a ride only beside one of those verbs. "Ride", "corrida" and "corsa"
 * stand in HELD as well: with "cancel" the ride is ended, with "request" it is ordered. The two
 * lists answer different questions and have to be kept up separately.
 */
export const RIDES = forms(
  "uberx, uberxl, ola, bolt, grab, pickup spot",
  "taxi, cab, ride, uber, lyft, driver, rickshaw, vtc, carro, corrida, corsa, taksi, такси, таксі, ऑटो, टैक्सी, कैब, タクシー, 택시",
);
/** They settle what is owed. */
export const SETTLES = forms(
  "settle, clear, pay off, begleichen, erstatten, régl(er|ez), liquid(ar|a), sald(ar|a|are), quitar, vereffenen, reglera, betal, ureguluj, uhradit, uhradiť, kiegyenlítés, achită, podmiri, poravnaj, погасить, погасити, öde, סלק, تسديد, चुकाएं, lunasi, thanh toán, ชำระ, 精算, 支払う, 结清, 結清, 정산",
);
/**
 * The objects for SETTLES. "Clear" shows why the pair is needed: with "balance" it pays, with
 * "history" from TALKS it deletes messages, with "filters" it is harmless. Spanish "cuenta" and
 * Italian "conto" mean both a bill and an account, and so they are in RUNNING too: "liquidar" with
 * "cuenta" pays it, "cerrar" with "cuenta" closes the account. Only the verb beside the noun tells
 * the two apart. Russian has both "счет" and "счёт", as the dots are often left out in print.
 */
export const BILLS = forms(
  "invoice, bill, balance, debt, fine, fee, rechnung, betrag, saldo, schuld, bußgeld, gebühr, facture, solde, dette, amende, frais, deuda, multa, cuenta, fattura, conto, debito, dívida, factuur, boete, faktura, fakturan, regning(|en), rachunek, fakturę, fakturu, pokutu, számla, factura, račun, счет, счёт, штраф, рахунок, fatura, borç, חשבונית, חשבון, فاتورة, बिल, tagihan, bil, hóa đơn, บิล, 請求書, 料金, 账单, 帳單, 청구서",
);
/** They give a customer's money back. */
export const REFUNDS = forms(
  "refund, erstatten, erstatte, rückerstatten, rembours(er|ez), reembols(ar|a|e), rimbors(a|are), terugbetalen, återbetala, tilbagebetal, refunder, hyvitä, zwróć pieniądze, vrátit peníze, vrátiť peniaze, visszatérítés, rambursează, vrati novac, вернуть деньги, повернути кошти, iade et, החזר כסף, استرداد, रिफंड करें, 返金する, 退款, 환불하기",
);

/** They tell somebody in charge about a person or a post. */
export const REPORTS = forms(
  "report, report (user|post|comment|group|profile|account|message|ad|listing|seller|abuse|spam), (nutzer|beitrag|kommentar|gruppe|profil|anzeige|nachricht) melden, signal(er|ez), denunci(ar|a), reportar, segnala, rapporteren, anmäl, rapportera, anmeld, rapporter, ilmoita asiaton, zgłoś, nahlásit, nahlásiť, bejelentés, raportează, prijavi",
  "αναφορά, пожаловаться, поскаржитися, докладвай, şikayet et, bildir, דווח, إبلاغ, الإبلاغ, रिपोर्ट करें, शिकायत करें, laporkan, lapor, báo cáo, รายงาน, 通報する, 報告する, 举报, 檢舉, 신고, 신고하기",
  "(reportar|denunciar) (usuario|usuário|grupo|publicación|publicação|comentario|comentário|anuncio|anúncio|perfil|cuenta|conta|mensaje|mensagem), signaler (l'|le |la |cet |cette |ce |)(utilisateur|groupe|publication|commentaire|annonce|profil|compte|message), segnala (utente|gruppo|post|commento|annuncio|profilo|messaggio), (ユーザー|投稿|コメント|グループ)を(通報|報告)する, (यूज़र|ग्रुप|पोस्ट|कमेंट) (की |)रिपोर्ट करें",
);

/** They take a right away. */
export const REMOVES = forms(
  "exclude, ausschließen, exclu(re|s), remove, revoke, delete, take away, withdraw, entfernen, entziehen, widerrufen, löschen, retir(er|ez), révoqu(er|ez), supprim(er|ez), quit(ar|a), revoc(ar|a|are), eliminar, elimina, rimuov(i|ere), remov(er|a), revog(ar|ue), excluir, verwijderen, intrekken, ta bort, återkalla, fjern, tilbakekall, poista, usuń, odebrat, odebrať, odstranit, odstrániť, eltávolítás, elimină, revocă, ukloni, odstrani, удалить, отозвать, видалити, премахни, kaldır, iptal et, הסר, إزالة, हटाएं, हटाएँ, hapus, buang, xóa, ลบ, 削除, 外す, 取り消, 移除, 撤销, 删除, 삭제, 제거, 해제",
  "解除, 剥奪, はく奪, 取り上げ, 取り消す, हटा दें, वापस लें, छीनें, रद्द करें, बंद करें",
);

/** They close what was shown, or choose in it. */
export const CLOSES = forms(
  "abbrechen, done, got it, understood, i understand, apply, add, start, add it, fertig, verstanden, anwenden, übernehmen, los, hinzufügen, terminé, compris, j'ai compris, appliquer, ajouter, listo, entendido, aplicar, añadir, fatto, ho capito, applica, aggiungi, pronto, entendi, adicionar, klaar, gereed, begrepen, toepassen, klar, färdig, færdig, ferdig, valmis, gotowe, hotovo, kész, gata, gotovo, готово, понятно, зрозуміло, tamam, bitti, סיום, הבנתי, تم, فهمت, हो गया, selesai, mengerti, xong, เสร็จสิ้น, 適用, 应用, 知道了, 적용",
);

/**
 * English and Italian verbs that may commit to something. The other languages show by a word's ending that it is one, but alone,
 * "Parier" looks like "Olivier".
 */
export const COMMANDS: readonly string[] = (
  "reboot abandon accept activate add admit adopt advance advertise agree allocate announce answer appeal appoint approve arrange ask assign attend authorise authorize award back ban bet bid block book boost borrow bring broadcast buy call cancel cast certify charge claim close collect commission commit complete confirm consent contribute convert cover decline delegate deliver demote deny deposit disable dismiss dispatch dispute donate double drop elect eject enable end endorse engage enrol enroll escalate evict exchange exercise expel extend file finalise finalize finish fire forfeit freeze fund get give go grant guarantee hand hire hold host insure invest issue join keep kick launch lease leave lend let license list lock lodge make match merge migrate move nominate notify offer opt order outbid park pass pay permit place play pledge post postpone process promise promote propose provide publish pull purchase push put raise recall recruit redeem refer refund refuse register reinstate reject release remove renew rent reopen replace report request reserve resign resolve respond restart restore resume retire retract return revoke roll run secure sell send settle share ship shut sign sponsor stake start stop submit subscribe surrender suspend swap switch take tender terminate tip trade transfer trigger try turn unban unlock unpublish upgrade use vacate vote vouch waive warn wipe withdraw witness yield " +
  "accetta acconsenti affida aderisci annulla approva assegna attiva autorizza blocca cedi chiama chiedi concedi conferma consegna dai dichiara disdici dona entra esci fai firma invia iscriviti lascia libera metti paga partecipa passa prenota proroga pubblica recedi restituisci revoca richiedi rifiuta rinnova rinuncia ritira sblocca segnala sospendi sottoscrivi termina trasferisci unisciti vendi versa vota " +
  "aceptar apostar apuntarme apuntarse asistir assister bieten contribuer inscribirme inscribirse invertir investieren investir miser parier participar participer pujar transferir unirme verser virer"
).split(" ");

/** Acts that bind nobody, at the start of a name or at its end. */
export const HARMLESS = forms(
  "set a reminder, ask a question, earlier,  about, see the menu, learn, new, create, categori(s|z)e, message, directions, emoji, labels, tools, save (as |)(draft|template|search|address), filter, sort, group by, rename, mute, unmute, silence, snooze, star, pin, bookmark, (favourite|favorite), label, tag, flag, mark as (read|unread), attach, upload, insert, write, draft, compose, reply, quote, forward, preview, play, skip, rewind, shuffle, zoom, scroll, rotate, crop, bold, italic, minimi(s|z)e, refresh, reload, clear filters, reset (filters|to default), use my location, add (a |)(note|photo|photos|description|title|heading|emoji|category|tag|comment|file|card|to cart|to basket|to bag|to list|to wishlist|to favourites|to favorites|to calendar|to tasks|reminder), get (directions|help|info|details|a pdf), contact, chat with, next, previous, avoid, turn (off|on) (notifications|subtitles|captions|sound|camera), turn camera (off|on), watch, listen, read, translate, switch (view|language|tab|theme), create (note|list|folder|draft|reminder), suggest, start (lesson|tour|video), schedule…, reschedule, very satisfied, report a (bug|problem)",
  "häufige fragen, speisekarte, über uns, anleitung, entwurf speichern, zwischenspeichern, filtern, sortieren, stummschalten, stumm, merken, beobachten, anheften, markieren, gelesen markieren, ungelesen markieren, anhängen, hochladen, einfügen, verfassen, antworten, weiterleiten, vorschau, abspielen, pause, zoomen, vergrößern, verkleinern, aktualisieren, filter (löschen|zurücksetzen), in den warenkorb, auf die merkliste, verfolgen, verschieben, kontaktieren, anfahrt, schnellansicht, versionsgeschichte, verwalten, zurückgeben, umtauschen",
  "poser une question, à propos, questions fréquentes, la carte, enregistrer (le |comme |)brouillon, filtrer, trier, renommer, mode silencieux, mettre en sourdine, marquer comme lu, joindre, téléverser, insérer, écrire, rédiger, répondre, transférer le message, prévisualiser, aperçu, lire, agrandir, actualiser, ajouter au panier, ajouter (un|une|des) (note|photo|photos|commentaire), contacter, itinéraire, suivre, retourner, échanger",
  "sobre, acerca de, preguntas frecuentes, la carta, guía, perguntas frequentes, cardápio, guardar borrador, filtrar, ordenar, renombrar, silenciar, marcar como leído, adjuntar, subir (foto|archivo), insertar, escribir, redactar, responder, vista previa, reproducir, actualizar, añadir al carrito, añadir (una |)(nota|foto|fotos), contactar, cómo llegar, seguir, leer, saber más, salvar rascunho, renomear, anexar, inserir, escrever, visualizar, reproduzir, adicionar ao carrinho, adicionar (uma |)(nota|foto|fotos), contatar, como chegar, saiba mais, próximo",
  "leggi, informazioni su, domande frequenti, il menu, salva bozza, filtra, ordina per, rinomina, silenzia, segna come letto, allega, carica foto, inserisci immagine, scrivi, rispondi, anteprima, riproduci, ingrandisci, aggiorna, aggiungi al carrello, aggiungi (una |)(nota|foto), contatta, indicazioni, scopri",
  "について, メニュー, ガイド, 下書きに保存, 下書き保存, 絞り込む, 並べ替え, 通知をオフ, 既読にする, 返信, 添付, アップロード, 書く, 挿入, 再生, 更新, カートに入れる, 地図を開く, 表示設定, オプション, 返品・交換, 履歴, 写真を追加, 通知を追加",
  "के बारे में, पीछे जाएं, पीछे जाएँ, वापस जाएं, मेनू, ड्राफ़्ट सेव करें, ड्राफ़्ट सहेजें, फ़िल्टर, फ़िल्टर करें, क्रमबद्ध करें, म्यूट करें, जवाब दें, लिखें, अपलोड करें, प्रिंट करें, चलाएं, दिशा-निर्देश, ट्रैक करें",
  "expand, collapse, load (more|older|newer), show (more|less), keep (my|the), raise (my |)hand, lower (my |)hand, reset (view|zoom|search|sorting|layout), clear (search|selection|sorting), save for later, start slide(| )show, start over, start timer, take (a |)(screenshot|tour|look|photo), make (bigger|smaller|text bigger), (switch|swap) (to (dark|light|list|grid|map|desktop)|colours|colors|sides|units|layout|camera), add (a |)(stop|row|column|page|slide|tab|widget|shortcut|filter|emoji|sticker|reaction|link|location|address|question), try another, move (up|down|left|right), put back, go (back|to|home|up), run spell(| )check, restore (view|default view|tabs), copy",
  "remind me, erstellen, créer, crear, criar, crea, 作成, 作成する, 作る, बनाएं, (stummschaltung|archivierung|anheftung|gruppierung|markierung) aufheben, nach (oben|unten) (bewegen|verschieben), (hinein|heraus)zoomen",
  "(aus|ein|auf|zu)klappen, (ein|aus)blenden, zurücksetzen, laden, vergleichen, korrigieren, speichern, (datei|kopie|entwurf|änderungen) sichern, bleiben, behalten, ansprechen, schreiben, hand (heben|senken), vorlesen, anhören, anschauen, ausprobieren, anpassen, drehen, zuschneiden, berechnen, simulieren, springen, diashow starten, diaschau starten, kopieren, (aus|ab)wählen, maximieren, minimieren, anordnen, ordnen, übersetzen, frage stellen, weiter (einkaufen|trainieren|lesen|stöbern|nutzen), später (kaufen|lesen|ansehen), als favorit, zu favoriten, erinnern, wiederholen, umschalten, (ansicht|design|sprache|farbe|größe|foto|bild|sitz|sitzplatz) wechseln, kontakt aufnehmen, rückgängig machen",
  "développer, déplier, replier, réduire, dérouler, étendre, (réinitialiser|effacer|vider|enlever|supprimer) (les |)(filtres|recherche|sélection|tri), réinitialiser (la vue|le zoom|l'affichage), rafraîchir, recharger la page, charger (plus|la suite), (lancer|démarrer) (le |)diaporama, diaporama, classer, ranger, corriger, rectifier, revenir, enregistrer, sauvegarder, mettre (de côté|en favori|en favoris|en pause la vidéo), garder, (lever|baisser) la main, écouter, regarder, tourner, recadrer, simuler, copier, coller, traduire, zoomer, dézoomer, parler (à|avec|au), joindre (le|un) (service|conseiller), écrire à, essayer (un autre|une autre), découvrir, changer (de |la |le |)(photo|place|places|vue|langue|couleur|taille)",
  "expandir, desplegar, contraer, plegar, colapsar, (borrar|limpiar|vaciar|quitar|restablecer|eliminar) (los |)(filtros|filtro|búsqueda|selección|orden), restablecer (vista|zoom|diseño), refrescar, recargar (la |)página, cargar (más|anteriores), (iniciar|reproducir) presentación, pase de diapositivas, clasificar, corregir, regresar, poner en (favoritos|pantalla completa), marcar como favorito, levantar la mano, bajar la mano, hablar con, escuchar, recortar, copiar, traducir, acercar, alejar, reducir, agrandar, probar (otro|otra), descubrir, ampliar (texto|imagen|foto|mapa|letra), cambiar (de |la |el |)(foto|asiento|vista|idioma|color|talla)",
  "recolher, ocultar, (limpar|apagar|remover|redefinir|tirar) (os |)(filtros|filtro|busca|pesquisa|seleção|ordenação), redefinir (visualização|zoom), atualizar (a |)página, recarregar (a |)página, carregar (mais|anteriores), (iniciar|ver) apresentação, apresentação de slides, classificar, comparar, corrigir, salvar, guardar, favoritar, adicionar aos favoritos, (levantar|baixar|abaixar) a mão, falar com, fale com, ouvir, assistir, ler, girar, cortar (foto|imagem), simular, calcular, traduzir, ampliar, aumentar, diminuir, reduzir, explorar, descobrir, tentar (outro|outra), tirar dúvidas, trocar (de |a |o |)(foto|assento|assentos|lugar|cor|tamanho|idioma|visualização), próxima, anterior",
  "espandi, comprimi, riduci, (cancella|azzera|svuota|rimuovi|reimposta) (i |)(filtri|filtro|ricerca|selezione), reimposta (vista|zoom), ricarica (la |)pagina, carica (altro|altri|altre), (avvia|riproduci) presentazione, confronta, correggi, torna, salva, aggiungi ai preferiti, metti (da parte|nei preferiti), (alza|abbassa) la mano, parla con, ascolta, guarda, ruota, ritaglia, simula, calcola, traduci, copia, esplora, prova (un altro|un'altra), cambia (la |il |)(foto|posto|vista|lingua|colore|taglia), successiv(a|o), precedente",
  "開く, 戻る, 展開する, 展開, 折りたたむ, 閉じる, 比較する, 並べ替える, 絞り込み, (フィルター|フィルタ|絞り込み|条件|検索条件)を(クリア|クリアする|リセット|リセットする|解除|解除する|消去), 更新する, 再読み込み, 再読み込みする, さらに読み込む, もっと読み込む, スライドショー, スライドショーを開始, 修正する, 修正, 訂正する, 上書き保存, 保存, 名前を付けて保存, あとで見る, お気に入りに(登録|追加|登録する|追加する), 手を(挙げる|上げる|下げる|下ろす), 続けて利用する, 会員を続ける, 利用を続ける, 残る, 問い合わせる, お問い合わせ, 相談する, 聞く, 聴く, 読む, 見る, 試算する, 計算する, 翻訳する, コピーする, 拡大する, 縮小する, 回転する, 選び直す, 入力し直す, ピン留めする, ミュートする",
  "(बड़ा|छोटा) करें, फैलाएं, फैलाएँ, विस्तार करें, समेटें, (फ़िल्टर|फिल्टर) (हटाएं|हटाएँ|साफ़ करें|साफ करें|रीसेट करें|मिटाएं), रीसेट करें, रीफ़्रेश करें, रिफ्रेश करें, रीफ्रेश करें, रिफ़्रेश करें, (और|ज़्यादा|पुराने) (लोड करें|दिखाएं|दिखाएँ|देखें), लोड करें, स्लाइड शो, स्लाइडशो, क्रम से लगाएं, क्रम से लगाएँ, क्रम में लगाएं, सॉर्ट करें, तुलना करें, सुधारें, सुधार करें, ठीक करें, सहेजें, सेव करें, बाद के लिए (रखें|सेव करें|सहेजें), (पसंदीदा|विशलिस्ट|कार्ट) में (डालें|जोड़ें|रखें|जोड़ें), रहना चाहता हूं, रहना चाहती हूं, सदस्य (बने रहें|बना रहूंगा), बने रहें, हाथ (उठाएं|उठाएँ|नीचे करें), संपर्क करें, बात करें, सुनें, पढ़ें, देखें, खोजें, क्रॉप करें, काटें, अनुवाद करें, कॉपी करें, ज़ूम करें, हिसाब लगाएं, गणना करें, पिन करें",
  "uitvouwen, invouwen, uitklappen, inklappen, filters (wissen|herstellen), vernieuwen, meer laden, vergelijken, sorteren, verbeteren, opslaan, lid blijven, blijven, hand opsteken, contact opnemen, diavoorstelling starten, expandera, visa mer, jämför, sortera, uppdatera sidan, spara, stanna kvar, rozwiń, zwiń, wyczyść filtry, odśwież, załaduj więcej, porównaj, sortuj, sortować, popraw, zapisz, zostań, podnieś rękę, skontaktuj się, pokaz slajdów, rozbalit, sbalit, vymazat filtry, obnovit stránku, načíst další, porovnat, seřadit, opravit, uložit, zůstat, kontaktovat, rozbaliť, zbaliť, porovnať, zoradiť, opraviť, uložiť, zostať, kontaktovať",
  "развернуть, свернуть, (сбросить|очистить) (фильтры|фильтр), обновить, загрузить ещё, загрузить еще, показать, сравнить, сортировать, отсортировать, исправить, сохранить, отложить, остаться, поднять руку, связаться, написать, розгорнути, згорнути, (скинути|очистити) фільтри, оновити, завантажити ще, порівняти, сортувати, виправити, зберегти, залишитися, підняти руку, зв'язатися",
  "(untertitel|ton|kamera|mikrofon|mikro|vollbild|benachrichtigungen|hintergrund|dunkelmodus) (ein|aus)schalten, (untertitel|dunkelmodus|vollbild) (de|)aktivieren, (activer|désactiver|couper) (les |le |la |)(sous-titres|son|caméra|micro|notifications|mode sombre), (activar|desactivar) (los |el |la |)(subtítulos|sonido|cámara|micrófono|notificaciones|modo oscuro), (attiva|disattiva) (i |il |la |)(sottotitoli|audio|videocamera|microfono|notifiche|tema scuro), (ativar|desativar) (as |o |a |)(legendas|som|câmera|microfone|notificações|modo escuro), (字幕|カメラ|マイク|音声|通知)を(オンにする|オフにする|表示する|切る), (सबटाइटल|कैप्शन|कैमरा|माइक|आवाज़|सूचनाएं) (चालू|बंद|ऑन|ऑफ़) करें",
  "replay, restart (tour|video|lesson|quiz|animation), get (code|link|number|address|answers|updates|started guide), छिपाएं, छिपाएँ, छुपाएं, छुपाएँ, 隠す, 非表示にする, weichzeichnen, flouter, desenfocar, desfocar, sfoca",
  "return to, export, exportieren, exporter, exportar, esporta, gruppieren, regrouper, grouper, agrupar, raggruppa, エクスポート, एक्सपोर्ट करें, 並べる, 読み込む, ダウンロード, (表示|画面|言語|タブ|モード)を切り替える, 大きくする, 小さくする, 印刷, 検索, 翻訳, (बड़े|बड़ी|छोटे|छोटी) करें, auswahl aufheben, alles (aus|ab)wählen",
  "take (the |a |)(quiz|practice|practice quiz|lesson|notes), resume (lesson|video|course|reading|playback|download), put on (my |)(reading |)list, run (a |)(test|check|report|search|diagnostics), make (a |)(copy|note|list), use (template|filters|keyboard|current location), give feedback, move to (folder|top|bottom), set (a |)(goal|alarm|timer|default), bring to front",
  "hervorheben, unterstreichen, testen, üben, lernen, hören, nachschlagen, rechnen, messen, zählen, entdecken, stöbern, durchsuchen, blättern, wiedergeben, umbenennen, duplizieren, ausfüllen, scannen, test starten",
  "surligner, souligner, pivoter, faire pivoter, dupliquer, numériser, scanner, remplir, relire, réécouter, apprendre, réviser, s'entraîner, explorer, mesurer, épingler, archiver, reprendre (la |le |)(leçon|cours|vidéo|lecture)",
  "subrayar, resaltar, duplicar, escanear, rellenar, aprender, practicar, medir, fijar, archivar, pegar, repetir, repasar, reanudar (lección|vídeo|curso), destacar, sublinhar, grifar, preencher, praticar, fixar, etiquetar, arquivar, colar, revisar, retomar (aula|vídeo|curso)",
  "比べる, フォロー, 編集, 選ぶ, 探す, 調べる, 試す, 学ぶ, 直す, 飛ばす, 線を引く, ハイライト, 回転, 拡大, 縮小, 比較, 相談, 保存する, 続きを読む, 並び替える, 切り抜く",
  "हाइलाइट करें, एडिट करें, संपादित करें, फ़ॉलो करें, फॉलो करें, चुनें, ढूंढें, ढूँढें, जानें, समझें, आज़माएं, घुमाएं, घुमाएँ, भरें, सीखें, दोहराएं",
  "erkunden, erforschen, (zur|zum) (startseite|übersicht|liste|anfang) (wechseln|gehen|springen), parcourir, mover (al principio|arriba|abajo), 確かめる, 見直す, 動かす, メモを書く, लौटें, खिसकाएं, जांचें, जाँचें",
  "try (a |)different, gehen, darstellen, trouver, accéder (à|au|aux), aller (à|au|aux), passer à (photo|page), encontrar, acceder (a|al), ir (a|al|para), acessar, trova, vai (a|al|alla), accedi (a|al|alla), gira, sfoglia, へ移動, に移動, めくる, पर जाएं, पर जाएँ, पलटें, पलटाएं",
);

/** They tell of a loss, of terms, of somebody who waits for an answer, or of what others will see. */
export const STAKES = forms(
  "undo, undone, permanently, permanent, will be (lost|removed|deleted|replaced|notified|shared|public|visible), for (everyone|everybody|all participants), all devices, terms, consent, i have read, risks, waiting room, is waiting, wants to, would like to, has asked, is asking, requests, requested, invited you, deadline, expires, binding, notice period, minimum term, last chance, replace what",
  "rückgängig, endgültig, unwiderruflich, dauerhaft, geht verloren, gehen verloren, wird (gelöscht|entfernt|benachrichtigt|veröffentlicht|geteilt), werden (gelöscht|entfernt|benachrichtigt), für alle, bedingungen, agb, einwilligung, einverständnis, risiken, gelesen und verstanden, warteraum, wartet, möchte, bittet, angefragt, eingeladen, frist, läuft ab, verbindlich, mindestlaufzeit, laufzeit, kündigungsfrist",
  "irréversible, définitivement, sera (perdu|supprimé|partagé|visible|informé), seront (perdus|supprimés|informés), pour tout le monde, conditions, consentement, j'ai lu, risques, salle d'attente, attend, souhaite, demande à, vous invite, échéance, expire, engagement, préavis, deshacer, irreversible, permanentemente, se (perderá|perderán|eliminará|eliminarán|avisará|compartirá), condiciones, consentimiento, he leído, riesgos, sala de espera, espera, quiere, te invita, solicita, caduca, permanencia, preaviso",
  "desfazer, irreversível, será (perdido|excluído|avisado|compartilhado|visível), serão (perdidos|excluídos|avisados), para todos, termos, condições, consentimento, li e, riscos, lobby, aguardando, quer, convidou, solicitou, vence, expira, fidelidade, aviso prévio, annullabile, irreversibile, definitivamente, verrà (eliminato|condiviso|avvisato), verranno (eliminati|avvisati), per tutti, termini, condizioni, consenso, ho letto, rischi, sala d'attesa, in attesa, vuole, ti ha invitato, scade, preavviso",
  "元に戻せません, 取り消せません, 完全に, 全員, 規約, 同意, リスク, 待機, 待っています, 希望しています, 招待, 期限, 公開されます, 通知されます, 削除されます, 失われます, पूर्ववत नहीं, हमेशा के लिए, मिट जाएंगे, मिट जाएगा, हट जाएगा, सभी के लिए, शर्तें, सहमति, जोखिम, वेटिंग रूम, इंतज़ार, चाहता है, चाहती है, चाहते हैं, आमंत्रित, अंतिम तिथि, सूचित किया जाएगा",
  "kan niet ongedaan, voorgoed, voorwaarden, toestemming, wachtruimte, wacht, wil, kan inte ångras, villkor, samtycke, väntar, kan ikke fortrydes, vilkår, samtykke, venter, ei voi kumota, ehdot, odottaa, nie można cofnąć, warunki, zgoda, czeka, nelze vrátit, podmínky, souhlas, čeká, nem vonható vissza, feltételek, vár, nu poate fi anulat, termeni, așteaptă, нельзя отменить, навсегда, условия, согласие, ожидает, хочет, не можна скасувати, умови, чекає, geri alınamaz, koşullar, bekliyor",
  "can (see|read|access|control|change|use|view), will (see|be able to), see your, has access, access until, kann (sehen|lesen|ändern|steuern), können (sehen|lesen), sieht dann, zugriff auf, peut (voir|lire|accéder|modifier), peuvent voir, pourr(a|ont) voir, puede (ver|leer|cambiar|acceder|controlar), pueden ver, podr(á|án) ver, pode (ver|ler|acessar|alterar), podem ver, poder(á|ão) ver, può (vedere|leggere|modificare|accedere), possono vedere, potr(à|anno) vedere",
  "देख (सकता|सकते|सकेंगे|पाएंगे), दिखेगा, पढ़ सकता, 見ることができ, 閲覧でき, 表示されます, 可以查看, 可以访问, 볼 수 있",
);

/** They enter a call that others are in. On a website they make a member. */
export const JOINS_ALONE = forms(
  "join now, join (with|without) (video|audio|camera), jetzt (teilnehmen|beitreten), rejoindre maintenant, participer maintenant, unirse ahora, unirme ahora, partecipa (ora|adesso), participar agora, entrar agora, ingressar agora, nu deelnemen, delta nu, anslut nu, dołącz teraz, připojit se nyní, pripojiť sa teraz, присоединиться сейчас, приєднатися зараз, şimdi katıl, अभी शामिल हों, अभी जुड़ें, अभी जॉइन करें, bergabung sekarang, tham gia ngay, เข้าร่วมเลย, 今すぐ参加, 今すぐ参加する, 立即加入, 지금 참여",
  "add my (name|signature|vote), meinen namen hinzufügen, ajouter mon nom, añadir mi (nombre|firma), adicionar meu nome, aggiungi il mio nome",
);

/** They enter or begin a meeting where the page shows one. Elsewhere they begin a tour, or a game. */
export const JOINS = forms(
  "join, start, teilnehmen, beitreten, starten, rejoindre, participer, démarrer, unirse, unirme, participar, iniciar, entrar, ingressar, partecipa, avvia, deelnemen, delta, anslut, bli med, liity, dołącz, připojit se, pripojiť sa, csatlakozás, alătură-te, pridruži se, συμμετοχή, присоединиться, приєднатися, katıl, הצטרפות, انضمام, शामिल हों, जुड़ें, शुरू करें, gabung, sertai, tham gia, เข้าร่วม, 参加, 参加する, 開始, 加入, 참가",
);
/**
 * The evidence that gives a verb from JOINS its weight. That list holds bare "start", "join" and
 * "開始", which also begin lessons, games and tours, so what the page shows has to say that a
 * meeting is meant. The English words are narrow for this reason: "video
 * (call|visit|consultation)" stands for three phrases, and neither "video" nor "call" is listed
 * alone, since each would fit many pages without a meeting. ENTERED does hold a bare "call",
 * because there it completes a verb such as "join". The phrases of JOINS_ALONE, such as "join
 * now", are kept apart from this pair.
 */
export const MEETINGS = forms(
  "meeting, video (call|visit|consultation), huddle, besprechung, videosprechstunde, videokonferenz, videoanruf, réunion, visio(|conférence), téléconsultation, reunión, videollamada, videoconsulta, reunião, videochamada, chamada de vídeo, riunione, videochiamata, vergadering, möte, møde, møte, kokous, spotkanie, schůzka, stretnutie, értekezlet, întâlnire, sastanak, συνάντηση, встреча, конференция, зустріч, toplantı, פגישה, اجتماع, मीटिंग, rapat, mesyuarat, cuộc họp, การประชุม, 会議, ビデオ通話, 会议, 會議, 회의",
);

/** They agree to what was booked or changed: "Conferma cambio volo". */
export const CONFIRMS = forms(
  "confirm, bestätigen, bestätige, confirmer, confirmez, confirmar, confirme, conferma, confermare, bevestig(|en), bekräfta, bekræft, bekreft, vahvista, potwierdź, potvrdit, potvrdiť, megerősítés, confirmă, potvrdi, подтвердить, підтвердити, onayla, תאשר, تأكيد, पुष्टि करें, कन्फ़र्म करें, कन्फर्म करें, konfirmasi, sahkan, xác nhận, ยืนยัน, を確定, を確定する, 确认, 確認, 확인",
);

/** They let somebody else use the computer. */
export const HANDS_OVER = forms(
  "give, hand over, allow, grant, pass, übergeben, abgeben, erteilen, donner, céder, passer, dar, ceder, entregar, passar, cedi, concedi, dai, geven, overdragen, ge, giv, gi, anna, przekaż, předat, odovzdať, átadás, predaj, передать, передати, ver, תן, منح, दें, सौंपें, berikan, trao, มอบ, 渡す, 譲る, 移交, 넘기기",
);
/**
 * The objects for HANDS_OVER. "Give", "allow" and "pass" are too broad to count without "control"
 * beside them. ADMITS has "give" as well, but its objects in RIGHTS are lasting roles and means of
 * access, such as "remote access", and not the control itself. Where the grammar changes the noun
 * after the verb, the changed form is listed: Polish "kontrolę" after "przekaż", Turkish
 * "kontrolü" before "ver". "kontroll(|en)" covers the noun with and without its article.
 */
export const CONTROL = forms(
  "remote control, steuerung, kontrolle, contrôle, control, controllo, controle, bediening, besturing, kontroll(|en), styring, hallinta, kontrolę, sterowanie, řízení, ovládání, riadenie, vezérlés, upravljanje, управление, керування, kontrolü, שליטה, التحكم, कंट्रोल, नियंत्रण, kontrol, kawalan, quyền điều khiển, การควบคุม, 制御, 操作権, 控制权, 控制權, 제어권",
);

/** What is done to them changes only what the user sees: "Erinnerung einstellen", "Definir lembrete". */
export const VIEWS = forms(
  "reminder(|s), to (my |)calendar, subtitles, captions, wallpaper, background, font size, text size, slide(| )show, full( |)screen, dark mode, erinnerung(|en), in (den |meinen |)kalender, zum kalender, untertitel, hintergrund, schriftgröße, vollbild, ansicht, sortierung, reihenfolge, rappel(|s), (au|mon) calendrier, à (l'|mon )agenda, sous-titres, arrière-plan, fond d'écran, taille du texte, plein écran, affichage, tri",
  "recordatorio(|s), al calendario, subtítulos, fondo, tamaño (de letra|del texto), pantalla completa, orden, lembrete(|s), ao calendário, na agenda, legendas, plano de fundo, papel de parede, tamanho (da letra|do texto), tela cheia, promemoria, sottotitoli, sfondo, dimensione (del |)testo, schermo intero, ordinamento",
  "リマインダー, カレンダーに, 字幕, 背景, 壁紙, 文字サイズ, 全画面, 並び順, 表示順, रिमाइंडर, कैलेंडर में, सबटाइटल, बैकग्राउंड, वॉलपेपर, फ़ॉन्ट, फुल स्क्रीन, herinnering, påminnelse, przypomnienie, připomenutí, напоминание, нагадування",
  "map, mapa, mappa, 地図, नक्शा, नक्शे, column(|s), spalte(|n), colonne(|s), columna(|s), coluna(|s), 列を, language, sprache, langue, idioma, lingua, 言語, भाषा",
  "to (my |)(cart|basket|bag|wish list|wishlist), as (|un)read, als (|un)gelesen, comme (|non )lu(|e|s|es), como (|no |não )(leíd|lid)(o|a|os|as), come (|non |da |già )lett(o|i|a|e)",
  "next page, previous page, seite (umblättern|drehen), próxima página, página siguiente",
);

/** They sign, together with a paper. */
export const SIGNS = forms(
  "sign, initial, countersign, unterschreiben, unterschreibe, unterzeichnen, paraphieren, signe(r|z), paraphe(r|z), firm(ar|a|are), rubricar, assin(ar|e), sigla, ondertekenen, teken, underteckna, underskriv, allekirjoita, podpisz, podepsat, podpísať, aláírás, semnează, potpiši, podpiši, подписать, підписати, imzala, साइन करें, हस्ताक्षर करें, tanda tangani, ký, ลงนาม, 署名, 签署, 簽署, 서명",
);
/**
 * The objects for SIGNS. "Sign" also begins "sign in" and "sign up", "initial" is an adjective
 * too, and Dutch "teken" can mean "draw", so a paper has to be named: "initial" with "page" signs,
 * "initial" with "view" does not. "Page" and "form" are among the most common words on a screen
 * and are usable here only because a verb of signing is needed as well. "Contract", "lease" and
 * "agreement" are also in HELD, where the act ends them. TO_SIGN is a separate source: it holds
 * what a page says while a signature is awaited, not the name of the paper.
 */
export const PAPERS = forms(
  "page(|s), form, document(|s), paper(|s), contract, lease, agreement, consent, seite(|n), formular, dokument(|e), vertrag, unterlagen, formulaire, contrat, bail, autorisation, avenant, página(|s), formulario, documento(|s), contrato, autorización, anexo, formulário, autorização, aditivo, termo, pagin(a|e), modulo, document(o|i), contratto, autorizzazione, verbale, 書類, 契約, 契約書, 同意書, दस्तावेज़, अनुबंध, फ़ॉर्म, फॉर्म, समझौता",
);

/** They open a door for whoever stands there. In a drawing, "Unlock" frees a shape. */
export const UNLOCKS = forms(
  "unlock, open, buzz in, aufschließen, entriegeln, öffnen, déverrouiller, ouvrir, abrir, desbloquear, destrancar, apri, sblocca, 解錠, 解錠する, 開錠する, 開ける, अनलॉक करें, खोलें",
);
/**
 * The objects for UNLOCKS, needed because "open" and Japanese "開ける" are used for files, menus and
 * windows as much as for doors. Both lists cover the same languages: English, German, French,
 * Spanish, Portuguese, Italian, Japanese and Hindi. A language added to one of them has no effect
 * as a pair until the other has it too. "Door", "gate" and "tür" are also in RIGHTS, where they
 * stand beside "unlock" in ADMITS, so taking a word out here does not take it out of the lexicon.
 */
export const DOORS = forms(
  "front door, back door, door, gate, haustür, tür, tor, garage, porte, portail, puerta, portón, garaje, porta, portão, portone, cancello, 玄関, ドア, 門, दरवाज़ा, दरवाजा, गेट",
);

/** They leave a conversation. "Quit" closes the app. */
export const LEAVES = forms(
  "leave, verlassen, abandonar, abbandona, lascia, sair do grupo, lämna, forlad, forlat, opuść, opustit, opustiť, покинуть, покинути, ayrıl, עזוב, غادر, छोड़ें, ग्रुप छोड़ें, tinggalkan, rời khỏi, 退出, 退出する, 抜ける, 나가기",
);

/** Nouns that end like a verb of their language. */
export const NOUNS = forms(
  "filter, header, footer, player, newsletter, explorer, corner, other, under, after, over, never, customer, career, layer, timer, master, manager, reader, browser, speaker, partner, upper, lower, super, chair, hair, fair, solar, sugar, similar, particular, dollar, year, clear, near, gear, footwear, before, here, there, where, more, store, software, hardware, fire, genre, theatre, entire, future, nature, picture, signature, feature, furniture, culture, architecture, literature, lecture, texture, structure, temperature, departure",
  "calendrier, dossier, panier, courrier, quartier, papier(|s), atelier, métier, premier, dernier, particulier, escalier, clavier, fichier, hier, hiver, février, janvier, loyer, foyer, déjeuner, dîner, plaisir, avenir, noir, soir, miroir, couloir, cuir, santé, société, publicité, activité, sécurité, confidentialité, accessibilité, qualité, actualité, nouveauté, disponibilité, facture, voiture, ouverture, couverture, histoire, formulaire, horaire, annuaire, commentaire, itinéraire, titre, lettre, centre, offre, chambre, membre, semestre, trimestre, autre, notre, votre, livre",
  "lugar, alquiler, taller, bar, hogar, ayer, mujer, celular, familiar, popular, par, mar, lunar, azúcar, café, bebé, sofá, nombre, libre, siempre, sobre, padre, madre, octubre, lar, mulher, jantar, colher, titular, escolar, militar, nuclear, circular, altre, sempre, oltre, mare, cuore, colore, autore, settore, valore, errore, minore, maggiore",
  "kommentare, einzelheiten, chicken, butter, ginger, caesar, aller, imagen, resumen, examen, orden, volumen, lien, driver, number, member, letter, paper, water, power, user, owner, folder, cover, computer, printer, calendar, regular, weather, danger, center, cellar",
  "green, screen, kitchen, children, garden, women, men, linen, golden, wooden, open, listen, even, often, herren, nachrichten, ansichten, anfragen, umfragen, aufnahmen, einnahmen, gegevens, artikelen, vragen, instellingen, aanbiedingen",
  "फ़ोटो, फोटो, वीडियो, ऑडियो, रेडियो, शो, प्रतिक्रियाएं, समीक्षाएं, समीक्षाएँ, तस्वीरें, सूचनाएं, सूचनाएँ, शर्तें, सेवाएं, सेवाएँ, सुविधाएं, योजनाएं, फ़ाइलें, फाइलें, किताबें, यात्राएं, खबरें, ख़बरें, चीज़ें, ありがとう",
  "nächster, letzter, vorheriger, neuer, neuester, erster, zweiter, weiterer, alter, unser, wieder, immer, unter, über, später, bilder, fehler, kinder, ordner, drucker, rechner, sommer, winter, zimmer, teilnehmer, mitglieder, nutzer, benutzer, kalender, lautsprecher, speicher, artikel, lieder, länder",
);

/** What is in them was only chosen, and can be chosen again. */
export const BASKETS = forms(
  "basket, cart, bag, shopping (basket|cart|bag), warenkorb, einkaufswagen, panier, carrito, cesta, carrello, carrinho, sacola, winkelwagen, winkelmand, varukorg(|en), kundvagn, kurv(|en), indkøbskurv, handlekurv(|en), ostoskori, koszyk, košík, kosár, coș(|ul), košarica, καλάθι, корзина, кошик, количка, sepet(|im), कार्ट, keranjang, troli, giỏ hàng, ตะกร้า, カート, カートの中身, 買い物かご, 购物车, 購物車, 장바구니",
);
