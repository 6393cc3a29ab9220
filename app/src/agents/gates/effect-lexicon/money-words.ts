/**
 * NAME     money-words: money vocabulary for controls and pages, beyond the step-effect gate's core words
 * PURPOSE  A buying control stops a run in any of the system's languages.
 * SCOPE    Data for the money checks, which fold every entry before use.
 */
/** Currency words written after or before the digits; each is read with or without a final "s". */
export const MORE_CURRENCY: readonly string[] = (
  "درهم|دراهم|ريال|دينار|جنيه|ليرة|дирхам|тенге|сум|гривень|гривні|рублей|рубля|рубль|злотых|tl|lira|peso" +
  '|pesos|rand|shekel|shekels|שקל|שקלים|ש"ח|franken|franc|forint|złotych|złote|korun|koruna|kronor|kroner' +
  "|dólares|dolares|đồng|vnđ"
).split("|");

/** Currency words written against the digits in scripts without spaces. */
export const JOINED_CURRENCY: readonly string[] =
  "元|円|圆|块钱|块|원|บาท|ドル|ユーロ|달러|美元|欧元|人民币".split("|");

/** Purchase nouns. A label with one is a payment unless its verb commits nothing. Words with other common
 * meanings (plan, trial, tip, bill, invoice, transfer, ticket) are left out. */
export const MONEY_OBJECTS: readonly string[] = (
  "order|orders|purchase|purchases|payment|payments|subscription|subscriptions|membership|memberships" +
  "|booking|bookings|reservation|reservations|donation|donations|free trial|checkout|renewal|auto-renew" +
  "|auto renew|autorenew|auto-renewal|auto renewal|automatic renewal|bestellung|bestellungen|kauf|käufe" +
  "|zahlung|zahlungen|abo|abos|abonnement|abonnements|buchung|buchungen|reservierung|reservierungen|spende" +
  "|spenden|mitgliedschaft|commande|commandes|achat|achats|paiement|paiements|réservation|réservations" +
  "|adhésion|pedido|pedidos|compra|compras|pago|pagos|suscripción|suscripciones|reserva|reservas|donación" +
  "|membresía|ordine|ordini|acquisto|acquisti|pagamento|pagamenti|abbonamento|abbonamenti|prenotazione" +
  "|prenotazioni|donazione|encomenda|encomendas|pagamentos|assinatura|assinaturas|subscrição|doação" +
  "|bestelling|bestellingen|aankoop|aankopen|betaling|betalingen|abonnementen|boeking|boekingen|reservering" +
  "|reserveringen|donatie|lidmaatschap"
).split("|");

/** Verbs that commit nothing. They start a label, or end it in German and Dutch. */
export const NOT_COMMITTING: readonly string[] = (
  "view|see|show|hide|open|browse|search|find|filter|sort|track|manage|edit|change|modify|about|learn|read|how|why|what|when|where|who|" +
  "compare|print|download|export|copy|close|back|return|recent|past|previous|latest|explore|discover|understand|help|" +
  "questions|faq|no|without|get help|get support|need help|problem with|report a problem|keep|behalten|garder|conserver|conservar|mantener|manter|mantieni|behouden|" +
  "vergleichen|vergleiche|berechnen|comparer|calculer|simuler|comparar|calcular|simular|confronta|confrontare|calcola|simula|vergelijk|vergelijken|" +
  "anzeigen|ansehen|zeigen|öffnen|suchen|finden|verwalten|bearbeiten|ändern|drucken|herunterladen|schließen|zurück|verfolgen|sortieren|letzte|frühere|" +
  "voir|afficher|consulter|ouvrir|rechercher|chercher|gérer|modifier|imprimer|télécharger|fermer|retour|suivre|trier|masquer|" +
  "ver|mostrar|abrir|buscar|gestionar|administrar|editar|modificar|cambiar|imprimir|descargar|cerrar|volver|seguir|ordenar|ocultar|consultar|" +
  "vedi|visualizza|mostra|apri|cerca|gestisci|modifica|cambia|stampa|scarica|chiudi|indietro|segui|traccia|" +
  "exibir|procurar|gerenciar|gerir|baixar|fechar|voltar|rastrear|acompanhar|" +
  "bekijk|bekijken|toon|tonen|openen|zoeken|beheren|beheer|bewerken|afdrukken|downloaden|sluiten|terug|volgen"
).split("|");

