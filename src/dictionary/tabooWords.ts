/**
 * Kept out of the frequency table, since the vocabulary test may show any word of it. Fingerprints of books
 * hold the table's digest, so these must stay as they are.
 */
export const SWEAR_WORDS = new Set(
  `asshole bastard bitch cock cunt dick fag faggot fuck fucker fucking nigger pussy shit slut tit tits
  whore`.split(/\s+/),
)

/** Only offered to somebody who has typed them, but for one letter. */
export const TABOO_WORDS = new Set([
  ...SWEAR_WORDS,
  ...`anal anus arse arsehole bitching bitchy blowjob boner boob brothel bugger bullshit
  bullshitter chickenshit clitoris cocksucker coitus condom copulate cum dickhead dildo dipshit
  dogshit ejaculate ejaculation erection erotic erotica eroticism faeces fart feces fuckin
  fuckup genital genitalia genitals hooker horny horseshit incest incestuous masturbate
  masturbation masturbator motherfucker motherfucking nipple orgasm orgasmic orgy panties penial penile
  penis phallic phallus piss pissing ponce poop porn porno pornographer pornographic pornography
  prostitute prostituted prostitution pubic rape raped raper raping rapist scrotum semen shite shithead shithole
  shithouse shitless shitlist shitter shitty sexting sluttish slutty sodomise sodomite sodomize sodomy
  sperm stripper testicle titty turd vagina vaginal vulva wank wanker whoredom whorehouse
  whoreson`.split(/\s+/),
])
