const words = (text: string) => new Set(text.split(/\s+/))

/** Abbreviations that a name or number usually follows; "etc." and its like can end a sentence. */
export const NON_TERMINAL_ABBREVIATIONS = words(
  `mr mrs ms dr prof capt lt cmdr col gen maj sgt rev hon gov pres sen rep st mt no
  nos fig vol pp op ed eds univ dept ave blvd rd sq twp jr sr esq`,
)

/** Words that open a sentence even behind an abbreviation. */
export const SENTENCE_STARTERS = words(
  `the a an he she it they we i you this that these those there then however therefore but and so
  yet thus later now yes no my his her their our what why how who whom whose where when if after
  before although though unless until while because since as here suddenly meanwhile still also
  perhaps maybe unfortunately finally first second next last one once nevertheless moreover
  furthermore instead otherwise hence indeed actually eventually recently`,
)