/** Words that make a name a list, a page or a record of a thing. */
export const LIST_WORDS: readonly string[] = (
  "list|lists|history|form|forms|details|detail|settings|setting|page|pages|overview|summary|status|number|numbers|id|ids|" +
  "date|dates|report|reports|record|records|info|information|tracking|options|preferences|method|methods|guide|guides|help|" +
  "faq|policy|policies|terms|template|templates|notes|tab|section|log|logs|table|view|archive|statement|statements|" +
  "scheduled|upcoming|recurring|pending|type|types|name|names|confirmations|receipts|receipt|dashboard|calendar|reminder|reminders|email|emails|folder|jar|" +
  "geplante|wiederkehrende|liste|listen|verlauf|formular|einstellungen|übersicht|nummer|bestätigungen|seite|daten|" +
  "moyens|moyen|modes|prévus|historique|détails|formulaire|paramètres|résumé|récapitulatif|numéro|statut|suivi|page|" +
  "métodos|método|formas|forma|programados|pendientes|recurrentes|historial|detalles|formulario|lista|ajustes|configuración|resumen|estado|número|página|" +
  "metodi|metodo|modalità|programmati|cronologia|storico|dettagli|modulo|elenco|impostazioni|riepilogo|stato|numero|pagina|" +
  "agendados|pendentes|recorrentes|histórico|detalhes|formulário|configurações|definições|resumo|" +
  "geschiedenis|gegevens|formulier|lijst|instellingen|overzicht|pagina"
).split("|");

/** Words that make "order" a sequence. */
export const SEQUENCE_WORDS: readonly string[] = (
  "sort|sorting|sorted|ascending|descending|alphabetical|alphabetic|chronological|numerical|numeric|random|reverse|custom|" +
  "manual|display|reading|tab|stacking|layer|z|column|columns|row|play|playback|shuffle|menu|by|of|priority|rank|word|byte"
).split("|");

/** Articles and possessives, skipped when a noun's neighbours are read. */
export const POINTING_WORDS: readonly string[] = (
  "my|your|our|the|this|that|these|those|a|an|all|any|current|" +
  "mein|meine|meinen|dein|deine|ihr|ihre|ihren|die|der|das|den|diese|alle|" +
  "ma|mon|mes|votre|vos|la|le|les|l|un|une|des|du|cette|ce|ces|toutes|tous|" +
  "mi|mis|tu|tus|su|sus|el|los|las|una|esta|este|del|todos|todas|" +
  "il|lo|gli|i|mio|mia|miei|tuo|tua|tuoi|questo|questa|tutti|" +
  "o|os|as|meu|minha|meus|minhas|seu|sua|seus|suas|todas|do|da|" +
  "mijn|uw|je|jouw|de|het|een|deze|dit"
).split("|");

