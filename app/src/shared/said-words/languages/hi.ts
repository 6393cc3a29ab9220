import type { Language, SmallWords } from "./language.ts";

/** Most of the Hindi that is written in Roman letters is read by `said-words`. */
export const hi: SmallWords & Partial<Language> = {
  yes: "हाँ|जी|करो|बिल्कुल|ज़रूर|हो जाने दो|मंज़ूर है|haa ji|kar do bhai|yes|yeah|sure|yep|aage badho|kyun nahi|क्यों नहीं",
  no: "नहीं|जी नहीं|नहीं जी|नहीं चाहिए|रहने दो|मत|ठीक नहीं है|mat karo|baad mein|na karo|na bhejo|na bhejna|ye galat hai|galat hai|galat|ye wala nahi|chhod do|kuch nahi chahiye|kuch nahi|jaane do|bahut der ho gayi|der ho gayi|ise chhod do|yeh mat karo|ye mat karo|ज़रूरत नहीं|ज़रूरत नहीं है|कोई ज़रूरत नहीं|कभी नहीं|सही नहीं|सही नहीं है|सोचने दो|chhodo|kal bhejenge|thoda ruko|ek minute ruko|एक मिनट रुको|pehle mujhe padhne do|pehle padhne do|pehle check karne do|pehle mujhe dekhne do|main khud bhejunga|main khud bhej dunga|main khud kar lunga|main khud karunga|galat address|ye galat address hai|galat aadmi hai|यह गलत पता है|यह गलत है|mujhe nahi chahiye|lekin abhi nahi|par abhi nahi|ise nahi|isko nahi|nahi bhejna hai|bhejna nahi hai|aisa mat karo|aise mat karo|haan ruko|no|na na|ऐसे नहीं|आज नहीं|इतना ही",
  later: "बाद में|फिर कभी|बाद में करना|बाद में भेजना|शाम को|थोड़ी देर|थोड़ी देर बाद|थोड़ी देर में",
  stop: "रुको|रुक जाओ|बंद करो|बस|बस करो|रोको|रोक दो|रुक भी जाओ|छोड़ो ये सब|काम छोड़ दो|छोड़ दो ये|हाथ हटाओ|band karo na|ruko na|stop karo na|bas karo na|rok do na|cancel karo|cancel|कैंसल|कैंसल करो|ye band karo|ise band karo|isko band karo|isko roko|ise roko|ye stop karo|ruk|rok|band|bus stop karo|बोलना बंद करो|स्टॉप|स्टॉप करो|हाथ मत लगाओ",
  wait: "ठहरो|एक मिनट|ज़रा रुको|wait|एक सेकंड|ek second|एक मिनट रुकना",
  goOn: "जारी रखो|जारी रखें|चलते रहो|करते रहो|चालू रखो|कंटिन्यू|आगे बढ़ो|चलने दो|पूरा करो|फिर से करो|फिर से कोशिश करो|दोबारा कोशिश करो|काम जारी रखो|करते जाओ|ट्राई करो|फिर से ट्राई करो|दोबारा ट्राई करो|एक बार और ट्राई करो|एक बार और कोशिश करो|जारी रखिएगा|काम पूरा करो|काम करते रहो|जारी रखना|शुरू रखो|लगे रहो|रुको मत|रुकना मत|मत रुको|एक बार फिर|फिर कोशिश करो|आप आगे बढ़िए|काम आगे बढ़ाओ|आगे का काम करो|बाकी काम पूरा करो|काम शुरू रखो|फिर शुरू करो|वहीं से शुरू करो|वहीं से जारी रखो|काम पर वापस लगो|वापस काम पर लगो|जो कर रहे थे वो करो|जो कर रहे थे करते रहो|आगे बढ़ते रहो|band mat karo|mat roko|mat isko roko|jaari rakho na|chalu rakho na|dobara karo|ek baar aur karo|karo ab|continue karo|try karo|phir se try karo|dobara try karo|ek baar aur try karo|resume karo|फिर से शुरू करो|stop mat karo|वापस शुरू करो|बाकी भी कर दो|आगे करो|थोड़ा और|bas thoda aur|ruk mat jao",
  next: "आगे|अगला|अगला कदम|अगला स्टेप|आगे बढ़ो|फिर|इसके बाद|अब क्या|अब क्या करूँ|आगे क्या|फिर क्या|आगे क्या करूँ|अगला स्टेप क्या है|अगला कदम क्या है|आगे क्या करना है|अब क्या करना है|आगे क्या है|अगला वाला|फिर क्या करूँ|इसके बाद क्या|उसके बाद|अब कौन सा|अब क्या दबाऊँ|कौन सा बटन|अब कहाँ|अब मैं क्या करूँ|उसके बाद क्या|अगला क्या है|अगला कौन सा है|आगे बढ़ें|आगे बढ़ते हैं|aage badhein|अब|नेक्स्ट|अब क्या करना होगा|आगे क्या होगा|अगला क्या|अब मुझे क्या करना है|उसके बाद क्या करूँ|और क्या करना है|नेक्स्ट स्टेप|आगे का बताओ|फिर क्या करना है|जाओ|चलो|दिखाओ|बताओ|बोलो|समझाओ|अगले स्टेप पर|अगले पर|अब कौन सा स्टेप है",
  back: "पीछे|पिछला|वापस|पिछला कदम|पिछला स्टेप|एक कदम पीछे|एक स्टेप पीछे|पिछले वाले पर जाओ|एक पीछे|पिछले स्टेप पर|पहले वाला दिखाओ|एक स्टेप वापस|पिछला वाला|वापस ले जाओ|पहले वाला स्टेप|पिछले पर",
  skip: "छोड़ो|इसे छोड़ो|छोड़ दो|इसे छोड़ दो|स्किप|skip karo",
  repeat:
    "फिर से|दोबारा|एक बार और|फिर बताओ|वापस से बताओ|एक बार फिर|समझ नहीं आया|समझ में नहीं आया|क्या|रिपीट करो|दुबारा बताओ|दुबारा दिखाओ|कहाँ|कहाँ है|धीरे बताओ|मुझे नहीं दिखा|क्या कहा|फिर दिखाओ|फिर से दिखाना|मुझे समझ नहीं आया|कहाँ क्लिक करना है|कहाँ पर|क्या बोला|धीरे से बताओ|जाओ|चलो|दिखाओ|बताओ|बोलो|समझाओ|क्या था",
  done: "हो गया|हो गया है|कर लिया|कर दिया|तैयार|तैयार हूँ|मैं तैयार हूँ|क्लिक कर दिया|क्लिक किया|दबा दिया|खोल दिया|खुल गया|मिल गया|हो चुका|कर चुका|बन गया|लॉगिन कर लिया|click kar diya|देख लिया|चुन लिया|चुना|लिख दिया|भर दिया|डाल दिया|समझ गया|समझ गई|दिख गया|आ गया|mil gaya hai|कर लिया है|कर दिया है|दबा दिया है|क्लिक कर दिया है|हो भी गया|खोल लिया|डन|बस हो गया|दिख रहा है|खुला है|पहले से खुला है|क्लिक कर लिया|लिख लिया|भर लिया|सेव कर दिया|सेव कर लिया|दबाया|खुल गया है|चालू कर दिया|बंद कर दिया|क्लिक हो गया|सेव हो गया",
  ok: "ठीक|ठीक है|ओके|ok|okay|theek he",
  thanks: "शुक्रिया|धन्यवाद|थैंक यू|thanks|thank you",
  around: "कृपया|प्लीज़|अब|ज़रा|आप|मैंने|turant|तुरंत|please",
  hesitation:
    "अरे|तो|उम्म|भाई|yaar|चलो|अभी|अच्छा|फिर भी|koi baat nahi|chinta mat karo|koi dikkat nahi|एक बार|थोड़ा|और",
  work: "काम|ये काम|यह काम|ये|यह|सब|सब कुछ|इसे|लिखना|क्लिक करना|टाइप करना|ये सब|वो|वह|इसको",
  doing: "",
  hangUp: "सुनना बंद करो",
  send: "भेज दो|भेजो|भेज ही दो|भेजना|send kar do|jaldi bhej do|bhej do na|bhejo na|bhej sakte ho|bhej sakte hain|bhej do bhai|bhej do yaar|bhej|submit karo|reply karo|सबमिट करो",
  delete: "मिटा दो|मिटाओ|हटा दो|हटाओ|डिलीट करो|delete karo|remove karo|उड़ा दो|हटाना",
  buy: "खरीद लो|खरीदो|खरीद दो|खरीद लीजिए|ऑर्डर करो|पे करो|बुक करो|order karo|pay karo|मंगवा दो|मंगा दो|मंगवा लो|मंगा लो",
  install: "इंस्टॉल करो|install karo|अपडेट कर दो",
  allow: "अनुमति है|अनुमति दो|allow karo|accept karo|sign karo|अलाउ करो|इजाज़त है|परमिशन है",
  save: "सेव करो|save karo|replace karo|रिप्लेस करो|बदल दो|ओवरराइट कर दो",
  post: "पोस्ट करो|शेयर करो|share karo",
  open: "खोलो|खोल दो|खोलिए|खोल दीजिए|kholo|khol do|kholiye|khol dijiye|kholna|खोलना|ओपन करो|ओपन कर दो|open karo|open kar do|खोल लो|खोल सकते हो|खोल सकते हैं",
  start:
    "शुरू करो|शुरू कर दो|शुरू कीजिए|चलाओ|चला दो|shuru karo|shuru kar do|chala do|shuru karna|chalu karo|शुरू करना|run karo|run kar do|start karo|start kar do|रन करो|स्टार्ट करो|चालू करो|चालू कर दो|chalao|काम शुरू करो",
  fine: "बढ़िया|perfect|परफेक्ट|सही है|बिल्कुल सही|kar sakte ho|kar sakte hain|बढ़िया है|ठीक लग रहा है|सब सही है|पक्का|कोई गलती नहीं|गलती नहीं है|कोई गलती नहीं है|महंगा नहीं है|कुछ नहीं बदलना",
  touch:
    "डिलीट|delete|क्लिक|click|टाइप|type|शुरू|सेव|save|सेंड|इंस्टॉल|install|ऑर्डर|order|रिप्लेस|replace|बदलो|छुओ|मैं|मुझे|मेरे|है|था|थी|ये|वो|पहले|भेजूँगा|भेज दूँगा|कर लूँगा|करूँगा|नाम|पता|आदमी|मैसेज|लिखा|कहा|बहुत|ज़्यादा|इतना|थोड़ा|एक बार|इसमें|कुछ|मन|पसंद|उसे|उसके लिए|इसके लिए|लग रहा|अच्छा|ही|तुम|इसकी|टाइम|पैसे|पड़ेगा|अपडेट|विंडो|माउस|वहाँ|दोनों|जगह|हूँ|रहा|रही|अभी|करेंगे|के लिए|ऐसा|call karo|कॉल|व्यक्ति|नंबर|ऐसे|देखेंगे|चाहता|चाहती|होना|बताऊँगा|बताऊँगी|लिए|करूँगी|भेजूँगी",
  refuse:
    "रखना है|महंगा|mehnga|mehenga|पढ़ने दो|पढ़ना|पढ़ लूँ|देखने दो|देखना|देख लूँ|खुद|अपने आप|पसंद नहीं आया|गलत|गलती|भूल जाओ|मन बदल लिया|ज़रूरत|काम के|रखो|रखना|बाकी है|बदलना|सोच रहा|सोच रही|नहीं चाहता|नहीं चाहती|संभाल कर|रद्द करो|ज़रूरत पड़ेगी|इरादा बदल दिया|पढ़ूँगा|देखूँगा",
  remark: "अरे हाँ|अच्छा है|मैंने पढ़ लिया|थोड़ा आगे बढ़ो",
  type: "click karo|type karo|क्लिक करो|टाइप करो|दबाओ|likho",
  it: "इसे|इसको|ये|यही|ऐसे ही|ise|isko|ye|aise hi|सब|sab|इन्हें|inhe|ये वाला|ye wala|ये सब|हमेशा के लिए|इनको|inko|इनकी|इसी तरह|ये स्टेप|इन सबको|सबको|इस स्टेप को|इस स्टेप|ये भी|सारी|सारे|स्टेप",
  mail: "मैसेज|मेल|ईमेल|जवाब|mail|message|email",
  file: "फ़ाइल|फ़ाइलें|file|files|पुरानी वाली|पुराना वाला|पुरानी फ़ाइल",
  app: "ऐप|app",
  to: "ko",
  not: "मत|नहीं|kabhi mat",
  record: "transcribe karo|minutes lo|likhte jao|likhte raho|likhte rehna",
  tape: "record karo|record karte raho|record|likho|likh lo|likhna|likhte jao|note karo|transcribe karo|रिकॉर्ड|रिकॉर्ड करो|record karenge|रिकॉर्ड करेंगे",
  take: "lo|le lo|lijiye|lena|lete raho|banao|bana lo|bana do|likho|likh lo|rakho|shuru karo|chalu karo|lena shuru karo|le sakte ho|le sakte hain|banana shuru karo|on karo|chahiye|स्टार्ट करो|बना सकते हैं|बना सकते हो|बनाना|लेंगे|लेना चालू करो",
  notes:
    "notes|नोट्स|minutes|recording|रिकॉर्डिंग|transcript|transcription|notetaker|action items|मिनट्स|नोट",
  off: "band karo|roko|rok do|khatam karo|off karo|lena band karo|मत लो|chhodo|nahi chahiye|khatam|rokna|band|ख़त्म करो",
  call: "meeting|call|कॉल|class|क्लास|lecture|interview|session|baat|baatcheet|charcha|webinar|talk|jo bol rahe hain|jo bol rahe hain wo|jo bola jaye|jo bola jaye wo|jo bhi bola jaye|jo bhi baat ho rahi hai|jo baat ho rahi hai|jo ho raha hai|jo keh rahe hain|jo kaha jaye",
  of: "ke|ki|ko|ka|is|hamari|meri|mere|mere liye|hamare liye|mujhe|humein|hum|kya aap|kya tum|aap|ab|abhi se|wo|woh|sab|zoom|teams|team|video|phone|client|sales|please|kripya|ye|ise|isko|jo|bola jaye|सब कुछ|अब से",
  over: "meeting khatam|meeting khatam ho gayi|call khatam|call khatam ho gayi|client call khatam ho gayi|class khatam|class khatam ho gayi|aaj ke liye itna hi|bas itna hi|itna hi|ise band karo|isko band karo|isko roko|ise roko|ye stop karo|ye band karo|मीटिंग खत्म|मीटिंग खत्म हो गई|कॉल खत्म|कॉल खत्म हो गई",
  text: {
    selected: "चयन|चुने हुए|चुना हुआ|चयनित|मैंने चुन\\S*|सेलेक्ट",
    points:
      "यहाँ|सारांश क्या|इस(?:का|की|के|को|में|से|पर)?|इसे|यह|ये|(?:वाक्य|पैराग्राफ|टेक्स्ट|लेखक)|कॉमा|यहाँ क्या|yahan kya|अनुवाद करो|वर्तनी|यहाँ मुझ|सारांश दो$|मुख्य बात\\S*|यहाँ (?:\\S+ )?(?:लिखा|तर्क)|i(?:ska|saka|ski|sko|se|sme|smein|sse)|y(?:e|eh|ah)",
    other:
      "यहाँ (?:पास|से|के पास|आसपास)|(?:यह|ये|इस) (?:हफ्ते|हफ़्ते|महीने|साल|बार|समय|वक्त|शहर|शाम|गाना|फिल्म|वीडियो)|एक (?:वाक्य|पैराग्राफ)",
    explain: "मतलब|अर्थ|समझा|सारांश|संक्षेप|पढ़|matlab|arth|samjha",
    reword: "अनुवाद|सुधार|anuvad|sudhar",
    otherwise: "mera matlab|मेरा मतलब|ki jagah|की जगह|ke bajay|के बजाय|नहीं (?:\\S+ ){1,2}को$",
    question: "क्या|कौन|कितन\\S*|कब|कहाँ|कैसे|क्यों|किस",
    folder: "(\\S+) (?:वाले )?(?:फ़ोल्डर|फोल्डर)",
    documents: "(?:तुम्हारे|आपके|मेरे) पास (?:\\S+ )*(?:दस्तावेज|डॉक्यूमेंट|फाइल)",
    whole: "सारांश|संक्षेप|कुल|तुलना|मुख्य बात|saransh",
    says: "लिखा|कहत|अनुसार|मुताबिक|समझा|likha",
    my: "मेर[ाीे]|हमार[ाीे]|mer[aei]",
    another: "इस|यह|ये|yeh?",
  },
};
