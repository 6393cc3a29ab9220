import type { Language } from "./language.ts";

export const pt: Language = {
  yes: "sim|sim sim|sim claro|claro|claro que sim|com certeza|certeza|pode|pode sim|podes|pode ser|pode fazer|podes fazer|isso|isso mesmo|tá bom|tá certo|está bem|está certo|vai|vai em frente|vá em frente|vai lá|bora|beleza|faz|faça|faz isso|faça isso|pode ir|pode mandar ver|manda ver|manda bala|de acordo|concordo|combinado|por favor sim|absolutamente|lógico|óbvio|exato|exatamente|correto|certo|confirmo|confirmado|quero|quero sim|aceito|por que não|porque não|como não|força|okay faz|tá|tá bem|ok pode|vai em frente pode|isso aí|fechado|por mim tudo bem|por mim pode|dá lhe|pode crer|uhum|é isso",
  no: "não|nao|não não|que nada|de jeito nenhum|de maneira nenhuma|nem pensar|agora não|hoje não|melhor não|é melhor não|claro que não|nunca|jamais|não faça|não faz|não faça isso|não faças isso|não quero|não precisa|não é preciso|não é necessário|não há necessidade|nada|nada mais|mais nada|nenhuma|deixa|deixa pra lá|deixa para lá|deixe pra lá|deixa assim|deixa estar|deixe|deixa quieto|esquece|esqueça|esquece isso|prefiro que não|prefiro não|mudei de ideia|eu faço|eu mesmo faço|eu mesma faço|deixa comigo|deixa que eu faço|está errado|tá errado|assim não|isso não|por enquanto não|por agora não|na verdade não|não é isso|não está certo|não está bem|assim não dá|não assim|deixa isso|larga isso|pensando bem não|acho melhor não|prefiro esperar|não concordo|não gostei|não me convence",
  later:
    "mais tarde|depois|talvez depois|talvez mais tarde|amanhã|ainda não|outra hora|outro dia|noutra altura|daqui a pouco|hoje à noite|logo|ainda",
  stop: "para|pare|parar|pára|para aí|pare aí|parou|chega|já chega|basta|cancela|cancele|cancelar|interrompe|interrompa|interromper|aborta|suficiente|é suficiente|stop|alto|encerra|termina|não faz isso|não faça isso|não continua|não continue|não continues|deixa isso|larga isso|para com isso|para tudo|não faz mais nada|corta",
  wait: "espera|espere|espera aí|espere aí|espera um pouco|peraí|um momento|só um momento|um minuto|um segundo|só um segundo|um instante|calma|calma aí|aguarda|aguarde|solta",
  goOn: "continua|continue|continuar|pode continuar|podes continuar|segue|siga|segue em frente|prossiga|prossegue|prosseguir|não para|não pare|não pares|retoma|retome|tenta de novo|tente de novo|tenta outra vez|tente novamente|tenta novamente|termina isso|termine|seguir|seguir em frente|pode seguir|dá sequência|dá continuidade|tentar de novo|tentar novamente|tente outra vez|tenta mais uma vez|tenta isso de novo|termina|acaba isso|recomeça|vamos continuar|prossiga com isso",
  next: "próximo|próxima|o próximo|a próxima|próximo passo|o próximo passo|próxima etapa|a próxima etapa|seguinte|passo seguinte|o seguinte|avançar|avança|avance|adiante|continua|continue|segue|e agora|e depois|e aí|agora o quê|o que vem depois|vamos para o próximo|passa para o próximo|me mostra o próximo passo|mostra o próximo passo|me mostre o próximo passo|mostra me o próximo passo|me diz o próximo passo|o que vem agora|o que faço agora|o que eu faço agora|que faço agora|e agora o quê|qual é o próximo|qual o próximo passo|passa|passar|pode passar|passar adiante|vamos continuar|vamos em frente|seguir|depois",
  back: "voltar|volta|volte|volta atrás|para trás|pra trás|anterior|o anterior|passo anterior|o passo anterior|etapa anterior|um passo atrás|volta um passo",
  skip: "pular|pula|pule|pula isso|pula esse|pula esse passo|pula essa etapa|pule essa etapa|saltar|salta|salta este passo|passa|ignora|ignore",
  repeat:
    "repete|repita|repetir|repete isso|de novo|outra vez|mais uma vez|novamente|mostra de novo|mostre de novo|mostra outra vez|fala de novo|diz outra vez",
  done: "pronto|pronta|feito|já fiz|eu já fiz|fiz|já está|tá feito|está feito|terminei|já terminei|acabei|concluído|estou pronto|estou pronta|tô pronto|tô pronta|consegui|tá bom|está bem|beleza|certo|entendi|tudo bem|já cliquei|cliquei|já cliquei nele|já apertei|apertei|já carreguei|já tá|tá|já foi|foi|deu certo|consegui fazer|está pronto",
  ok: "ok|okay|oquei",
  thanks: "obrigado|obrigada|muito obrigado|muito obrigada|valeu|brigado|brigada|agradeço",
  around:
    "por favor|por gentileza|faz favor|se faz favor|agora|agora mesmo|já|moxel|pode|podes|poderia|podias|você pode|me|pra mim|para mim|nos|pra nós|só|apenas|rapidinho|a",
  hesitation: "então|bom|bem|né|ah|eh|hum|hã",
  work: "a tarefa|essa tarefa|esta tarefa|o trabalho|esse trabalho|este trabalho|tudo|com isso|isso|isto|com tudo|o que está fazendo|a operação|de onde parou|de onde paraste|onde parou|de onde você parou|o que estava fazendo|o que estavas a fazer|o que você estava fazendo|com a tarefa|com o trabalho|com isto|com o que estava fazendo|daí|o resto|com o resto|o que começou",
  doing: "de",
  hangUp:
    "para de ouvir|pare de ouvir|para de me ouvir|pare de me ouvir|termina a conversa|encerra a conversa|desliga o microfone|desligue o microfone",
  fine: "perfeito|ótimo|óptimo|excelente|maravilha|está ótimo|tá ótimo|está perfeito|tá perfeito|sem problema|sem problemas|não tem problema|não há problema|legal",
  not: "não|nao|nunca|jamais|sem|nenhum|nenhuma|não precisa|não precisa mais|ainda não|por enquanto não|agora não|melhor não|já não",
  but: "mas|porém|só que|exceto|em vez disso|antes",
  it: "o|a|os|as|lo|la|lhe|isso|isto|ele|ela|eles|elas|tudo|o email|o e mail|a mensagem|a resposta|o arquivo|o ficheiro|a pasta|o texto|o aplicativo|assim|assim mesmo|do jeito que está",
  to: "a|à|ao|para|pra|pro|com",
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
  record: "transcreve|transcreva|transcrever|faz a ata|faça a ata",
  tape: "grava|grave|gravar|graves|gravando|anota|anote|anotar|registra|registre|regista|escreve|escreva|toma nota|tome nota|tomar nota|aponta",
  take: "toma|tome|tomar|tomando|faz|faça|fazer|fazendo|tira|tire|tirar|começa|começa a|comece|comece a|começar|começar a|inicia|inicie|iniciar|liga|ligue|ligar|ativa|ative|ativar|vai",
  notes: "notas|anotações|apontamentos|gravação|transcrição|gravar|transcrever|anotar|ata",
  off: "encerra|encerre|encerrar|desliga|desligue|desligar|termina|termine|terminar|finaliza|finalize|finalizar|acaba|acaba com|pausa|pause|pausar|desativa|desative|fim|chega|chega de|para|para com|parar|dá uma pausa em",
  call: "reunião|ligação|chamada|conversa|aula|videochamada|conferência|entrevista|sessão|palestra|o que for dito|tudo o que for dito|tudo que for dito|o que se diz|o que a gente fala|o que a gente falar|tudo o que a gente fala|tudo que a gente falar|o que dissermos|o que está sendo dito|o que falamos|tudo o que se diz",
  of: "a|o|as|os|umas|uns|esta|essa|este|esse|isto|isso|nossa|de|da|do|na|no|em|nessa|nesta|durante|sobre|aqui|tudo|que|mais|já|um|uma|algumas|ao|à",
  endings: "lo|la|los|las|me",
  text: {
    selected: "selecionad|destacad|sublinhad|marcad",
    points:
      "[dn]?is[st]o|[dn]?est[ea]s?|[dn]?ess[ea]s?|(?:texto|paragrafo|frase|trecho|passagem|autor)(?:e?s)?|(?:algum|ha|tem|existem) (?:\\p{L}+ )?erros?|(?:diz|escrito|fala) (?:aqui|ai)|(?:aqui|ai) (?:diz|esta escrito)|(?:bem|mal) escrit[oa]|ideias? (?:principa|chave)\\p{L}*|pontos (?:principais|chave|importantes)|(?:traduz|resum|expli[cq]|corri[gj]|simplifi[cq]|reescrev)\\p{L}* [ao]s?(?= para| em|$)|soa|escrever assim|formal|voz alta|aqui$|o tom",
    other:
      "por isso|das \\p{L}{5,}s|[Ee]st(?:ás?|ão)|[dn]?es[ts][ea]s? (?:\\p{L}+ )?(?:noite|tarde|manhã|semana|mês|ano|fim|verão|inverno|vez|app|aplicativo|música|filme|vídeo|foto|imagem|janela|botão)|uma? (?:\\p{L}+ )?(?:texto|frase)|autor d[eoa]|(?:perto|longe) daqui|tempo .*aqui",
    explain:
      "explic|resum(?!e (?:the|my|that|it)(?!\\p{L}))|signific|quer dizer|le (?:isto|isso|este|esse)|leia|trata",
    reword: "traduz|corrig|corrij|reescrev|reformul",
    question: "^(?:o que|que|quem|qual|quais|como|quant\\p{L}*|quando|onde|por que|ha|tem)",
    folder: "(?:[dn]?a|[dn]?a minha|minha|essa) [Pp]asta (?:d[aoe]s? )?NAME",
    documents:
      "(?:documentos|arquivos|ficheiros) (?:meus )?(?:voce |tu |eu )?(?:tens|tem|conhece|ve|pode|tenho)",
  },
};
