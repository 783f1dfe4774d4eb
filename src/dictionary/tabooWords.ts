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
  ...`anal anus aphrodisia arse arsehole autoerotic autoeroticism autoerotism bawdyhouse big-ass
  bitchery bitchiness bitching bitchy blowjob boner boob boody bordello brothel bugger buggery
  bullshit bullshitter chickenshit clitoral clitoric clitoris cocksucker coital coition coitus
  cojones condom copulate cum cyberporn dickhead diddly-shit dildo dipshit dogshit doxie ejaculate
  ejaculation ejaculator ejaculatory erection erogenous erotic erotica erotically eroticism
  eroticize eroticized erotism faeces faggoting faggy fart feces fellate fellatio fellation
  fucked-up fuckin fuckup genital genitalia genitals homoerotic homoeroticism hooker horny
  horseshit incest incestuous incestuously jerk-off masturbate masturbation masturbator
  masturbatory micropenis motherfucker motherfucking nipple nookie nooky nudey onanism onanist
  orgasm orgasmic orgy outercourse paederast panties pederast pederasty penial penile penis
  phallic phallus piss piss-poor piss-up pissant pissed pisser pissing ponce poop porn porno
  pornographer pornographic pornographically pornography priapic priapism prostitute prostituted
  prostitution pubic rape raped raper raping rapist satyriasis scrotum scumbag semen sex-starved
  sexploitation sexting shite shithead shithole shithouse shitless shitlist shitter shitty
  shitwork skippy sluttish sluttishness slutty sodomise sodomist sodomite sodomize sodomy sperm
  stripper testicle titty trollop turd twat vagina vaginal vulva wank wanker whoredom whorehouse
  whoremaster whoremonger whoreson`.split(/\s+/),
])
