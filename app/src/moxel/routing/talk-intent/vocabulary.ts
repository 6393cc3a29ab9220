/**
 * NAME     vocabulary: the nouns and verbs that several rule families read
 * PURPOSE  One list each for controls, apps, school subjects and figures, so that the families agree.
 * SCOPE    Word classes over normalised text; no rules
 */
import { anyOf, holds } from "#main/shared/patterns.ts";

export const CONTROL = anyOf`(?:button|icon|menu|tab|toolbar|sidebar|panel|pane|slider|toggle|checkbox
  |check box|dropdown|drop down|field|option|setting|control|tool|link|bar|ribbon|dialog|cursor|arrow
  |inspector|timeline|dock|symbol)s?|(?:search|text) box|preferences`;

export const APP_NAME = anyOf`safari|chrome|firefox|edge|finder|explorer|mail|gmail|outlook|slack|teams
  |zoom|discord|whatsapp|telegram|messages|notes|notion|reminders|calendar|photos|spotify|youtube|netflix
  |amazon|ebay|flipkart|google|maps|twitter|instagram|facebook|linkedin|reddit|github|wikipedia|excel|word
  |powerpoint|pages|numbers|keynote|sheets|docs|figma|canva|photoshop|premiere|final cut|imovie|terminal
  |vs ?code|xcode|settings|preview|textedit|dropbox`;

/** Something that exists only on a computer. */
export const COMPUTER_WORD_RE = holds`${CONTROL}|(?:in|on|with|using|use) ${APP_NAME}|mac|macbook|pc|windows
  |computer|laptop|desktop|browser|wi ?fi|bluetooth|dark mode|full ?screen|bold|italic|pdf|csv|vlookup
  |(?:app|file|folder|screen|screenshot|window|website|password|account|e ?mail|spreadsheet|document|slide
  |presentation|chart|column|row|font|layer|video|clip|photo|image|playlist|pivot table|formula|shortcut
  |bookmark|notification|printer|header|footer|margin|page number|signature|invoice|template)s?`;

export const TASK_VERB_RE = holds`add|insert|attach|create|delete|remove|erase|open|close|quit|save|export
  |import|print|share|send|forward|reply|upload|download|install|uninstall|update|rename|move|copy|paste
  |duplicate|undo|redo|select|highlight|underline|format|align|cent(?:er|re)|indent|resize|crop|rotate|flip
  |trim|split|merge|edit|blur|mask|animate|render|record|sort|filter|freeze|group|hide|unhide|pin|mute
  |unmute|change|customi[sz]e|configure|enable|disable|set up|setup|reset|restore|recover|sync|connect|pair
  |back up|compress|zip|unzip|convert|embed|schedule|publish|submit|archive|block|unsubscribe|zoom|clear
  |empty|screenshot|(?:turn|switch) (?:[^ ]+ ){0,3}?(?:on|off)|(?:log|sign) (?:in|out|up)|commit|use this
  |do (?:this|that|it)|start a new|put an?|get rid of|make (?:this|it|the text)|(?:see|view|find|check|access) (?:my|the) (?:history|version)`;

/** Task verbs have everyday objects too: nobody changes a tire at an app's controls. */
export const OFF_SCREEN_RE = holds`(?:tire|tyre|stain|bulb|diaper|nappy|jar|bottle|door|wall|car|bike|egg|onion|coconut|mango|plant|dog|cat
  |puppy|piano|tick|cup|mile|pound|ounce|dollar|gram|baby|kid|friend|relationship|habit|career|muscle|beard|nail|wart
  |headache|tap|pipe|valve|boiler|toilet|drain|splinter|wound|fuse|sink|hose|wardrobe|sofa
  |hedge|lawn|garden|tree|crop|cake|parcel|flower|zipper|carpet|curtain|oven|fridge|freezer|washing machine|feeling|restaurant|school|choir)s?|soup|sinuses|diet|rubbish
  |garbage|fabric|(?:nail|shoe) polish|break ?up|(?:a|my) (?:cold|cough|fever)|sleep schedule|cheekbones|oil|money|weight|hair|stress|life|mind|wine|meat|chicken|bread|rice|paint|mou?ld
  |rust|celsius|fahrenheit|business|abroad|hiccups|(?:fruit )?flies|ants|mice|lice|wasps|(?:blood|tyre|tire|water) pressure
  |cholesterol|credit score|heart|gum|smells?`;

/** Words that keep an ask a lesson, whatever its verb. */
export const LESSON_RE = holds`why|solve|solving|prove|derive|simplify|factori[sz]e|differentiate|integrate
  |(?:triangle|equation|fraction|theorem|derivative|integral|polynomial|logarithm|quadratic|exponent)s?
  |this (?:problem|question|sum|proof(?! of))|hypotenuse|algebra|geometry|calculus|trigonometry|long division|square root|(?:area|perimeter|volume) of`;

const SUBJECT = anyOf`maths?|mathematics|arithmetic|multiplication|division|subtraction
  |probability|statistics|percentages?|decimals|ratios|matri(?:x|ces)|vectors|prime numbers?|pythagor[^ ]+
  |sine|cosine|physics|gravity|relativity|quantum|momentum|velocity|acceleration|friction|electricity
  |magnet(?:s|ism)|circuits?|thermodynamics|entropy|refraction|black holes?|solar system|eclipses?|orbits?
  |tides|seasons|rainbows?|sky|chemistry|atoms?|molecules?|electrons?|(?:ionic|covalent) bonds?|biology
  |photosynthesis|respiration|mitosis|meiosis|osmosis|evolution|genetics|dna|enzymes?|neurons?|digestion
  |immune system|ecosystems?|(?:water|carbon|nitrogen|krebs) cycle|plate tectonics|volcano(?:es)?
  |earthquakes?|greenhouse effect|geography|economics|inflation|supply and demand|compound interest
  |revolution|world war|cold war|grammar|tenses?|recursion|algorithms?|binary search|big o|linked lists?
  |neural networks?|machine learning|${LESSON_RE.source}(?<!why)`;
/** "Electricity bill" and "biology lecture" name no subject to be taught. */
export const SUBJECT_WORD_RE = holds`${SUBJECT}(?! (?:bills?|meters?|prices?|company|contract|provider|exams?|lectures?|class(?:es)?|seminar|teachers?
  |professor|grades?|courses?|notes)(?: |$))`;

export const DRAW_FIGURE_RE = holds`(?:diagram|graph|figure|triangle|rectangle|polygon|hexagon|pentagon
  |parabola|angle|cylinder|cone|sphere|flow ?chart|atom|molecule|lung|kidney|neuron)s?|axis|axes|heart|brain
  |skeleton|number line|(?:an?|unit) (?:circle|square)|(?:plant|animal) cell`;

export const LANGUAGE = anyOf`english|hindi|hinglish|spanish|french|german|italian|portuguese|japanese
  |chinese|korean|arabic|russian|tamil|telugu|bengali|marathi|gujarati|punjabi|urdu|kannada|malayalam`;

export const COLOUR = anyOf`red|green|blue|yellow|orange|purple|pink|black|white|gr[ae]y|brown`;
