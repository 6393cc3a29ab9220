import type { Language } from "./language.ts";

export const it: Language = {
  yes: "sì|sì sì|sì certo|certo|certo che sì|certamente|va bene|d'accordo|vai|vai pure|vai avanti|vada|fallo|fallo pure|lo faccia|fai pure|faccia pure|procedi|procedi pure|assolutamente|assolutamente sì|volentieri|con piacere|come no|perché no|senz'altro|ovviamente|ovvio|naturalmente|esatto|esattamente|giusto|confermo|confermato|sono d'accordo|per me va bene|mi va bene|puoi|puoi farlo|può farlo|sì puoi|dai|okay fallo",
  no: "no|no no|macché|per niente|non ora|non adesso|non oggi|meglio di no|certo che no|assolutamente no|ma no|per carità|mai|neanche per sogno|non farlo|non lo faccia|non fare niente|non fare nulla|non voglio|non lo voglio|non serve|non occorre|non importa|non è necessario|non c'è bisogno|niente|nulla|nient'altro|nessuna|lascia perdere|lascia stare|lascia|lascialo|lasci stare|lasci perdere|lascia così|dimenticalo|preferisco di no|preferirei di no|ho cambiato idea|lo faccio io|faccio io|ci penso io|è sbagliato|così no|questo no",
  later:
    "più tardi|dopo|magari dopo|forse più tardi|magari più tardi|domani|non ancora|un'altra volta|un altro giorno|stasera|in un altro momento",
  stop: "fermati|fermarti|ferma|fermo|fermi|si fermi|fermare|basta|basta così|smettila|smetti|smetta|smettere|stop|annulla|annullare|annulli|alt|interrompi|interrompere|è abbastanza|può bastare|blocca|termina",
  wait: "aspetta|aspetti|aspettare|un attimo|attimo|un momento|momento|aspetta un attimo|aspetta un momento|un secondo|un minuto|attendi|fermo lì",
  goOn: "continua|continui|continuare|continua pure|prosegui|prosegua|proseguire|vai avanti|avanti|va avanti|riprendi|riprendere|non fermarti|riprova|riprovaci|prova di nuovo|prova ancora|puoi continuare|puoi proseguire|finisci",
  next: "avanti|prossimo|prossima|prossimo passo|il prossimo|il prossimo passo|passo successivo|il passo successivo|successivo|successiva|al prossimo|al prossimo passo|vai avanti|andiamo avanti|continua|prosegui|e poi|poi|e adesso|e ora|e ora cosa|adesso cosa|cosa faccio adesso|cosa viene dopo",
  back: "indietro|torna indietro|vai indietro|tornare indietro|precedente|passo precedente|il passo precedente|al passo precedente|un passo indietro|torna al passo precedente",
  skip: "salta|saltalo|saltare|salta questo|salta questo passo|salta questo passaggio|passa oltre|ignora|ignoralo",
  repeat:
    "ripeti|ripetere|ripetilo|ripeti per favore|di nuovo|ancora|ancora una volta|un'altra volta|una volta ancora|fammi vedere di nuovo|fammelo vedere di nuovo|mostramelo di nuovo|dillo di nuovo",
  done: "fatto|ecco|ecco fatto|l'ho fatto|ho fatto|ho finito|finito|pronto|pronta|sono pronto|sono pronta|a posto|ci sono|va bene|bene|d'accordo|capito|tutto chiaro",
  ok: "ok|okay|okey",
  thanks: "grazie|grazie mille|molte grazie|tante grazie|ti ringrazio",
  around:
    "per favore|per piacere|per cortesia|adesso|ora|subito|pure|moxel|puoi|potresti|può|potrebbe|mi|ci|per me|per noi|solo|semplicemente",
  hesitation: "allora|dunque|beh|be|eh|ehm|ah|uhm",
  work: "l'attività|il compito|il lavoro|questo lavoro|tutto|questo|quello|quello che stai facendo|l'operazione|ciò",
  doing: "di|a",
  fine: "perfetto|va benissimo|ottimo|così va bene|va bene così|è perfetto|nessun problema|non c'è problema|fantastico",
  not: "non|no|mai|nessun|nessuna|niente|senza",
  it: "lo|la|li|le|gli|l|questo|questa|quello|tutto|tutti|la mail|l'email|il messaggio|la risposta|il file|la cartella|il testo|l'app|così|così com'è",
  to: "a|ad|al|alla|per|con|da",
  send: "invia|invii|inviare|inviala|manda|mandi|mandare|spedisci|spedire|spedisca|rispondi|risponda|rispondere",
  post: "pubblica|pubblichi|pubblicare|posta|postare|condividi|condivida|condividere",
  delete:
    "cancella|cancelli|cancellare|elimina|elimini|eliminare|svuota|svuotare|rimuovi|rimuovere|butta|buttare|togli",
  save: "salva|salvi|salvare|sostituisci|sostituire|sovrascrivi|sovrascrivere|rimpiazza",
  buy: "compra|compri|comprare|acquista|acquistare|ordina|ordinare|paga|pagare|prenota|prenoti|prenotare|riserva",
  open: "apri|apra|aprire",
  install: "installa|installi|installare",
  start:
    "avvia|avviare|inizia|iniziare|comincia|cominciare|esegui|eseguire|lancia|lanciare|parti|partire|chiama|chiamare|telefona",
  allow:
    "consenti|consentire|permetti|permettere|accetta|accettare|autorizza|autorizzare|firma|firmare",
  type: "scrivi|scriva|scrivere|digita|digitare|incolla|incollare|clicca|clicchi|cliccare|premi|premere|fai clic|fare clic",
  record:
    "trascrivi|trascrivere|trascriva|verbalizza|fai il verbale|scrivi quello che si dice|scrivi tutto quello che si dice|scrivi quello che diciamo|annota quello che si dice|annota tutto quello che si dice|annota quello che diciamo|segna quello che si dice",
  tape: "registra|registrare|registri|registrando|annota|annotare",
  take: "prendi|prendere|prenda|prendendo|fai|fare|inizia|inizia a|iniziare|iniziare a|comincia|comincia a|cominciare|cominciare a|avvia|avviare|attiva|attivare|accendi|mettiti a",
  notes: "appunti|note|registrazione|trascrizione|verbale",
  off: "chiudi|spegni|spegnere|disattiva|disattivare|terminare|finisci|finisci di|metti in pausa|pausa|concludi|fine",
  call: "riunione|chiamata|conversazione|lezione|conferenza|videochiamata|telefonata|colloquio|intervista|meeting|call",
  of: "la|il|lo|le|i|gli|l|degli|delle|questa|questo|questi|nostra|di|del|della|dello|in|durante|su|sulla|qui|tutto|tutta|a|per|che",
  endings: "lo|la|li|le|gli|mi|ti|ci|ne|melo|telo|glielo|gliela|cela|si",
};
