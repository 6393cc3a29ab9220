import type { Language } from "./language.ts";

export const pt: Language = {
  yes: "sim|claro|claro que sim|com certeza|pode|podes|pode ser|tá bom|tá certo|está bem|está certo|vai em frente|vá em frente|beleza|pode mandar ver|manda ver|manda bala|de acordo|concordo|lógico|óbvio|confirmo|confirmado|quero|tá bem|por mim tudo bem|por mim pode|dá lhe|por mim sim|por mim tá bom|estou de acordo|aprovo|aprovado|autorizado|autorizo|permito|lógico que sim|óbvio que sim|manda lá|tem a minha permissão|tem minha permissão|tens a minha permissão|tem meu ok|tem sinal verde|pode mandar embora|tranquilo pode|está autorizado|tá autorizado|prossiga|prossegue|avança|eu autorizo|eu permito|tens permissão|tem permissão",
  no: "não|que nada|de jeito nenhum|de maneira nenhuma|nem pensar|hoje não|melhor não|claro que não|nunca|jamais|não faça|não faz|não faça isso|não faças isso|não quero|não precisa|não é preciso|não é necessário|não há necessidade|nada|nada mais|mais nada|nenhuma|deixa|deixa pra lá|deixa para lá|deixe pra lá|deixa assim|deixa estar|deixe|deixa quieto|esquece|esqueça|esquece isso|prefiro que não|prefiro não|mudei de ideia|eu faço|eu mesmo faço|eu mesma faço|deixa comigo|deixa que eu faço|está errado|tá errado|assim não|isso não|por enquanto não|por agora não|na verdade não|não é isso|não está certo|assim não dá|não assim|deixa isso|larga isso|pensando bem não|acho melhor não|prefiro esperar|não concordo|não gostei|não me convence|nada disso|nem a pau|nem morto|deixa que eu mando|eu mando|deixa que eu faço isso|eu cuido disso|não está pronto|não está pronta|esse não|essa não|este não|esta não|não para ele|não para ela|acho que não|creio que não|não acho|não gosto|não gosto disso|negativo|recuso|melhor esperar|deixa como está|pessoa errada|endereço errado|está incompleto|está incompleta|tá incompleto|eu errei|me enganei|enganei me|não terminei|ainda não terminei|mando depois|faço depois|vou esperar|muito cedo|cedo demais|precisa não|não dá|não vai dar|dispenso|nem ferrando|pode deixar|pode deixar assim|fica assim|não quero que|não quero que você|eu trato disso|está incorreto|não era isso|não foi isso|enganaste te|tanto faz|não importa|incorreto|não acho boa ideia|faço eu|fica|de forma alguma|de forma nenhuma|se enganou|você se enganou|não mexe|nem pense|nem penses|hoje não dá",
  later:
    "mais tarde|depois|talvez depois|talvez mais tarde|amanhã|ainda não|outra hora|outro dia|noutra altura|daqui a pouco|hoje à noite|amanhã talvez|talvez amanhã|hoje não|mais logo|daqui a bocado|segunda feira|em outro momento|fica pra depois|fica para depois|hoje à tarde|hoje não posso|agora não posso|me lembra|me pergunta|primeiro|antes|semana que vem|a semana que vem|daqui a cinco minutos|estou ocupado|estou ocupada|pra amanhã|pra depois|por agora|cinco minutos|noutro momento|pergunta me|pergunta depois|logo se vê|hoje já não|estou numa|estou em",
  stop: "para|pare|parar|parou|chega|basta|cancela|cancele|cancelar|interrompe|interrompa|interromper|aborta|suficiente|stop|alto|encerra|termina|não faz isso|não faça isso|não continua|não continue|não continues|deixa isso|larga isso|para com isso|para tudo|não faz mais nada|corta|aí não|aqui não|ali não|esse não|essa não|não é aí|não é isso|janela errada|está errado|tá errado|você errou|errado|não clica|não clique|não toque em nada|não toca em nada|não mexe|não mexa|não mexe em nada|deixa tudo|larga tudo|acabou|corta isso|esse botão não|este botão não|não esse botão|essa janela não|botão errado|você está errando|está fazendo errado|tá fazendo errado|não faz mais isso|não faça mais nada|deixa assim|fica por aí|para por aí|suspende|suspenda|esse não é o arquivo|não é o arquivo|arquivo errado|ficheiro errado|não é esse|não é essa|cala a boca|cala te|silêncio|fica quieto|anula|cala|não faças isso|não faças mais nada",
  wait: "espera|espere|espera um pouco|peraí|um momento|um minuto|um segundo|um instante|calma|aguarda|aguarde|solta|solta o mouse|larga o mouse|solta o rato|larga o rato|solta meu mouse|devagar|mais devagar|vai com calma|com calma|não tão rápido|pausa|faz uma pausa|dá um tempo|me dá um segundo|me dá um minuto|um minutinho|um segundinho|peraí um pouco|espera lá",
  goOn: "continua|continue|continuar|segue|siga|segue em frente|prossiga|prossegue|prosseguir|não para|não pare|não pares|retoma|retome|tenta de novo|tente de novo|tenta outra vez|tente novamente|tenta novamente|termina isso|termine|seguir|seguir em frente|dá sequência|dá continuidade|tentar de novo|tentar novamente|tente outra vez|tenta mais uma vez|tenta isso de novo|termina|acaba isso|recomeça|vamos continuar|prossiga com isso|vai em frente|vá em frente|continua fazendo|continua a fazer|segue fazendo|volta ao trabalho|volta a trabalhar|faz de novo|faça de novo|tenta aí de novo|tentar outra vez|conclui|conclua|conclui isso|completa|termina a tarefa|acaba a tarefa|recomeçar|retomar|toca o barco|prossegue com isso|de novo|outra vez|mais uma vez|novamente|mais uma tentativa|outra tentativa|recomeça a tarefa|volta à tarefa|volta para a tarefa|refaz|refaça|completa a tarefa|conclui a tarefa|conclui o trabalho|tenta só mais uma vez|continua a trabalhar|continua trabalhando|pode ir|até o fim|até ao fim",
  next: "próximo|próxima|próximo passo|próxima etapa|seguinte|passo seguinte|avançar|avança|avance|adiante|continua|continue|segue|e agora|e depois|e aí|o que vem depois|vamos para o próximo|passa para o próximo|me mostre o próximo passo|o que vem agora|qual é o próximo|qual o próximo passo|passa|passar|vamos continuar|seguir|depois|o que tenho que fazer agora|o que devo fazer|que devo fazer agora|qual é o próximo passo|qual é o passo seguinte|qual a próxima etapa|me diga o próximo passo|próxima coisa|o que mais|e mais|passamos ao próximo|passemos ao próximo|vai para o próximo|ir para o próximo|avança para o próximo|o que eu faço|o que fazer|o que falta|falta o quê|mais o quê|qual é a próxima etapa|o que vem a seguir|a seguir|o passo que vem|passo a seguir|agora|que faço|em frente|pro próximo|pro próximo passo|com o próximo|o passo seguinte|ao próximo|qual o próximo|ir pro próximo|o quê",
  back: "voltar|volta|volte|para trás|pra trás|anterior|passo anterior|etapa anterior|ao anterior|pro anterior|um passo|o de antes|atrás|um|quero voltar|ao passo|pro passo|dá pra voltar|vamos voltar",
  skip: "pular|pula|pule|pula essa etapa|pule essa etapa|saltar|salta|passa|ignora|ignore|passa à frente|passo|o passo|quero pular|não preciso desse|vou pular|vou saltar",
  repeat:
    "repete|repita|repetir|de novo|outra vez|mais uma vez|novamente|mostra de novo|mostre de novo|mostra outra vez|fala de novo|diz outra vez|como é|como|não entendi|o que você disse|não ouvi|o passo|o último passo|não percebi|não vi|que eu não vi|o último|o quê|diz|fala|como era|mais devagar",
  done: "pronto|pronta|feito|eu já fiz|fiz|já está|está feito|terminei|acabei|concluído|estou pronto|estou pronta|tô pronto|tô pronta|consegui|tá bom|está bem|beleza|certo|entendi|cliquei|já cliquei nele|apertei|já carreguei|tá|foi|consegui fazer|está pronto|abri|achei|encontrei|funcionou|deu|tudo pronto|está aberto|concluí|completei|já carreguei nisso|selecionei|selecionado|entrei|estou dentro|fiz o login|escrevi|digitei|aberto|vi|aí está|abriu|se abriu|carregou|apareceu|coloquei|pus|já|terminado|marquei|tá pronto|prontinho|mudei",
  ok: "ok|okay|oquei|tá bom|está bem",
  thanks:
    "obrigado|obrigada|muito obrigado|muito obrigada|valeu|brigado|brigada|agradeço|é só isso|só isso|é tudo",
  around:
    "por favor|por gentileza|faz favor|se faz favor|agora|agora mesmo|já|moxel|pode|podes|poderia|podias|você pode|só|apenas|rapidinho|a|mesmo|mesma|aí|quero que|quero que você|quando quiser|quando quiseres|quando puder|rápido|de uma vez",
  hesitation:
    "então|bom|bem|né|eh|hum|hã|e|olha|ah tá|pois|pois é|bom então|tipo|vamos|vamos lá|pois sim|uhum|vai|bora|vai começar|perfeito|ótimo|legal|muito bem|me diz|me fala|me mostra|mostra|pronto|mostra me|me explica|tranquilo|sei lá|de momento|por enquanto|lê",
  work: "a tarefa|essa tarefa|esta tarefa|o trabalho|esse trabalho|este trabalho|tudo|com isso|isso|isto|com tudo|o que está fazendo|a operação|de onde parou|de onde paraste|onde parou|de onde você parou|o que estava fazendo|o que estavas a fazer|o que você estava fazendo|com a tarefa|com o trabalho|com isto|com o que estava fazendo|daí|o resto|com o resto|o que começou|aí|assim|fazendo|você|tu|como antes|do início|o que você fazia|a trabalhar|nisso|está tudo certo|tudo certo|o seu trabalho|seu trabalho|a sua tarefa|sua tarefa|o teu trabalho|a tua tarefa|daqui|dali|isso mesmo|a|o|essa|esta|esse|este|sua|seu|tua|teu|minha|toda|todo|tarefa|trabalho|operação|processo|coisa|com|nessa|nesse|disso|a partir daí",
  doing: "de",
  hangUp:
    "para de ouvir|pare de ouvir|para de me ouvir|pare de me ouvir|termina a conversa|encerra a conversa|desliga o microfone|desligue o microfone",
  fine: "perfeito|ótimo|óptimo|excelente|maravilha|está ótimo|tá ótimo|está perfeito|tá perfeito|sem problema|sem problemas|não tem problema|não há problema|legal|está certo assim|tá certo assim|tudo certo|está correto|tá correto|gostei|ficou bom|ficou ótimo|ficou perfeito|show de bola|por mim|está bom|tá bom assim|tá legal|fixe|está fixe|impecável|está pronto|está pronta|tá pronto|tá pronta|perfeito assim|ótimo assim|muito bom|tá muito bom|está muito bom|tá tudo certo|está tudo certo|tá tudo bem|tá bonito|tá|está bem assim|exato|exatamente|correto|certo|tenho certeza|vai lá|pode ir|combinado|fechado|aceito|à vontade|força|tudo|todos|todas|isso|está bom assim|nada mal",
  refuse:
    "deixa eles|salva como rascunho|custa muito|não tenho dinheiro|caríssimo|caro|cara|caros|ler|rever|mudar uma coisa|ficar com eles|fica com eles|preciso deles|errado|errada|erro|falta|prefiro fazer|está caro|pensar|perigoso|quero ver|eu ver|má ideia|esperar|eu resolvo|deixar pra lá|dinheiro|grana|está mal|prefiro eu|deixa me ver|precisar deles|demais|olhar|pensei melhor|faltando",
  remark:
    "cara|é sim|aí sim|não preciso deles|não preciso mais deles|agora sim|nossa|puxa|meu deus|caramba",
  order: "pode fazer|podes fazer|faz|faça|faz isso|faça isso",
  not: "não|nunca|jamais|sem|nenhum|nenhuma|não precisa|não precisa mais|ainda não|por enquanto não|melhor não|não é",
  but: "mas|porém|só que|exceto|em vez disso|antes",
  it: "o|a|os|as|lo|la|lhe|isso|isto|ele|ela|eles|elas|tudo|assim|assim mesmo|do jeito que está|esse|essa|assim como está|definitivamente|para sempre|de vez|para ela|para ele|para eles|todos|todas|por cima|este|estes|estas|esses|essas",
  mail: "o email|os emails|o e mail|os e mails|a mensagem|as mensagens|a resposta|o texto|esse email|esses emails|essa mensagem|este email|estes emails|esta mensagem|esse e mail",
  file: "o arquivo|os arquivos|esses arquivos|o ficheiro|os ficheiros|estes ficheiros|a pasta|a lixeira|esses ficheiros|estes arquivos",
  app: "o aplicativo|o app|a aplicação|o programa",
  to: "a|ao|para|pra|pro|com",
  send: "envia|envie|envies|enviar|manda|mande|mandes|mandar|manda embora|responder",
  post: "publica|publique|publiques|publicar|posta|poste|postar|compartilha|compartilhe|compartilhar|partilha|partilhe|partilhar",
  delete:
    "apaga|apague|apagues|apagar|deleta|delete|deletar|exclui|exclua|excluir|elimina|elimine|eliminar|esvazia|esvazie|esvaziar|remove|remova|remover|elimines",
  save: "salva|salve|salvar|guarda|guarde|guardar|grava|grave|gravar|substitui|substitua|substituir|sobrescreve|sobrescreva|sobrescrever|troca|troque|trocar|guardes|substituas",
  buy: "compra|compre|comprar|encomenda|encomende|encomendar|pede|peça|pedir|paga|pague|pagar|reserva|reserve|reservar|marcar|faz o pedido|faça o pedido|compres|confirma o pedido|finaliza a compra",
  open: "abre|abra|abrir|quero abrir|abras|me abre",
  install: "instala|instale|instalar|instales|atualiza|atualize",
  start:
    "inicia|inicie|iniciar|começa|comece|começar|executa|execute|executar|arranca|arrancar|roda|rodar",
  allow:
    "permite|permita|permitir|aceita|aceite|aceitar|autoriza|autorize|autorizar|deixa|libera|liberar|assina|assine|assinar|aceito|eu deixo|aceites",
  type: "escreve|escreva|escrever|digita|digite|digitar|cola|cole|colar|clica|clique|clicar|aperta|aperte|apertar|carrega|pressiona|pressione",
  touch:
    "fecha|feche|feches|fechar|toca|toque|toques|tocar|mexe|mexa|mexer|move|mova|mover|muda|mude|mudar|altera|altere|alterar|copia|copie|copiar|seleciona|selecione|selecionar|escolhe|escolha|arrasta|arraste|arrastar|procura|renomeia|imprime|imprima|baixa|baixe|baixar|faz|faça|fazer|sai|saia|vai|eu|é|são|era|foi|muito|demais|tão|pra mim|para mim|me|te|quero|queria|preciso|tenho que|tem|há|algo|alguma coisa|um|uma|o|a|meu|minha|meus|minhas|nos|no|na|de|endereço|pessoa|nome|destinatário|texto|data|assunto|arquivo|arquivos|ficheiro|ficheiros|anexo|que|pedi|disse|pagar|posso|a gente|vê|vejo|vou|ainda|antes|primeiro|desse|dessa|jeito|forma|é para|está muito|tá muito|certo|certa|tenho|tempo|liga|ligue|ligar|chama|chame|chamar|responde|interessa|você|melhor|ideia|boa|apetece|a fim|tô|hora|momento|gosto|vale a pena|nisso|neste|muita|sozinho|sozinha|essa|deste|o que|digo|escrito|de como|ficou|parte|disso|lembro|falei|reunião|ligação|chamada",
  record:
    "transcreve|transcreva|transcrever|faz a ata|faça a ata|tira notas|tirar notas|tira apontamentos",
  tape: "grava|grave|gravar|graves|gravando|anota|anote|anotar|registra|registre|regista|escreve|escreva|toma nota|tome nota|tomar nota|aponta|anotando",
  take: "toma|tome|tomar|tomando|faz|faça|fazer|fazendo|começa|comece|começar|inicia|inicie|iniciar|liga|ligue|ligar|ativa|ative|ativar|vai|anotando|ir anotando|cria|crie|tomasse|fizesse|começar com|tomes",
  notes:
    "notas|anotações|apontamentos|gravação|transcrição|gravar|transcrever|anotar|ata|anotando|gravador|o gravador",
  off: "encerra|encerre|encerrar|desliga|desligue|desligar|termina|termine|terminar|finaliza|finalize|finalizar|acaba|acaba com|pausa|pause|pausar|desativa|desative|fim|chega|chega de|para|para com|parar|dá uma pausa em|deixa de|não quero|sem|basta de|corta|fechar|acabou|conclui|conclua|fim das|fim da|fim de|retira|remove|tira|pares de|fecha|feche",
  call: "reunião|ligação|chamada|conversa|aula|videochamada|conferência|entrevista|sessão|palestra|o que for dito|tudo o que for dito|tudo que for dito|o que se diz|o que a gente fala|o que a gente falar|tudo o que a gente fala|tudo que a gente falar|o que dissermos|o que está sendo dito|o que falamos|tudo o que se diz|o que for falado|tudo o que for falado|tudo que for falado|o que está sendo falado|o que é dito|o que é falado|de tudo|o que a gente disser|o que dizemos",
  of: "a|o|as|os|umas|uns|esta|essa|este|esse|isto|isso|nossa|de|da|do|na|no|em|nessa|nesta|durante|sobre|aqui|tudo|que|mais|já|um|uma|algumas|ao|à|quero que|preciso que|gostaria que|você|ir|vai|por mim|para mim|pra mim|me|com|e|a partir de agora|é para|é pra|parte|essa parte|esta parte|esse trecho|podemos|dá para|dá pra|gostaria que você|é preciso|precisa|das|dos|nas|nos|enquanto falamos|enquanto|falamos|desta|deste|dessa|desse|disso|disto|começa",
  over: "a reunião acabou|a reunião terminou|acabou a reunião|terminou a reunião|a chamada acabou|a ligação acabou|a aula acabou|fim da reunião|a chamada terminou|a ligação terminou|terminamos a reunião|acabamos a reunião|a reunião já acabou|a reunião já terminou|terminou a chamada|acabou a chamada|acabámos a reunião",
  endings: "lo|la|los|las",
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
    otherwise: "(?:queria|quis) dizer|em vez d|no lugar d|melhor (?:com|no|na|o|a)(?!\\p{L})",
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
