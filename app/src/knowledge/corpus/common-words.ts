/**
 * NAME     common-words: capitalised words that are no names
 * PURPOSE  A recogniser needs help with names and acronyms, not with the first words of sentences.
 * SCOPE    Exports COMMON_CAPITALISED and COMMON_ACRONYMS, for terms.ts.
 */
export const COMMON_CAPITALISED: ReadonlySet<string> = new Set(
  (
    "About Above Across Add After Again Against All Almost Already Also Although Always Among And Another Answer Any " +
    "Appendix Apply April Are Around Ask Assume August Based Because Become Before Begin Being Below Best Better " +
    "Between Both Bring But Call Can Cannot Change Chapter Check Choose Click Close Common Compare Complete Consider " +
    "Contents Continue Copy Could Create Current Data Date Day December Default Delete Description Details Did " +
    "Different Does Done Double Down Due During Each Earlier Early Edit Either Else Empty End Enter Error Even Every " +
    "Everyone Everything Example Examples Except February Few Figure File Files Final Finally Find First Follow " +
    "Following For Four Friday From Full Further General Get Give Given Good Great Group Had Has Have Hello Help Her " +
    "Here High His How However Ideally Important Include Including Indeed Information Input Instead Into Introduction " +
    "Its Item January July June Just Keep Know Known Large Last Later Least Let Like Line List Local Long Look Made " +
    "Main Make Many March May Maybe Meanwhile Might Monday More Moreover Most Move Much Must Name Need Never " +
    "Nevertheless New Next Nobody None Normal Note Notes Nothing November Now Number October Often Old Once One Only " +
    "Open Option Options Optional Other Others Otherwise Our Out Output Over Overview Page Part People Perhaps Person " +
    "Place Please Point Possible Press Previous Problem Question Questions Read Really Reason Recent References " +
    "Remember Remove Replace Required Result Results Return Right Run Same Saturday Save Second Section See Select " +
    "Send September Set Several She Should Show Simply Since Size Small Some Someone Something Sometimes Soon Start " +
    "Step Steps Still Stop Such Summary Sunday Sure Table Take Tell Than Thank Thanks That The Their Them Then There " +
    "Therefore These They Thing Things Think This Those Though Three Through Thursday Thus Time Title Today Together " +
    "Tomorrow Too Total Towards Try Tuesday Turn Two Type Under Unless Until Update Upon Use Used User Users Using " +
    "Usually Value Values Version Very View Wait Want Warning Was Wednesday Week Well Were What When Where Whether " +
    "Which While Who Whole Why Will With Within Without Work Would Write Year Yes Yesterday Yet You Your"
  ).split(" "),
);

export const COMMON_ACRONYMS: ReadonlySet<string> = new Set(
  (
    "ALL AM AN AND ANY ARE AS ASAP AT BE BUT BY CAN DO DONE ETC FAQ FOR FROM GET GO HAS HAVE HE HOW IF IN IS IT ITS " +
    "MAY MORE MUST NEVER NEW NO NONE NOT NOTE NOW OF OFF OK ON ONE ONLY OR OUR OUT PLEASE PM SEE SHALL SHOULD SO STOP " +
    "THE THEN THIS TO TODO TWO UP US USE WAS WE WHAT WHEN WILL WITH YES YOU YOUR II III IV VI VII VIII IX XI XII XIII " +
    "XIV XV XVI XX"
  ).split(" "),
);
