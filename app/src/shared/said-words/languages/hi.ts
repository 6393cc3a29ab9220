import type { Language, SmallWords } from "./language.ts";

/** Most of the Hindi that is written in Roman letters is read by `said-words`. */
export const hi: SmallWords & Partial<Language> = {
  yes: "हाँ|हां|जी|जी हाँ|हाँ जी|करो|कर दो|कर दीजिए|अच्छा करो|अच्छा कर दो|बिल्कुल|बिलकुल|ज़रूर|बिल्कुल सही|सही है|हाँ सही है|हो जाने दो|haan|haan ji|ji haan|हाँ मंज़ूर है|मंज़ूर है|haa ji|kar do bhai|कर दो भाई|yes kar do",
  no: "नहीं|नही|जी नहीं|नहीं जी|नहीं चाहिए|अभी नहीं|रहने दो|रहने दीजिए|मत|theek nahi|ठीक नहीं|ठीक नहीं है|mat karo|rehne do|abhi nahi|baad mein|nahi|na karo|na kijiye|na karna|na bhejo|na bhejna|na bhejiye|ye galat hai|galat hai|galat|ye wala nahi|chhod do|nahi chahiye|kuch nahi chahiye|kuch nahi|jaane do|bahut der ho gayi|der ho gayi|ise chhod do|rahne do|yeh mat karo|ye mat karo|मत कीजिए|mat kijiye|ज़रूरत नहीं|ज़रूरत नहीं है|कोई ज़रूरत नहीं|कभी नहीं|सही नहीं|सही नहीं है|सोचने दो|zaroorat nahi|zaroorat nahi hai|koi zaroorat nahi|kabhi nahi|sahi nahi|sahi nahi hai|sochne do|theek nahi hai|chhodo|छोड़ो|kal bhejenge|कल भेजेंगे|thoda ruko|ek minute ruko|एक मिनट रुको|pehle mujhe padhne do|pehle padhne do|pehle check karne do|pehle mujhe dekhne do|पहले मुझे पढ़ने दो|पहले मुझे देखने दो|main khud bhejunga|main khud bhej dunga|main khud kar lunga|main khud karunga|मैं खुद भेजूंगा|मैं खुद करूँगा|galat address|ye galat address hai|galat aadmi hai|यह गलत पता है|यह गलत है|mujhe nahi chahiye|lekin abhi nahi|par abhi nahi|लेकिन अभी नहीं|पर अभी नहीं|ise nahi|isko nahi|nahi bhejna hai|bhejna nahi hai|नहीं भेजना है|भेजना नहीं है|mat karna|aisa mat karo|aise mat karo|aisa mat karna|haan ruko|हाँ रुको",
  later: "बाद में|फिर कभी|बाद में करना|बाद में भेजना|abhi nahi|baad mein",
  stop: "रुको|रुकिए|रुक जाओ|रुक जाइए|बंद करो|बंद कर दो|बस|बस करो|रोको|रोक दो|रुक भी जाओ|छोड़ो ये सब|काम छोड़ दो|छोड़ दो ये|हाथ हटाओ|band karo|band kar do|ruko|ruk jao|band karo na|ruko na|stop karo na|bas karo na|rok do na|band kar do na|cancel karo|cancel kar do|cancel|कैंसल|कैंसल करो|कैंसल कर दो|ye band karo|ise band karo|isko band karo|isko roko|ise roko|ye stop karo|turant band karo|likhna band karo|roko|ruk|rok|rukiye|rokiye|band|bas|ruk jaiye|bas ab|ab bas|abhi ruko|bus stop karo|bas stop karo|stop karo",
  wait: "ठहरो|एक मिनट|एक मिनट रुको|ज़रा रुको",
  goOn: "जारी रखो|जारी रखिए|जारी रखें|चलते रहो|करते रहो|चालू रखो|कंटिन्यू करो|कंटिन्यू|आगे बढ़ो|आगे बढ़िए|चलने दो|पूरा करो|फिर से करो|फिर से कोशिश करो|दोबारा कोशिश करो|काम जारी रखो|करते जाओ|ट्राई करो|फिर से ट्राई करो|दोबारा ट्राई करो|एक बार और ट्राई करो|एक बार और कोशिश करो|करते रहिए|जारी रखिएगा|चलते रहिए|काम पूरा करो|पूरा कर दो|काम करते रहो|आप जारी रखिए|आप जारी रखो|जारी रखना|शुरू रखो|लगे रहो|रुको मत|रुकना मत|मत रुको|एक बार फिर कोशिश करो|एक बार फिर|फिर कोशिश करो|फिर से कोशिश कीजिए|आप आगे बढ़िए|आप आगे बढ़ो|काम आगे बढ़ाओ|आगे का काम करो|बाकी काम पूरा करो|काम शुरू रखो|फिर शुरू करो|वहीं से शुरू करो|वहीं से जारी रखो|काम पर वापस लगो|वापस काम पर लगो|जो कर रहे थे वो करो|जो कर रहे थे करते रहो|इसे पूरा करो|आगे बढ़ते रहो|aage badhte raho|karte raho|jaari rakho|jaari rakhna|chalne do|mat ruko|rukna mat|ruko mat|band mat karo|बंद मत करो|इसे बंद मत करो|mat roko|mat isko roko|isko mat roko|ise mat roko|jaari rakho na|chalu rakho na|dobara karo|phir se karo|ek baar aur karo|phir se koshish karo|dobara koshish karo|karo ab|chalu rakho|pura karo|continue karo|continue kar do|continue kijiye|try karo|phir se try karo|dobara try karo|ek baar aur try karo|phir se koshish kijiye|dobara koshish kijiye|resume karo|ise band mat karo|isko band mat karo",
  next: "आगे|अगला|अगला कदम|अगला स्टेप|आगे बढ़ो|आगे बढ़िए|आगे चलो|आगे बताओ|फिर|इसके बाद|अब क्या|अब क्या करूँ|आगे क्या|फिर क्या|अगला बताओ|अगला दिखाओ|आगे क्या करूँ|और फिर|अगला स्टेप क्या है|अगला कदम क्या है|अगला कदम बताओ|अगला स्टेप बताओ|आगे क्या करना है|अब क्या करना है|अब क्या करूं|आगे क्या है|आगे बताइए|चलो आगे|आगे चलिए|अगले पर चलो|अगले स्टेप पर चलो|अगला वाला|फिर क्या करूँ|इसके बाद क्या|उसके बाद|बताओ आगे|agla|agla step|agla kadam|aage|aage badho|aage chalo|aage kya|ab kya|ab kya karu|ab kya karna hai|phir kya|uske baad|iske baad|अगला स्टेप दिखाओ|अगला स्टेप दिखाइए|अगला कदम दिखाओ|अब बताओ|अब बताइए|फिर आगे|आगे दिखाओ|आगे दिखाइए|अब कौन सा|अब क्या दबाऊँ|कौन सा बटन|अब कहाँ|aage batao|aage dikhao|agla batao|agla dikhao|ab batao|phir aage|chalo agla|chalo aage|aur phir|ab aage|अब मैं क्या करूँ|अब मैं क्या करूं|उसके बाद क्या|अगला क्या है|अगला कौन सा है|चलो आगे बढ़ें|आगे बढ़ें|आगे बढ़ते हैं|agla kya hai|aage badhein|uske baad kya|ab main kya karu",
  back: "पीछे|पिछला|वापस|वापस जाओ|पीछे जाओ|पिछला कदम|पिछला स्टेप|wapas jao|wapas chalo|pichla|pichla step|pichle step par jao|पिछले स्टेप पर जाओ|एक कदम पीछे|वापस चलो|पीछे चलो",
  skip: "छोड़ो|इसे छोड़ो|छोड़ दो|इसे छोड़ दो|स्किप करो",
  repeat:
    "फिर से|फिर से बोलो|फिर से बताओ|फिर से दिखाओ|दोबारा|दोबारा बताओ|एक बार और|phir se bolo|phir se batao|phir se dikhao|ek baar aur|dobara batao|dobara dikhao|दोबारा दिखाओ|फिर बताओ|फिर से बताइए",
  done: "हो गया|हो गया है|कर लिया|कर दिया|तैयार|तैयार हूँ|मैं तैयार हूँ|मैंने कर लिया|मैंने कर दिया|क्लिक कर दिया|क्लिक किया|मैंने क्लिक किया|दबा दिया|खोल दिया|खुल गया|मिल गया|हो चुका|कर चुका|बन गया|सब हो गया|लॉगिन कर लिया|ho gaya|ho gaya hai|kar diya|kar liya|maine kar liya|maine kar diya|click kar diya|daba diya|khol diya|mil gaya|देख लिया|चुन लिया|चुना|लिख दिया|भर दिया|डाल दिया|समझ गया|समझ गई|दिख गया|आ गया|dekh liya|chun liya|likh diya|samajh gaya|mil gaya hai|khul gaya|कर लिया है|कर दिया है|दबा दिया है|क्लिक कर दिया है|हो भी गया|kar liya hai|kar diya hai|ho gaya ji",
  ok: "ठीक|ठीक है|ओके|ok|okay|theek he|thik he",
  thanks: "शुक्रिया|धन्यवाद|थैंक यू",
  around: "कृपया|प्लीज़|अब|ज़रा|आप|मैंने|turant|तुरंत|please",
  hesitation:
    "अरे|तो|उम्म|भाई|bhai|yaar|यार|चलो|अभी|abhi|chalo|अच्छा|फिर भी|koi baat nahi|chinta mat karo|koi dikkat nahi",
  work: "काम|ये काम|यह काम|ये|यह|सब|सब कुछ|इसे|लिखना|क्लिक करना|टाइप करना|ये सब|वो|वह|इसको|sab|kaam|ye|isko",
  doing: "",
  hangUp: "सुनना बंद करो|सुनना बंद कर दो",
  send: "भेज दो|भेजो|भेजिए|भेज दीजिए|भेज देना|भेज ही दो|भेजना|भेज दीजिएगा|bhej do|bhejo|bhejiye|bhej dijiye|bhej dena|bhejna|send kar do|send karo|send kar dijiye|send kijiye|सेंड कर दो|सेंड करो|jaldi bhej do|bhej do na|bhejo na|bhej sakte ho|bhej sakte hain|भेज सकते हो|भेज सकते हैं|bhej do bhai|bhej do yaar|भेज दो भाई|bhej|yes bhej do|sure bhej do",
  delete:
    "मिटा दो|मिटाओ|हटा दो|हटाओ|डिलीट करो|डिलीट कर दो|mita do|hata do|delete karo|delete kar do|डिलीट|delete",
  buy: "खरीद लो|खरीदो|खरीद दो|खरीद लीजिए|ऑर्डर करो|ऑर्डर कर दो|पे करो|पे कर दो|बुक करो|बुक कर दो|kharid lo|kharido|kharid lijiye|order karo|order kar do|pay karo|pay kar do|book karo|book kar do",
  open: "खोलो|खोल दो|खोलिए|खोल दीजिए|kholo|khol do|kholiye|khol dijiye|kholna|खोलना",
  start:
    "शुरू करो|शुरू कर दो|शुरू कीजिए|चलाओ|चला दो|shuru karo|shuru kar do|chala do|shuru|शुरू|shuru karna|chalu karo|शुरू करना",
  type: "क्लिक|click|टाइप|type|दबाओ|dabao|likho",
  it: "इसे|इसको|ये|यही|ऐसे ही|मैसेज|मेल|ईमेल|जवाब|फ़ाइल|फाइल|ise|isko|ye|mail|message|aise hi|email",
  to: "ko|को",
  not: "मत|नहीं|mat|nahi|nahin|kabhi mat|कभी मत",
  record: "transcribe karo|minutes lo|likhte jao|likhte raho|likhte rehna",
  tape: "record karo|record kar lo|record kar do|record kijiye|record karna|record karte raho|record|likho|likh lo|likhna|likhiye|likhte jao|note karo|note kar lo|transcribe karo|रिकॉर्ड|रिकॉर्ड करो|रिकॉर्ड कर लो|रिकॉर्ड कर दो|रिकॉर्ड करना",
  take: "lo|le lo|lijiye|lena|lete raho|banao|bana lo|bana do|banaiye|likho|likh lo|likhiye|rakho|shuru karo|shuru kar do|chalu karo|lena shuru karo|le sakte ho|le sakte hain|le sakte hai|banana shuru karo|on karo|chahiye",
  notes: "notes|नोट्स|minutes|recording|रिकॉर्डिंग|transcript|transcription|notetaker|action items",
  off: "band karo|band kar do|roko|rok do|khatam karo|off karo|lena band karo|मत लो|chhodo|nahi chahiye|khatam|rokna|band",
  call: "meeting|मीटिंग|call|कॉल|class|क्लास|lecture|interview|session|baat|baatcheet|charcha|webinar|talk|jo bol rahe hain|jo bol rahe hain wo|jo bola jaye|jo bola jaye wo|jo bhi bola jaye|jo bhi baat ho rahi hai|jo baat ho rahi hai|jo ho raha hai|jo keh rahe hain|jo kaha jaye",
  of: "ke|ki|ko|ka|is|iss|hamari|meri|mere|mere liye|hamare liye|mujhe|humein|hum|kya aap|kya tum|aap|ab|abhi se|wo|woh|sab|zoom|ज़ूम|teams|team|video|phone|client|sales|इस|please|kripya|ye|ise|isko|jo|bola jaye",
  over: "meeting khatam|meeting khatam ho gayi|call khatam|call khatam ho gayi|client call khatam ho gayi|class khatam|class khatam ho gayi|aaj ke liye itna hi|bas itna hi|itna hi|ise band karo|isko band karo|isko roko|ise roko|ye stop karo|ye band karo",
  text: {
    selected: "चयन|चुने हुए|चुना हुआ|चयनित|मैंने चुन\\S*|सेलेक्ट",
    points:
      "यहाँ|सारांश क्या|इस(?:का|की|के|को|में|से|पर)?|इसे|यह|ये|(?:वाक्य|पैराग्राफ|टेक्स्ट|लेखक)|कॉमा|यहाँ क्या|yahan kya|अनुवाद करो|वर्तनी|यहाँ मुझ|सारांश दो$|मुख्य बात\\S*|यहाँ (?:\\S+ )?(?:लिखा|तर्क)|i(?:ska|saka|ski|sko|se|sme|smein|sse)|y(?:e|eh|ah)",
    other:
      "यहाँ (?:पास|से|के पास|आसपास)|(?:यह|ये|इस) (?:हफ्ते|हफ़्ते|महीने|साल|बार|समय|वक्त|शहर|शाम|गाना|फिल्म|वीडियो)|एक (?:वाक्य|पैराग्राफ)",
    explain: "मतलब|अर्थ|समझा|सारांश|संक्षेप|पढ़|matlab|arth|samjha",
    reword: "अनुवाद|सुधार|anuvad|sudhar",
    question: "क्या|कौन|कितन\\S*|कब|कहाँ|कैसे|क्यों|किस",
    folder: "(\\S+) (?:वाले )?(?:फ़ोल्डर|फोल्डर)",
    documents: "(?:तुम्हारे|आपके|मेरे) पास (?:\\S+ )*(?:दस्तावेज|डॉक्यूमेंट|फाइल)",
    whole: "सारांश|संक्षेप|कुल|तुलना|मुख्य बात|saransh",
    says: "लिखा|कहत|अनुसार|मुताबिक|समझा|likha",
    my: "मेर[ाीे]|हमार[ाीे]|mer[aei]",
    another: "इस|यह|ये|yeh?",
  },
};
