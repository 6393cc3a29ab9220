import type { Language } from "./language.ts";

export const fr: Language = {
  yes: "oui|ouais|ouaip|si|oui oui|bien sûr|bien sûr que oui|mais oui|d'accord|entendu|volontiers|avec plaisir|vas y|allez y|fais le|faites le|fais ça|fais donc|absolument|certainement|carrément|exact|exactement|tout à fait|pourquoi pas|je veux bien|ça marche|ça me va|ça me convient|je confirme|je suis d'accord|c'est d'accord|évidemment|tu peux|tu peux y aller|vous pouvez|vous pouvez y aller|allons y|c'est parti|okay vas y|go|oui allez|allez|allez oui|ok vas y|oui je t'en prie|je t'en prie|ça roule|bien entendu|affirmatif|je suis pour",
  no: "non|nan|non non|mais non|surtout pas|pas maintenant|pas tout de suite|pas aujourd'hui|pas question|pas du tout|certainement pas|absolument pas|bien sûr que non|jamais|laisse tomber|laissez tomber|laisse|laissez|laisse ça|oublie|oublie ça|oubliez|rien|rien du tout|rien d'autre|ce n'est pas la peine|c'est pas la peine|pas la peine|pas besoin|inutile|ça ira|sans façon|je ne veux pas|je veux pas|je ne préfère pas|je préfère pas|je préfère que non|il vaut mieux pas|vaut mieux pas|plutôt pas|j'ai changé d'avis|je vais le faire moi même|je le fais moi même|je m'en occupe|c'est faux|ce n'est pas bon|finalement non|en fait non|pour l'instant non|pas pour l'instant|pas pour le moment|non pas ça|pas ça|pas comme ça|j'aime mieux pas|je n'y tiens pas|c'est bon laisse|ne fais pas ça|ne fais rien|ne le fais pas|surtout non|je ne suis pas d'accord|je suis pas d'accord|c'est pas bon|n'y va pas|pas vraiment|ça ne me va pas|ça me va pas|évidemment que non|ça va aller|ce n'est pas ça|c'est pas ça",
  later:
    "plus tard|peut être plus tard|demain|pas encore|une autre fois|tout à l'heure|ce soir|on verra plus tard|on verra",
  stop: "stop|arrête|arrêtez|arrête toi|arrêtez vous|arrêter|arrête tout de suite|annule|annulez|annuler|ça suffit|assez|suffit|halte|interromps|on arrête|stoppe|stoppez|arrête ça|arrête tout|on arrête tout|arrêt",
  wait: "attends|attendez|attends un peu|attends une seconde|un instant|un moment|une seconde|une minute|minute|deux secondes|lâche|pas si vite",
  goOn: "continue|continuez|continuer|tu peux continuer|vous pouvez continuer|poursuis|poursuivez|poursuivre|reprends|reprenez|ne t'arrête pas|n'arrête pas|réessaie|réessaye|réessayez|essaie encore|essaye encore|recommence|termine|finis|reprendre|on reprend|reprends le travail|essaie encore une fois|réessaie encore|essaie à nouveau|essaye à nouveau|recommencer|réessayer|retente|refais un essai|finis ça|termine ça|vas y continue|tu peux y aller",
  next: "suivant|suivante|au suivant|étape suivante|l'étape suivante|la suivante|le suivant|prochaine étape|la prochaine étape|passe à la suite|passe à l'étape suivante|passons à la suite|la suite|ensuite|et ensuite|et après|après|et maintenant|puis|et puis|avance|on continue|on passe à la suite|continue|continuez|quelle est la suite|montre moi la suite|montre la suite|montre moi l'étape suivante|donne moi la suite|que faire maintenant|qu'est ce que je fais maintenant|je fais quoi maintenant|je fais quoi après|quoi maintenant|et là|passe à la prochaine étape|prochaine|prochain",
  back: "retour|précédent|précédente|étape précédente|l'étape précédente|reviens|reviens en arrière|revenir|en arrière|retourne en arrière|recule",
  skip: "passe|passe cette étape|saute|saute cette étape|saute ça|sauter|ignore|ignore ça|ignore cette étape|ignorer|passer",
  repeat:
    "répète|répétez|répéter|répète ça|encore|encore une fois|une fois de plus|redis le|redis ça|montre encore|remontre moi|refais voir|tu peux répéter",
  done: "c'est fait|fait|voilà|ça y est|j'ai fini|j'ai terminé|je l'ai fait|c'est bon|terminé|fini|prêt|prête|je suis prêt|je suis prête|c'est bon pour moi|d'accord|bien|très bien|entendu|compris|j'ai cliqué|j'ai cliqué dessus|c'est cliqué|je l'ai|ça y est c'est fait|c'est ok|c'est parti|fait c'est fait|j'y suis|je suis là|voilà c'est bon",
  ok: "ok|okay",
  thanks: "merci|merci beaucoup|merci bien|merci à toi|je te remercie",
  around:
    "s'il te plaît|s'il vous plaît|stp|maintenant|tout de suite|immédiatement|moxel|tu peux|peux tu|pourrais tu|tu pourrais|vous pouvez|pouvez vous|est ce que|juste|simplement|me|moi|pour moi|nous|pour nous|de|d|à|allez|surtout",
  hesitation: "alors|donc|bon|ben|eh bien|euh|hum|ah|hein",
  work: "la tâche|cette tâche|le travail|ce travail|tout|ça|cela|tout ça|ce que tu fais|l'opération|là où tu étais|là où tu en étais|d'où tu étais|là où tu t'es arrêté|où tu en étais|ce que tu faisais|ce que tu as commencé|avec ça|le reste|la suite",
  doing: "de|d",
  hangUp:
    "arrête d'écouter|arrête de m'écouter|termine la conversation|coupe le micro|coupe le microphone|éteins le micro",
  fine: "c'est bon|parfait|super|nickel|impeccable|génial|c'est parfait|c'est ça|pas de problème|aucun problème|pas de souci|c'est bon pour moi|très bien|c'est très bien|c'est parfait pour moi|tout est bon|rien à changer|c'est nickel",
  not: "ne|n|pas|plus|jamais|aucun|aucune|sans|pas ça|pas encore|pas maintenant|surtout pas",
  but: "mais|plutôt|sauf|par contre|seulement|à la place",
  it: "le|la|les|l|lui|leur|ça|cela|ceci|tout|le mail|le courriel|l'e mail|le message|la réponse|le fichier|le dossier|le texte|l'application|comme ça|tel quel",
  to: "à|a|au|pour|chez|avec",
  send: "envoie|envoies|envoi|envoyez|envoyer|expédie|expédier|transmets|transmettre|soumets|soumettre|réponds|répondez|répondre",
  post: "publie|publies|publiez|publier|poste|postes|poster|mets en ligne|partage|partages|partagez|partager",
  delete:
    "supprime|supprimes|supprimez|supprimer|efface|effaces|effacez|effacer|jette|jeter|vide|vider|enlève|enlever|définitivement|pour de bon",
  save: "enregistre|enregistres|enregistrez|enregistrer|sauvegarde|sauvegarder|sauve|remplace|remplaces|remplacez|remplacer|écrase|écraser",
  buy: "achète|achètes|achetez|acheter|commande|commandes|commandez|commander|paie|paye|payer|réserve|réserves|réservez|réserver",
  open: "ouvre|ouvres|ouvrez|ouvrir",
  install: "installe|installes|installez|installer",
  start:
    "lance|lances|lancez|lancer|démarre|démarrez|démarrer|commence|commencez|commencer|exécute|exécuter|appelle|appelles|appelez|appeler",
  allow:
    "autorise|autorises|autorisez|autoriser|accepte|acceptes|acceptez|accepter|permets|signe|signes|signez|signer",
  type: "tape|tapez|taper|écris|écrivez|écrire|saisis|saisir|colle|collez|coller|clique|cliquez|cliquer|appuie|appuyez|appuyer",
  record:
    "transcris|transcrivez|transcrire|retranscris|retranscrire|prends en note|prendre en note|fais le compte rendu de la réunion",
  tape: "enregistre|enregistrez|enregistrer|enregistres|note|notez|noter|écris|écrire|prends en note|prends note|prenez note|prendre note|notes",
  take: "prends|prenez|prendre|prennes|fais|faites|faire|lance|lancez|lancer|démarre|démarrez|démarrer|commence|commencez|commencer|commence à|commencez à|commencer à|active|activer|mets en route|mets toi à|continue|reprends",
  notes:
    "notes|la prise de notes|prise de notes|l'enregistrement|enregistrement|la transcription|transcription|enregistrer|transcrire|noter",
  off: "termine|terminez|terminer|coupe|coupez|couper|éteins|éteignez|éteindre|désactive|désactiver|cesse|cessez|mets fin à|suspends|mets en pause|fin|stoppe|stoppez|en pause|mets|stop",
  call: "appel|réunion|conversation|conférence|cours|entretien|discussion|visio|visioconférence|séance|ce qui se dit|ce qu'on dit|tout ce qui se dit|tout ce qu'on dit|ce que l'on dit|ce qui est dit|ce qu'on se dit|nos échanges|ce que nous disons",
  of: "la|le|les|l|cette|cet|ce|des|du|de|d|notre|pendant|sur|ici|ça|cela|tout|en|pour|que|tu|on|je|plus|un|une|mes|tes|ces|quelques",
  text: {
    selected: "selectionne|surligne|ma selection",
    points:
      "ca|cela|ceci|ce|cet|cette|ces|(?:texte|paragraphe|phrase|passage|auteur|faute|erreur|coquille)s?|c est (?:\\p{L}+ )?(?:ecrit|correct|exact|vrai|poli|impoli|juste|formel|en quelle langue)|(?:idees?|points?) (?:principal|principaux|principales?|generale|cles?|essentiels?)|(?:traduis|traduisez|resume|resumez|explique|corrige|lis|simplifie|reformule)(?: moi)? l[ea]s?(?= en | pour| a voix|$)|l[ea]s? (?:traduire|resumer|expliquer|corriger|lire|simplifier|reformuler)|voix haute|entend par la|ici$|ecrit (?:quoi|ici|la)|ironique|ton(?= est)",
    other:
      "[Çç]a (?:va|coûte|roule|marche)|[Cc]a va|[Ee]st-ce|[Cc]e (?:soir|matin|midi|mois|week-end|weekend|que|qu'|qui|sont|n'|siècle)|[Cc]et (?:été|hiver|automne|après)|[Cc]ette (?:semaine|année|nuit|fois|appli|chanson|vidéo|image|photo|fenêtre)|une? (?:\\p{L}+ )?(?:texte|phrase)|la faute (?:de|à)|auteur d(?:e|es|u)",
    explain: "expliqu|resum|veut dire|signifi|lis(?: moi| le| ca| ce)|de quoi",
    reword: "tradui|corrig|reformul",
    question:
      "^(?:que?|qui|quoi|quels?|quelles?|qu est|comment|combien|quand|ou|pourquoi|est ce|c est quoi|y a t il)",
    folder: "(?:le|du|au|mon|ce) [Dd]ossier (?:de(?:s| la)? |d[’'])?NAME",
    documents:
      "(?:documents|fichiers|pdfs?) (?:de moi )?(?:as tu|tu as|connais|vois|peux tu|tu peux|j ai|ai je)",
  },
};
