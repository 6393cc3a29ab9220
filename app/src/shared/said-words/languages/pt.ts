import type { Language } from "./language.ts";

export const pt: Language = {
  yes: "sim|sim sim|sim claro|claro|claro que sim|com certeza|certeza|pode|podes|pode ser|pode fazer|podes fazer|isso|isso mesmo|tá bom|tá certo|está bem|está certo|vai|vai em frente|vá em frente|vai lá|bora|beleza|faz|faça|faz isso|faça isso|pode ir|pode mandar ver|manda ver|manda bala|de acordo|concordo|combinado|absolutamente|lógico|óbvio|confirmo|confirmado|quero|quero sim|aceito|por que não|porque não|como não|força|okay faz|tá bem|ok pode|isso aí|fechado|por mim tudo bem|por mim pode|dá lhe|pode crer|uhum|é isso|à vontade|por mim sim|por mim tá bom|estou de acordo|aprovo|aprovado|autorizado|autorizo|permito|é claro|lógico que sim|óbvio que sim|demorou|partiu|fechou|vamos nessa|ok faz isso|manda lá|siga|positivo|exatamente isso|quero isso|toca|segue|tem a minha permissão|tem minha permissão|tens a minha permissão|tem meu ok|tem sinal verde|sinal verde|vamos fazer|vamos fazer assim|faz assim|faça assim|pode mandar embora|bora lá|tranquilo pode|pode tocar|toca ficha|com prazer|está autorizado|tá autorizado|tá liberado|liberado|prossiga|prossegue|prossiga com isso|proceda|avança",
  no: "não|não não|que nada|de jeito nenhum|de maneira nenhuma|nem pensar|hoje não|melhor não|é melhor não|claro que não|nunca|jamais|não faça|não faz|não faça isso|não faças isso|não quero|não precisa|não é preciso|não é necessário|não há necessidade|nada|nada mais|mais nada|nenhuma|deixa|deixa pra lá|deixa para lá|deixe pra lá|deixa assim|deixa estar|deixe|deixa quieto|esquece|esqueça|esquece isso|prefiro que não|prefiro não|mudei de ideia|eu faço|eu mesmo faço|eu mesma faço|deixa comigo|deixa que eu faço|está errado|tá errado|assim não|isso não|por enquanto não|por agora não|na verdade não|não é isso|não está certo|não está bem|assim não dá|não assim|deixa isso|larga isso|pensando bem não|acho melhor não|prefiro esperar|não concordo|não gostei|não me convence|nada disso|nem a pau|nem morto|deixa que eu mando|eu mando|eu mando depois|deixa que eu faço isso|eu cuido disso|tem um erro|há um erro|tem erro|falta algo|falta uma coisa|falta o anexo|não está pronto|não está pronta|esse não|essa não|este não|esta não|não para ele|não para ela|acho que não|creio que não|não acho|não gosto|não gosto disso|negativo|recuso|é melhor esperar|melhor esperar|deixa como está|nada obrigado|nada obrigada|pessoa errada|endereço errado|está incompleto|está incompleta|tá incompleto|eu errei|me enganei|enganei me|não terminei|ainda não terminei|mando depois|eu mando mais tarde|faço depois|eu faço depois|vou esperar|é muito cedo|muito cedo|cedo demais|precisa não|não dá|não vai dar|vou pensar|preciso pensar|dispenso|nem ferrando|pode deixar|pode deixar assim|fica assim",
  later:
    "mais tarde|depois|talvez depois|talvez mais tarde|amanhã|ainda não|outra hora|outro dia|noutra altura|daqui a pouco|hoje à noite|logo|ainda|amanhã talvez|talvez amanhã|melhor amanhã|melhor depois|melhor mais tarde|hoje não|mais logo|daqui a bocado|segunda feira|em outro momento|fica pra depois|fica para depois",
  stop: "para|pare|parar|para aí|pare aí|parou|chega|basta|cancela|cancele|cancelar|interrompe|interrompa|interromper|aborta|suficiente|é suficiente|stop|alto|encerra|termina|não faz isso|não faça isso|não continua|não continue|não continues|deixa isso|larga isso|para com isso|para tudo|não faz mais nada|corta|aí não|aqui não|ali não|esse não|essa não|não é aí|não é isso|janela errada|é a janela errada|está errado|tá errado|você errou|errado|não clica|não clica aí|não clique|não toque em nada|não toca em nada|não mexe|não mexa|não mexe em nada|deixa tudo|larga tudo|acabou|corta isso|esse botão não|este botão não|não esse botão|essa janela não|botão errado|você está errando|está fazendo errado|tá fazendo errado|não faz mais isso|não faça mais nada|deixa assim|fica por aí|para por aí|parou parou|suspende|suspenda|esse não é o arquivo|não é o arquivo|arquivo errado|ficheiro errado|não é esse|não é essa",
  wait: "espera|espere|espera aí|espere aí|espera um pouco|peraí|um momento|um minuto|um segundo|um instante|calma|calma aí|aguarda|aguarde|solta|solta o mouse|larga o mouse|solta o rato|larga o rato|solta meu mouse|devagar|mais devagar|vai com calma|com calma|não tão rápido|pausa|faz uma pausa|dá um tempo|me dá um segundo|me dá um minuto|um minutinho|um segundinho|peraí um pouco|espera lá",
  goOn: "continua|continue|continuar|segue|siga|segue em frente|prossiga|prossegue|prosseguir|não para|não pare|não pares|retoma|retome|tenta de novo|tente de novo|tenta outra vez|tente novamente|tenta novamente|termina isso|termine|seguir|seguir em frente|dá sequência|dá continuidade|tentar de novo|tentar novamente|tente outra vez|tenta mais uma vez|tenta isso de novo|termina|acaba isso|recomeça|vamos continuar|prossiga com isso|vai em frente|vá em frente|continua aí|continua fazendo|continua a fazer|segue fazendo|dá continuidade a isso|volta ao trabalho|volta a trabalhar|faz de novo|faça de novo|tenta aí de novo|tentar outra vez|conclui|conclua|conclui isso|completa|termina a tarefa|acaba a tarefa|recomeçar|retomar|toca o barco|prossegue com isso|bora continuar|de novo|outra vez|mais uma vez|novamente|mais uma tentativa|outra tentativa|faz mais uma tentativa|recomeça a tarefa|volta à tarefa|volta para a tarefa|refaz|refaça|refaz isso|completa a tarefa|conclui a tarefa|conclui o trabalho|tenta só mais uma vez|só mais uma vez|só mais uma tentativa|continua a trabalhar|continua trabalhando",
  next: "próximo|próxima|o próximo|próximo passo|o próximo passo|próxima etapa|seguinte|passo seguinte|o seguinte|avançar|avança|avance|adiante|continua|continue|segue|e agora|e depois|e aí|o que vem depois|vamos para o próximo|passa para o próximo|mostra o próximo passo|me mostre o próximo passo|mostra me o próximo passo|me diz o próximo passo|o que vem agora|o que faço agora|o que eu faço agora|que faço agora|e agora o quê|qual é o próximo|qual o próximo passo|passa|passar|passar adiante|vamos continuar|vamos em frente|seguir|depois|o quê|e agora o que faço|o que tenho que fazer agora|o que devo fazer|que devo fazer agora|qual é o próximo passo|qual é o passo seguinte|qual a próxima etapa|me diga o próximo passo|próxima coisa|o que mais|e mais|passamos ao próximo|passemos ao próximo|vamos ao próximo|vai para o próximo|ir para o próximo|avança para o próximo|então o que|o que eu faço|o que faço|o que fazer|o que fazer agora|o que falta|falta o quê|mais o quê|qual é a próxima etapa|e o próximo|e a próxima|o que vem a seguir|a seguir|o passo que vem|passo a seguir|agora|e aí agora|que faço|e agora que faço|que faço depois|o que faço depois|o que faço a seguir",
  back: "voltar|volta|volte|volta atrás|para trás|pra trás|anterior|o anterior|passo anterior|o passo anterior|etapa anterior|um passo atrás|volta um passo",
  skip: "pular|pula|pule|pula isso|pula esse|pula esse passo|pula essa etapa|pule essa etapa|saltar|salta|salta este passo|passa|ignora|ignore",
  repeat:
    "repete|repita|repetir|repete isso|de novo|outra vez|mais uma vez|novamente|mostra de novo|mostre de novo|mostra outra vez|fala de novo|diz outra vez",
  done: "pronto|pronta|feito|eu já fiz|fiz|já está|tá feito|está feito|terminei|acabei|concluído|estou pronto|estou pronta|tô pronto|tô pronta|consegui|tá bom|está bem|beleza|certo|entendi|tudo bem|cliquei|já cliquei nele|apertei|já carreguei|tá|foi|deu certo|consegui fazer|está pronto|abri|achei|encontrei|funcionou|deu|deu certo sim|tudo certo|tudo feito|tudo pronto|está aberto|concluí|completei|perfeito|ótimo|bom|acabei isso|já carreguei nisso|muito bem|selecionei|selecionado|já selecionei|entrei|já entrei|estou dentro|fiz o login|já fiz o login|escrevi|já escrevi|digitei|já digitei|aberto|já está aberto|vi|já vi|legal|feito isso|aí está|abriu|já abriu|fiz tudo|já fiz tudo|se abriu|carregou|já carregou|apareceu|já apareceu|coloquei|já coloquei|já pus|pus",
  ok: "ok|okay|oquei|tá bom|está bem",
  thanks: "obrigado|obrigada|muito obrigado|muito obrigada|valeu|brigado|brigada|agradeço",
  around:
    "por favor|por gentileza|faz favor|se faz favor|agora|agora mesmo|já|moxel|pode|podes|poderia|podias|você pode|me|pra mim|para mim|nos|pra nós|só|apenas|rapidinho|a",
  hesitation:
    "então|bom|bem|né|eh|hum|hã|e|olha|ah tá|pois|pois é|bom então|tipo|cara|vamos|vamos lá|pois sim",
  work: "a tarefa|essa tarefa|esta tarefa|o trabalho|esse trabalho|este trabalho|tudo|com isso|isso|isto|com tudo|o que está fazendo|a operação|de onde parou|de onde paraste|onde parou|de onde você parou|o que estava fazendo|o que estavas a fazer|o que você estava fazendo|com a tarefa|com o trabalho|com isto|com o que estava fazendo|daí|o resto|com o resto|o que começou|aí|assim|fazendo|você|tu|como antes|do início|o que você fazia|a trabalhar|nisso|está tudo certo|tudo certo|o seu trabalho|seu trabalho|a sua tarefa|sua tarefa|o teu trabalho|a tua tarefa|daqui|dali|isso mesmo|a|o|essa|esta|esse|este|sua|seu|tua|teu|minha|toda|todo|tarefa|trabalho|operação|processo|coisa|com|nessa|nesse",
  doing: "de",
  hangUp:
    "para de ouvir|pare de ouvir|para de me ouvir|pare de me ouvir|termina a conversa|encerra a conversa|desliga o microfone|desligue o microfone",
  fine: "perfeito|ótimo|óptimo|excelente|maravilha|está ótimo|tá ótimo|está perfeito|tá perfeito|sem problema|sem problemas|não tem problema|não há problema|legal|está certo assim|tá certo assim|tudo certo|está correto|tá correto|correto assim|gostei|ficou bom|ficou ótimo|ficou perfeito|show de bola|por mim|está bom|está bom assim|tá bom assim|tá legal|tudo ok|tudo bem assim|fixe|está fixe|impecável|está pronto|está pronta|tá pronto|tá pronta|perfeito assim|ótimo assim|muito bom|tá muito bom|está muito bom|tá tudo certo|está tudo certo|tá tudo bem|excelente assim|tá bonito|tá|está bem assim|exato|exatamente|correto|certo|tenho certeza",
  not: "não|nunca|jamais|sem|nenhum|nenhuma|não precisa|não precisa mais|ainda não|por enquanto não|melhor não",
  but: "mas|porém|só que|exceto|em vez disso|antes",
  it: "o|a|os|as|lo|la|lhe|isso|isto|ele|ela|eles|elas|tudo|assim|assim mesmo|do jeito que está|esse|essa|assim como está|me",
  mail: "o email|os emails|o e mail|os e mails|a mensagem|as mensagens|a resposta|o texto|esse email|esses emails|essa mensagem|este email|estes emails|esta mensagem|esse e mail",
  file: "o arquivo|os arquivos|esses arquivos|o ficheiro|os ficheiros|estes ficheiros|a pasta",
  app: "o aplicativo",
  to: "a|ao|para|pra|pro|com",
  send: "envia|envie|envies|enviar|manda|mande|mandes|mandar|manda embora|responde|responda|responder",
  post: "publica|publique|publiques|publicar|posta|poste|postar|compartilha|compartilhe|compartilhar|partilha|partilhe|partilhar",
  delete:
    "apaga|apague|apagues|apagar|deleta|delete|deletar|exclui|exclua|excluir|elimina|elimine|eliminar|esvazia|esvazie|esvaziar|remove|remova|remover|definitivamente|para sempre|de vez",
  save: "salva|salve|salvar|guarda|guarde|guardar|grava|grave|gravar|substitui|substitua|substituir|sobrescreve|sobrescreva|sobrescrever|troca|troque|trocar",
  buy: "compra|compre|comprar|encomenda|encomende|encomendar|pede|peça|pedir|paga|pague|pagar|reserva|reserve|reservar|marca|marque|marcar",
  open: "abre|abra|abrir",
  install: "instala|instale|instalar",
  start:
    "inicia|inicie|iniciar|começa|comece|começar|executa|execute|executar|arranca|arrancar|roda|rodar|liga|ligue|ligar|chama|chame|chamar",
  allow:
    "permite|permita|permitir|aceita|aceite|aceitar|autoriza|autorize|autorizar|deixa|libera|liberar|assina|assine|assinar",
  type: "escreve|escreva|escrever|digita|digite|digitar|cola|cole|colar|clica|clique|clicar|aperta|aperte|apertar|carrega|pressiona|pressione",
  touch:
    "fecha|feche|feches|fechar|toca|toque|toques|tocar|mexe|mexa|mexer|move|mova|mover|muda|mude|mudar|altera|altere|alterar|copia|copie|copiar|seleciona|selecione|selecionar|escolhe|escolha|arrasta|arraste|arrastar|procura|renomeia|imprime|imprima|baixa|baixe|baixar|faz|faça|fazer|sai|saia|vai",
  record: "transcreve|transcreva|transcrever|faz a ata|faça a ata",
  tape: "grava|grave|gravar|graves|gravando|anota|anote|anotar|registra|registre|regista|escreve|escreva|toma nota|tome nota|tomar nota|aponta|anotando",
  take: "toma|tome|tomar|tomando|faz|faça|fazer|fazendo|tira|tire|tirar|começa|comece|começar|inicia|inicie|iniciar|liga|ligue|ligar|ativa|ative|ativar|vai|anotando|ir anotando|cria|crie|tomasse|fizesse|começar com",
  notes:
    "notas|anotações|apontamentos|gravação|transcrição|gravar|transcrever|anotar|ata|anotando|gravador|o gravador",
  off: "encerra|encerre|encerrar|desliga|desligue|desligar|termina|termine|terminar|finaliza|finalize|finalizar|acaba|acaba com|pausa|pause|pausar|desativa|desative|fim|chega|chega de|para|para com|parar|dá uma pausa em|deixa de|não quero|sem|basta de|corta|fechar|acabou|conclui|conclua|fim das|fim da|fim de|retira|remove",
  call: "reunião|ligação|chamada|conversa|aula|videochamada|conferência|entrevista|sessão|palestra|o que for dito|tudo o que for dito|tudo que for dito|o que se diz|o que a gente fala|o que a gente falar|tudo o que a gente fala|tudo que a gente falar|o que dissermos|o que está sendo dito|o que falamos|tudo o que se diz|o que for falado|tudo o que for falado|tudo que for falado|o que está sendo falado|o que é dito|o que é falado",
  of: "a|o|as|os|umas|uns|esta|essa|este|esse|isto|isso|nossa|de|da|do|na|no|em|nessa|nesta|durante|sobre|aqui|tudo|que|mais|já|um|uma|algumas|ao|à|quero que|preciso que|gostaria que|você|ir|vai|por mim|para mim|pra mim|me|com|e|a partir de agora|é para|é pra|parte|essa parte|esta parte|esse trecho|podemos|dá para|dá pra|gostaria que você|é preciso|precisa|das|dos|nas|nos|enquanto falamos|enquanto|falamos|desta|deste|dessa|desse|disso|disto|começa",
  over: "a reunião acabou|a reunião terminou|acabou a reunião|terminou a reunião|a chamada acabou|a ligação acabou|a aula acabou|fim da reunião",
  endings: "lo|la|los|las|me",
  text: {
    selected: "a selecao|selecionad|destacad|destaquei|marquei|selecionei|sublinhad|marcad",
    points:
      "do que se trata|em que lingua$|[dn]?is[st]o|[dn]?est[ea]s?|[dn]?ess[ea]s?|(?:texto|paragrafo|frase|trecho|passagem|autor)(?:e?s)?|(?:algum|ha|tem|existem) (?:\\p{L}+ )?erros?|(?:diz|escrito|fala) (?:aqui|ai)|(?:aqui|ai) (?:diz|esta escrito)|(?:bem|mal) escrit[oa]|ideias? (?:principa|chave)\\p{L}*|pontos (?:principais|chave|importantes)|(?:traduz|resum|expli[cq]|corri[gj]|simplifi[cq]|reescrev)\\p{L}* [ao]s?(?= para| em|$)|soa|escrever assim|formal|voz alta|^esta (?:correto|certo|bem)|resumo(?= curto| breve|$)|^e uma?|correto$|do que (?:ele |ela )?fala|tempo verbal|virgulas?|aqui$|o tom",
    other:
      "por aqui|[Vv]erdade que|por isso|das \\p{L}{3,}(?:ns|as|os)|[Ee]st(?:ás?|ão)|[dn]?es[ts][ea]s? (?:\\p{L}+ )?(?:noite|tarde|manhã|semana|mês|ano|fim|verão|inverno|vez|app|aplicativo|música|filme|vídeo|foto|imagem|janela|botão)|uma? (?:\\p{L}+ )?(?:texto|frase)|autor d[eoa]|(?:perto|longe) daqui|tempo .*aqui",
    explain:
      "explic|resum(?!e (?:the|my|that|it)(?!\\p{L}))|signific|quer dizer|le (?:isto|isso|este|esse)|leia|trata",
    reword:
      "traduz|corrig|corrij|reescrev|reformul|(?:deix|torn|fa[zc]|escrev)\\p{L}* (?:(?:isso|isto|o|a|ess[ea]|est[ea]|texto|paragrafo|frase|mensagem|ultim[ao]|um|pouco|mais|menos|bem|muito) )*(?:curt|long|breve|formal|educad|simples|clar|gentil|amigavel|cordial|profissional|natural)|encurt",
    question: "^(?:o que|que|quem|qual|quais|como|quant\\p{L}*|quando|onde|por que|ha|tem)",
    folder: "(?:[dn]?a|[dn]?a minha|minha|essa) [Pp]asta (?:d[aoe]s? )?NAME",
    documents:
      "(?:documentos|arquivos|ficheiros) (?:meus )?(?:voce |tu |eu )?(?:tens|tem|conhece|ve|pode|tenho)",
    whole:
      "resum(?!e (?:the|my|this|that|it)(?!\\p{L}))|visao geral|no total|ao todo|compar[ae]|(?:pontos|ideias) (?:chave|principa|importante)",
    says: "diz|dizem|preve|segundo|de acordo com|conforme|expli[cq]|verifi[cq]",
    my: "meus?|minhas?|noss[oa]s?",
    another:
      "[dn]?est[ea]s?|[dn]?ess[ea]s?|como|m(?:eus?|inhas?)(?= (?:tela|ecra|computador|e ?mail))",
  },
};