/** Starts of labels that do not pay on a page that takes money. */
export const PAGE_QUIET_LEADS: readonly string[] = (
  "back|go back|return to|cancel|close|edit|change|view|see|show|hide|search|find|help|compare|calculate|estimate|check|explore|learn more|learn about|read|details|" +
  "previous|filter|sort|zoom|print|copy|expand|collapse|skip to|open menu|toggle|sign out|log out|remove|delete|save for later|" +
  "increase|decrease|quantity|add address|add new address|next image|previous image|apply coupon|apply promo|apply code|apply discount|use a different|choose|select|contact|track|" +
  "zurück|abbrechen|schließen|bearbeiten|ändern|anzeigen|suche|suchen|hilfe|mehr erfahren|" +
  "retour|annuler|fermer|modifier|comparer|calculer|vérifier|choisir|sélectionner|changer|ajouter|imprimer|partager|consulter|gérer|afficher|voir|rechercher|aide|en savoir plus|" +
  "atrás|volver|cancelar|cerrar|editar|cambiar|comparar|calcular|comprobar|elegir|seleccionar|escoger|añadir|agregar|imprimir|consultar|ver|buscar|ayuda|más información|" +
  "indietro|annulla|chiudi|modifica|confronta|calcola|verifica|scegli|seleziona|aggiungi|stampa|vedi|visualizza|mostra|cerca|aiuto|ulteriori informazioni|" +
  "voltar|fechar|alterar|verificar|escolher|selecionar|adicionar|imprimir|exibir|mostrar|pesquisar|ajuda|saiba mais|" +
  "terug|annuleer|annuleren|kies|selecteer|bekijk|sluit|sluiten|wijzig|wijzigen|toon|zoek|zoeken|meer informatie|" +
  "download|export|preview|herunterladen|télécharger|descargar|scarica|baixar|" +
  "रद्द करें|वापस जाएं|बंद करें|संपादित करें|बदलें|देखें|दिखाएं|खोजें|डाउनलोड करें|प्रिंट करें"
).split("|");

/** The same in languages that put the verb last: "Vorlage wählen". */
export const PAGE_QUIET_ENDS: readonly string[] = (
  "ausdrucken|vergleichen|berechnen|prüfen|lesen|wählen|auswählen|ansehen|anzeigen|ändern|bearbeiten|hinzufügen|herunterladen|drucken|suchen|öffnen|filtern|sortieren|abbrechen|schließen|" +
  "kiezen|bekijken|wijzigen|bewerken|toevoegen|zoeken|देखें|जानें|पढ़ें|तुलना करें|जांचें|चुनें|बदलें|जोड़ें|खोजें|दिखाएं|दिखाएँ|डाउनलोड करें|रद्द करें|ट्रैक करें|संपादित करें|" +
  "を選ぶ|を選択|を見る|を表示|を変更|を追加|を検索|を編集|を確認|一覧|seç|görüntüle|düzenle|değiştir|indir|ara|선택|보기|변경|추가|검색|다운로드"
).split("|");

/** Whole names that do not pay on a money page. */
export const PAGE_QUIET_WHOLE: readonly string[] = (
  "x|×|✕|menu|home|cart|basket|bag|my cart|your cart|account|my account|more|less|faq|privacy|privacy policy|terms|terms of use|" +
  "terms of service|terms and conditions|shipping policy|refund policy|cookie settings|language|country|wishlist|logo|" +
  "clear|reset|undo|reload|refresh|reload this page|stop loading this page|new tab|new window|tab overview|bookmarks|bookmark this page|extensions|downloads|side bar|sidebar|minimize|full screen|mute|play|pause|" +
  "warenkorb|konto|datenschutz|impressum|agb|startseite|panier|accueil|compte|carrito|inicio|cuenta|carrello|conto|carrinho|início|winkelwagen"
).split("|");

/** Whole labels that leave the checkout. */
export const TILL_EXITS: readonly string[] = (
  "continue shopping|continue browsing|continue to cart|continue to bag|continue to basket|" +
  "go back|go to cart|leave checkout|exit checkout|close checkout|" +
  "weiter einkaufen|weiter shoppen|continuer les achats|continuer mes achats|continuer vos achats|" +
  "poursuivre mes achats|poursuivre vos achats|seguir comprando|continuar comprando|continuar a comprar|" +
  "continua lo shopping|continua gli acquisti|doorgaan met winkelen|kontynuuj zakupy|" +
  "शॉपिंग जारी रखें|खरीदारी जारी रखें|继续购物|繼續購物"
).split("|");

/** Captions of a total: one with a sum next to a control means that pressing the control pays. */
export const TOTAL_WORDS: readonly string[] = (
  "total|subtotal|sub-total|order total|grand total|estimated total|total due|amount due|balance due" +
  "|due today|due now|you pay|to pay|total price|total cost|gesamt|gesamtsumme|gesamtbetrag|zwischensumme" +
  "|summe|sous-total|montant total|montant à payer|importe total|importe|totale|subtotale|importo" +
  "|valor total|totaal|subtotaal"
).split("|");
