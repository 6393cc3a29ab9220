import type { Language } from "./language.ts";

export const it: Language = {
  yes: "sì|certo|certo che sì|certamente|va bene|d'accordo|vai|vai avanti|fallo|lo faccia|fai pure|faccia pure|procedi|assolutamente|volentieri|con piacere|senz'altro|ovviamente|ovvio|naturalmente|confermo|confermato|sono d'accordo|puoi|puoi farlo|può farlo|ok vai|è ok|per me ok|approvo|autorizzato|accetto|ma certo|ma sì|sicuro|sicuramente|mandalo pure|procediamo|facciamolo|hai il mio permesso|fai così|vai pure|proceda|conferma|procedere|ok per me|va benissimo|hai il via libera|mi va bene|lo confermo|mi sta bene",
  no: "no|macché|per niente|non ora|non adesso|non oggi|meglio di no|certo che no|assolutamente no|ma no|per carità|mai|neanche per sogno|non farlo|non lo faccia|non fare niente|non fare nulla|non serve|non occorre|non importa|non è necessario|non c'è bisogno|niente|nulla|nient'altro|nessuna|lascia perdere|lascia stare|lascia|lascialo|lasci stare|lasci perdere|lascia così|dimenticalo|preferisco di no|preferirei di no|ho cambiato idea|lo faccio io|faccio io|ci penso io|così no|questo no|per ora no|per adesso no|per il momento no|in realtà no|anzi no|non così|non quello|non quella|non va bene|ripensandoci no|direi di no|non mi va|non fare così|non mi va bene|non sono d'accordo|non mi convince|no davvero|non se ne parla|non è pronta|non è pronto|non a lui|non a lei|la mando io|lo mando io|me ne occupo io|non mi piace|credo di no|penso di no|mi sa di no|non credo|non penso|niente grazie|preferisco aspettare|meglio aspettare|rifiuto|non inviare niente|non toccare niente|è meglio di no|non è completa|è incompleta|è incompleto|la mando dopo|lo mando dopo|lo faccio dopo|aspetto ancora|voglio aspettare|non ho finito|non ho ancora finito|è troppo presto|troppo presto|scordatelo|non è il caso|ci devo pensare|devo pensarci|magari no|anche no|non procedere|ho detto no|ho detto di no|ti ho detto di no|lo faccio domani|lo faccio più tardi|non voglio|non lo voglio",
  later:
    "più tardi|dopo|magari dopo|forse più tardi|magari più tardi|domani|non ancora|un'altra volta|un altro giorno|stasera|in un altro momento|domani magari|magari domani|meglio domani|meglio dopo|meglio più tardi|oggi no|tra un po'|tra poco|fra poco|lunedì|un'altra volta magari|ancora no|la settimana prossima|domani mattina|nel pomeriggio|tra cinque minuti|un po' più tardi|vedrò|vediamo|ricordamelo|forse domani",
  stop: "fermati|fermarti|ferma|fermo|fermi|si fermi|fermare|basta|basta così|smettila|smetti|smetta|smettere|stop|annulla|annullare|annulli|alt|interrompi|interrompere|è abbastanza|può bastare|blocca|termina|ferma lì|non continuare|non andare avanti|non farlo più|lascia stare tutto|molla tutto|stai sbagliando|non cliccare|non cliccare lì|non toccare|non toccare niente|non toccare nulla|fermati lì|lascia tutto|chiudi tutto|finiscila|piantala|stoppa|stoppa tutto|ti stai sbagliando|ti sbagli|non fare più niente|non fare altro|lascia tutto così|fermati qui|sospendi|sospendi tutto|fermiamoci|ci fermiamo|fermarsi|fermate",
  wait: "aspetta|aspetti|aspettare|un attimo|attimo|un momento|momento|un secondo|un minuto|attendi|fermo lì|lascia il mouse|lascia il mio mouse|molla il mouse|lascia la tastiera|piano|più piano|calma|con calma|non così veloce|pausa|fai una pausa|metti in pausa|un momentino|dammi un secondo|dammi un attimo|aspettami|frena|due minuti|due secondi|mettiti in pausa|ridammi il mouse|un istante|un minutino|aspetta un po'",
  goOn: "continua|continui|continuare|prosegui|prosegua|proseguire|vai avanti|avanti|va avanti|riprendi|riprendere|non fermarti|riprova|riprovaci|finisci|andare avanti|vai pure avanti|ritenta|riprovare|provaci di nuovo|provaci ancora|prova un'altra volta|finiscilo|ricomincia|termina|andiamo avanti|proseguiamo|continuiamo|rifallo|fallo di nuovo|riparti|rimettiti al lavoro|continua tu|vai pure|porta a termine|completa|completalo|concludi|ancora|ancora una volta|di nuovo|un altro tentativo|rifai|fai un altro tentativo|prova|torna al lavoro|torna a lavorare|completa il compito|termina il compito|ancora un po'|possiamo continuare|fai il resto|finire|possiamo andare avanti",
  next: "avanti|prossimo|prossima|prossimo passo|il prossimo|il prossimo passo|passo successivo|il passo successivo|successivo|successiva|al prossimo|al prossimo passo|vai avanti|andiamo avanti|continua|prosegui|poi|e adesso|e ora|e ora cosa|adesso cosa|cosa viene dopo|mostrami il prossimo passo|mostrami il prossimo|fammi vedere il prossimo passo|dimmi il prossimo passo|dammi il prossimo passo|che faccio adesso|che faccio ora|e dopo|poi cosa|passiamo al prossimo|proseguiamo|continuiamo|andare avanti|il successivo|qual è il prossimo passo|qual è il passo successivo|qual è il prossimo|cosa c'è dopo|dimmi cosa fare|cosa faccio|cosa faccio dopo|e ora che faccio|e adesso che faccio|prossima cosa|il seguente|seguente|passiamo oltre|e adesso cosa|quindi|quello dopo|quella dopo|il passo dopo|vai oltre|vai al passo dopo|cosa devo fare|cosa devo fare dopo|passo dopo|passa|al passo successivo|andiamo oltre|possiamo andare avanti",
  back: "indietro|vai indietro|tornare indietro|precedente|passo precedente|il passo precedente|al passo precedente|un passo indietro|torna|al passo prima|quello prima|vai al passo precedente|ritorna|il passo di prima|di un passo|di uno|al passo di prima|il passo prima",
  skip: "salta|passa oltre|ignora|ignoralo|saltiamo|saltar|possiamo saltare|voglio saltare",
  repeat:
    "ripeti|di nuovo|ancora|ancora una volta|un'altra volta|una volta ancora|fammi vedere di nuovo|fammelo vedere di nuovo|dillo di nuovo|come|scusa|non ho capito|fammelo rivedere|cosa|me lo puoi ripetere|non ho seguito|non ho visto|ridillo|l'ultimo passo|mostramelo|ridimmelo|non ho capito bene|fammi rivedere|non ho sentito|ripetimi|ripeter",
  done: "fatto|ecco|ecco fatto|l'ho fatto|ho fatto|ho finito|finito|pronto|pronta|sono pronto|sono pronta|a posto|ci sono|va bene|bene|d'accordo|capito|tutto chiaro|ho cliccato|ho fatto clic|cliccato|ho premuto|l'ho cliccato|l'ho premuto|ce l'ho|ecco qua|tutto fatto|già fatto|perfetto|l'ho trovato|trovato|ho trovato|l'ho aperto|aperto|funziona|ha funzionato|completato|ho completato|è fatto|fatta|già fatta|premuto|sistemato|tutto a posto|benissimo|selezionato|l'ho selezionato|ho selezionato|inserito|l'ho inserito|ho inserito|sono dentro|entrato|sono entrato|riuscito|visto|l'ho visto|fatto tutto|si è aperta|è partito|si apre|ho scritto|l'ho scritto|ho messo|l'ho messo|lo vedo|ci siamo|abbiamo finito|è finita|l'ho già fatto|l'ho già fatta|ci ho cliccato",
  ok: "ok|okay|okey|va bene|d'accordo",
  thanks: "grazie|grazie mille|molte grazie|tante grazie|ti ringrazio|grazie infinite",
  around:
    "per favore|per piacere|per cortesia|adesso|ora|subito|pure|moxel|puoi|potresti|può|potrebbe|solo|semplicemente|ti prego|prego|immediatamente|se puoi|se possibile|ti va",
  hesitation:
    "allora|dunque|beh|be|eh|ehm|uhm|e|oddio|ecco|senti|guarda|insomma|ma sì|andiamo|dai|anzi|alla fine|ehi|mah|va be|vabbè",
  work: "tutto|questo|quello|quello che stai facendo|ciò|da dove eri|da dove eri rimasto|da lì|dove eri rimasto|quello che stavi facendo|quello che hai iniziato|con questo|il resto|così|tu|quello che facevi|come prima|dall'inizio|a lavorare|da qui|lì|da questo punto|da quel punto|qui|in quel modo|la|il|lo|l|questa|quella|quel|tua|tuo|mia|mio|tutta|tutto quanto|attività|compito|lavoro|operazione|processo|cosa|con|su|lo stesso|comunque|fino alla fine|fino in fondo|il lavoro|l'attività",
  doing: "di",
  hangUp:
    "smetti di ascoltare|smetti di ascoltarmi|smettila di ascoltare|chiudi la conversazione|termina la conversazione|spegni il microfono",
  fine: "perfetto|ottimo|così va bene|va bene così|è perfetto|nessun problema|non c'è problema|fantastico|è perfetta|va bene così com'è|così è perfetto|tutto giusto|è corretta|corretto|mi sembra giusto|mi sembra a posto|mi sembra perfetto|mi sembra ok|così è ok|perfetto così|è perfetta così|è perfetto così|è pronta|è pronto|va benissimo così|ottimo così|bene così|giusto|avanti|sono sicuro|sono sicura|dai|mi piacerebbe|sarebbe gentile|mi farebbe piacere|per me va bene|quello che volevo|quello che voglio|quello che ho chiesto|quello che ho detto|senza problemi|non mi serve più|non mi servono più|per me è ok|giusta|tutti|tutto|mi sembra buono|perché no|sarebbe perfetto|sarebbe ottimo|benissimo|esattamente quello che voglio",
  refuse:
    "troppo costoso|costoso|tieni|tengo|teniamoli|serve ancora|servono ancora|da solo|da sola|a mano|errore|sbaglio|sbagliato|sbagliata|scorretto|rifiuta|rifiuto|conserva|me ne occupo|mi arrangio|dimentica|cambio idea|lo facciamo|non mi interessa|troppo caro|è caro|un po' caro|molto caro|costa troppo|tener|faccio da solo|faccio da sola|un problema|dimenticato|non va|la invierò|lo invierò|ci penserò io|manca|occuparmene",
  remark:
    "vai così|come no|è pronta|è pronto|l'ho riletta|l'ho riletto|ho controllato|la mail va bene|la posta|la firma|vai là|vai lì|tutto ok|è tutto ok|tutto a posto|è tutto a posto|come mai|esatto|esattamente|ho letto|l'ho letta|a posto così|sono a posto|tutto bene|l'ho letto|è tutto pronto|c'è tutto|il testo va bene|è sicuro|va tutto bene",
  not: "non|no|mai|nessun|nessuna|niente|senza|non ancora|non più|meglio non|per ora non",
  but: "ma|però|invece|piuttosto|tranne|solo che",
  it: "lo|la|li|le|gli|l|questo|questa|quello|tutto|tutti|così|quella|gliela|glielo|ne|definitivamente|per sempre|del tutto|com'è|quel|quella lì|questa parte|questo passo|questo passaggio|tutti e due|entrambi|i due|tutte|queste",
  mail: "la mail|le mail|queste mail|l'email|le email|il messaggio|i messaggi|la risposta|il testo|quella mail|questa mail|questo messaggio|quel messaggio|la mia risposta|la mia mail|mail|messaggi",
  file: "il cestino|il file|i file|questo file|questi file|la cartella|file",
  app: "l'app|l'attività|il lavoro",
  to: "a|ad|al|alla|per|con|da",
  send: "invia|invii|inviar|inviala|manda|mandi|mandar|spedisci|spedir|spedisca|inoltra|inoltrar|può partire",
  post: "pubblica|pubblichi|pubblicar|posta|postar|condividi|condivida|condivider",
  delete:
    "cancella|cancelli|cancellar|elimina|elimini|eliminar|svuota|svuotar|rimuovi|rimuover|butta|buttar|buttalo via|buttali via|spostalo nel cestino|spostali nel cestino|cancellami|eliminami|buttarli via",
  save: "salva|salvi|salvar|sostituisci|sostituir|sovrascrivi|sovrascriver|rimpiazza|sostituisci quello vecchio|sostituire quello vecchio|sovrascrivi quello vecchio|con quello nuovo",
  buy: "compra|compri|comprar|acquista|acquistar|ordina|ordinar|prenota|prenoti|prenotar|riserva|fai l'ordine|fare l'ordine|ordini",
  open: "apri|apra|aprir|aprimi|aprirmi|mi apri",
  install: "installa|installi|installar|aggiorna|fai l'aggiornamento|fare l'aggiornamento",
  start:
    "avvia|avviar|inizia|iniziar|comincia|cominciar|esegui|eseguir|lancia|lanciar|parti|partir|avviami|lanciami|mettiti al lavoro",
  allow:
    "consenti|consentir|permetti|permetter|accetta|accettar|autorizza|autorizzar|firma|firmar|ti autorizzo|te lo permetto|dai il permesso|ti do il permesso|hai il permesso|lo autorizzo",
  type: "scrivi|scriva|scriver|digita|digitar|incolla|incollar|clicca|clicchi|cliccar|premi|premer|fai clic|fare clic",
  touch:
    "chiudi|chiuder|toccar|tocca|muover|muovi|spostar|sposta|cambiar|cambia|modificar|modifica|copiar|selezionar|sceglier|trascinar|cercar|rinominar|stampar|scaricar|caricar|far|andare|uscire|rispondi|risponder|togli|è|costa|un po'|molto|davvero|indirizzo|destinatario|prezzo|versione|pagina|pulsante|finestra|hai|ti sei|c'è|volevo|voglio|chiesto|detto|bisogno|ho|preferisco|farò|giusto|giusta|farlo|mi|che|io|interessa|vecchio|un|uno|una|troppo|decisamente|preferirei|qui|te|posso|lo faccio|meglio se|persona|il|nessuno|per me|ci penso|lo mando|farà|faremo|proprio|sembra|dov'è|in questo modo|qualcosa|va|a lui|a lei|devo|l'allegato|esattamente|paga|pagar|chiama|chiamar|avevo|nel|testo|viene|fa|più|per ora",
  record: "trascrivi|trascrivere|trascriva|verbalizza|fai il verbale",
  tape: "registra|registrare|registri|registrando|annota|annotare|scrivi|segna|segnati|prendi nota|prendere nota|registrar|annotar|scriver|trascriver|essere registrato|registrarci",
  take: "prendi|prendere|prenda|prendendo|fai|fare|inizia|inizia a|iniziare a|comincia|comincia a|cominciare a|avvia|attiva|attivare|accendi|mettiti a|prendessi|fai partire|far partire|tieni|redigi|iniziar|cominciar|avviar",
  notes:
    "appunti|note|registrazione|trascrizione|verbale|registrare|registrar|trascrivere|annotare|gli appunti|appuntare|registratore|il registratore|resoconto",
  off: "chiudi|spegni|disattiva|finisci|finisci di|metti in pausa|pausa|concludi|fine|basta|basta con|niente|non voglio|elimina|ferma|fermiamo|togli|stop|stop a|stop alla|chiuder|sospender|bloccar|concluder|terminar|spegner|disattivar",
  call: "riunione|chiamata|conversazione|lezione|conferenza|videochiamata|telefonata|colloquio|intervista|meeting|call|quello che si dice|quello che diciamo|tutto quello che si dice|tutto quello che diciamo|ciò che si dice|tutto ciò che si dice|ciò che diciamo|quello che viene detto|tutto quello che viene detto|tutto|ogni cosa",
  of: "la|il|lo|le|i|gli|l|degli|delle|questa|questo|questi|nostra|di|del|della|dello|in|durante|su|sulla|qui|tutto|tutta|a|per|che|più|alla|agli|di tutto|un po' di|alcuni|altri|dei|voglio che|vorrei che|ho bisogno che tu|bisogna|mi|m|per me|con|con gli|tutti|e|da adesso|da ora|prendessi|una|un|parte|questa parte|quella parte|questo pezzo|possiamo|si può|c'è bisogno di|mi piacerebbe che|mi piacerebbe|ora|mentre parliamo|mentre|parliamo|comincia|inizia|iniziamo|il resto|in funzione|ad|serve|servono|ci",
  over: "la riunione è finita|la riunione è terminata|la chiamata è finita|la chiamata è terminata|la lezione è finita|fine della riunione|è finita la riunione",
  endings: "e|lo|la|li|le|gli|ne|glielo|gliela",
  text: {
    selected: "la selezione|selezionat|evidenziat|sottolineat",
    points:
      "di cosa si tratta|ortografia|(?:che|cosa) (?:vuol dire|significa)(?=$| in )|in che lingua e|(?:riformul|dir)\\p{L}*l[oa]|cosa significa per me|l ha scritto|quest[oaei]|cio|(?:test|paragraf|fras|bran|autor)[oei]|(?:qualche|degli|ci sono|c e un) (?:\\p{L}+ )?error[ei]|(?:c e |e )?scritto (?:qui|bene|male|li)|(?:dice|parla) qui|qui (?:dice|c e scritto)|c e scritto|(?:ben|mal) scritto|(?:idee?|punti) (?:principal|chiave|important)\\p{L}*|(?:traduc|tradurr?|riassum|spieg|corregg|legg|semplific|riscriv)\\p{L}*l[oaie]|suona|scrivere cosi|formale|alta voce|^e (?:corretto|giusto)|riassunto(?= breve|$)|migliorarl[oa]|^e un[ao]?|di cosa parla|dillo|tempo verbale|virgol[ae]|quante parole|(?<!c est )qui$|il tono|lo dico",
    other:
      "queste parti|[Vv]ero che|quest[oa'’] ?(?:\\p{L}+ )?(?:fine|mese|anno|weekend|pomeriggio|sabato|inverno|autunno|estate|sera|settimana|mattina|notte|volta|app|canzone|film|video|foto|immagine|finestra|pulsante)|una? (?:\\p{L}+ )?(?:testo|frase)|autore d\\p{L}*",
    explain: "spieg|riassum|riassunto|significa|vuol dire|legg(?:i|imi|ilo|imelo)|di cosa parla",
    reword:
      "traduc|tradurr|corregg|riscriv|riformul|(?:rend|fa|scriv)\\p{L}* (?:(?:lo|la|questo|questa|quest|il|testo|paragrafo|frase|messaggio|mail|ultima|un|po|piu|meno|molto) )*(?:cort|brev|lung|formal|gentil|semplic|chiar|cordial|professional|natural)|accorci",
    otherwise:
      "volevo dire|intendevo|parlavo d|invece (?:di|del)|(?:usa|fa|metti|manda|prendi)\\p{L}* .*invece",
    question: "^(?:che|cosa|chi|quale|quali|come|quant\\p{L}*|quando|dove?|perche|c e|ci sono)",
    folder: "(?:la|[nd]ella|alla|mia) [Cc]artella (?:d(?:i|el|elle|ei|egli|ella) )?NAME",
    documents: "(?:documenti|file) (?:miei )?(?:hai|conosci|vedi|puoi|ho)",
    whole:
      "riassu|panoramica|in totale|confront|paragon|(?:punti|idee) (?:chiave|principal|important)",
    says: "dice|dicono|prevede|secondo|scritto n|spieg|controll",
    my: "mi[oae]|miei|nostr[oaei]",
    another: "quest[oaei]|mi(?:[oa]|ei)(?= (?:schermo|computer|(?:e ?)?mail))",
  },
};
