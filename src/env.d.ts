/**
 * Declares the types of the build's variables, which are all optional, so whoever reads one must
 * allow for its absence, and those of the lemmatizer module.
 */
interface ImportMetaEnv {
  readonly VANTREL_SERVER_ORIGIN?: string
  readonly VANTREL_FEATURE_APP_TOKEN?: string
  readonly VANTREL_SPEECH_APP_TOKEN?: string
  readonly VANTREL_AI_ENABLED?: string
  readonly VANTREL_SITE_ORIGIN?: string
  readonly VANTREL_ABOUT_DEVELOPER_NAME?: string
  readonly VANTREL_ABOUT_YEAR?: string
  readonly VANTREL_ABOUT_FILING_NUMBER?: string
  readonly VANTREL_FILING_LOOKUP_URL?: string
}

declare module 'wink-lemmatizer' {
  const lemmatizer: Record<'verb' | 'noun' | 'adjective', (word: string) => string>
  export default lemmatizer
}
