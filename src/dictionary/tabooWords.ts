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
  ...`anal anus arse arsehole autoerotic autoeroticism autoerotism bitchery bitchiness bitching
  bitchy blowjob boner boob brothel bugger buggery bullshit bullshitter chickenshit clitoris
  cocksucker coitus condom copulate cum cyberporn dickhead diddly-shit dildo dipshit dogshit
  ejaculate ejaculation ejaculator ejaculatory erection erotic erotica erotically eroticism
  eroticize eroticized erotism faeces faggoting faggy fart feces fucked-up fuckin fuckup genital
  genitalia genitals homoerotic homoeroticism hooker horny horseshit incest incestuous
  incestuously masturbate masturbation masturbator masturbatory micropenis motherfucker
  motherfucking nipple orgasm orgasmic orgy panties penial penile penis phallic phallus piss
  piss-poor piss-up pissant pissed pisser pissing ponce poop porn porno pornographer pornographic
  pornographically pornography prostitute prostituted prostitution pubic rape raped raper raping
  rapist scrotum semen sexting shite shithead shithole shithouse shitless shitlist shitter shitty
  shitwork sluttish sluttishness slutty sodomise sodomist sodomite sodomize sodomy sperm stripper
  testicle titty turd vagina vaginal vulva wank wanker whoredom whorehouse whoremaster whoremonger
  whoreson`.split(/\s+/),
])
