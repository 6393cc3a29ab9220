import type { Language } from "./language.ts";

export const pt: Language = {
  yes: "sim|sim sim|sim claro|claro|claro que sim|com certeza|certeza|pode|pode sim|podes|pode ser|pode fazer|podes fazer|isso|isso mesmo|tá bom|tá certo|está bem|está certo|tudo bem|vai|vai em frente|vá em frente|vai lá|bora|beleza|faz|faça|faz isso|faça isso|pode ir|pode mandar ver|manda ver|manda bala|de acordo|concordo|combinado|por favor sim|absolutamente|lógico|óbvio|exato|exatamente|correto|certo|confirmo|confirmado|quero|quero sim|aceito|por que não|porque não|como não|força|okay faz",
  no: "não|nao|não não|que nada|de jeito nenhum|de maneira nenhuma|nem pensar|agora não|hoje não|melhor não|é melhor não|claro que não|nunca|jamais|não faça|não faz|não faça isso|não faças isso|não quero|não precisa|não é preciso|não é necessário|não há necessidade|nada|nada mais|mais nada|nenhuma|deixa|deixa pra lá|deixa para lá|deixe pra lá|deixa assim|deixa estar|deixe|deixa quieto|esquece|esqueça|esquece isso|prefiro que não|prefiro não|mudei de ideia|eu faço|eu mesmo faço|eu mesma faço|deixa comigo|deixa que eu faço|está errado|tá errado|assim não|isso não",
  later:
    "mais tarde|depois|talvez depois|talvez mais tarde|amanhã|ainda não|outra hora|outro dia|noutra altura|daqui a pouco|hoje à noite|logo",
  stop: "para|pare|parar|pára|para aí|pare aí|parou|chega|já chega|basta|cancela|cancele|cancelar|interrompe|interrompa|interromper|aborta|suficiente|é suficiente|stop|alto|encerra|termina",
  wait: "espera|espere|espera aí|espere aí|espera um pouco|peraí|um momento|só um momento|um minuto|um segundo|só um segundo|um instante|calma|calma aí|aguarda|aguarde|solta",
  goOn: "continua|continue|continuar|pode continuar|podes continuar|segue|siga|segue em frente|prossiga|prossegue|prosseguir|não para|não pare|não pares|retoma|retome|tenta de novo|tente de novo|tenta outra vez|tente novamente|tenta novamente|termina isso|termine",
  next: "próximo|próxima|o próximo|a próxima|próximo passo|o próximo passo|próxima etapa|a próxima etapa|seguinte|passo seguinte|o seguinte|avançar|avança|avance|adiante|continua|continue|segue|e agora|e depois|e aí|agora o quê|o que vem depois|vamos para o próximo|passa para o próximo",
  back: "voltar|volta|volte|volta atrás|para trás|pra trás|anterior|o anterior|passo anterior|o passo anterior|etapa anterior|um passo atrás|volta um passo",
  skip: "pular|pula|pule|pula isso|pula esse|pula esse passo|pula essa etapa|pule essa etapa|saltar|salta|salta este passo|passa|ignora|ignore",
  repeat:
    "repete|repita|repetir|repete isso|de novo|outra vez|mais uma vez|novamente|mostra de novo|mostre de novo|mostra outra vez|fala de novo|diz outra vez",
  done: "pronto|pronta|feito|já fiz|eu já fiz|fiz|já está|tá feito|está feito|terminei|já terminei|acabei|concluído|estou pronto|estou pronta|tô pronto|tô pronta|consegui|tá bom|está bem|beleza|certo|entendi|tudo bem",
  ok: "ok|okay|oquei",
  thanks: "obrigado|obrigada|muito obrigado|muito obrigada|valeu|brigado|brigada|agradeço",
  around:
    "por favor|por gentileza|faz favor|se faz favor|agora|agora mesmo|já|moxel|pode|podes|poderia|podias|você pode|me|pra mim|para mim|nos|pra nós|só|apenas|rapidinho|a",
  hesitation: "então|bom|bem|né|ah|eh|hum|hã",
  work: "a tarefa|essa tarefa|esta tarefa|o trabalho|esse trabalho|este trabalho|tudo|com isso|isso|isto|com tudo|o que está fazendo|a operação",
  doing: "de",
  fine: "perfeito|ótimo|óptimo|excelente|maravilha|está ótimo|tá ótimo|está perfeito|tá perfeito|sem problema|sem problemas|não tem problema|não há problema|legal",
  not: "não|nao|nunca|jamais|sem|nenhum|nenhuma",
  it: "o|a|os|as|lo|la|lhe|isso|isto|ele|ela|eles|elas|tudo|o email|o e mail|a mensagem|a resposta|o arquivo|o ficheiro|a pasta|o texto|o aplicativo|assim|assim mesmo|do jeito que está",
  to: "a|à|ao|para|pra|pro|com",
  send: "envia|envie|envies|enviar|manda|mande|mandes|mandar|manda embora|responde|responda|responder",
  post: "publica|publique|publiques|publicar|posta|poste|postar|compartilha|compartilhe|compartilhar|partilha|partilhe|partilhar",
  delete:
    "apaga|apague|apagues|apagar|deleta|delete|deletar|exclui|exclua|excluir|elimina|elimine|eliminar|esvazia|esvazie|esvaziar|remove|remova|remover",
  save: "salva|salve|salvar|guarda|guarde|guardar|grava|grave|gravar|substitui|substitua|substituir|sobrescreve|sobrescreva|sobrescrever|troca|troque|trocar",
  buy: "compra|compre|comprar|encomenda|encomende|encomendar|pede|peça|pedir|paga|pague|pagar|reserva|reserve|reservar|marca|marque|marcar",
  open: "abre|abra|abrir",
  install: "instala|instale|instalar",
  start:
    "inicia|inicie|iniciar|começa|comece|começar|executa|execute|executar|arranca|arrancar|roda|rodar|liga|ligue|ligar|chama|chame|chamar",
  allow:
    "permite|permita|permitir|aceita|aceite|aceitar|autoriza|autorize|autorizar|deixa|libera|liberar|assina|assine|assinar",
  type: "escreve|escreva|escrever|digita|digite|digitar|cola|cole|colar|clica|clique|clicar|aperta|aperte|apertar|carrega|pressiona|pressione",
  record:
    "transcreve|transcreva|transcrever|anota o que for dito|anote o que for dito|anota tudo o que for dito|anote tudo o que for dito|anota o que se diz|anota tudo o que se diz|anota o que a gente fala|escreve o que for dito|faz a ata|faça a ata",
  tape: "grava|grave|gravar|graves|gravando|anota|anote|anotar|registra|registre|regista",
  take: "toma|tome|tomar|tomando|faz|faça|fazer|fazendo|tira|tire|tirar|começa|começa a|comece|comece a|começar|começar a|inicia|inicie|iniciar|liga|ligue|ligar|ativa|ative|ativar|vai",
  notes: "notas|anotações|nota|apontamentos|gravação|transcrição",
  off: "encerra|encerre|encerrar|desliga|desligue|desligar|termina|termine|terminar|finaliza|finalize|finalizar|acaba|acaba com|pausa|pause|pausar|desativa|desative|fim",
  call: "reunião|ligação|chamada|conversa|aula|videochamada|conferência|entrevista|sessão|palestra",
  of: "a|o|as|os|umas|uns|esta|essa|este|esse|isto|isso|nossa|de|da|do|na|no|em|nessa|nesta|durante|sobre|aqui|tudo|que",
  endings: "lo|la|los|las|me",
};
