interface ImportMetaEnv {
  readonly VANTREL_SERVER_ORIGIN?: string
  readonly VANTREL_FEATURE_APP_TOKEN?: string
  readonly VANTREL_SPEECH_APP_TOKEN?: string
  readonly VANTREL_AI_ENABLED?: string
  readonly VANTREL_SITE_ORIGIN?: string
}

declare module 'wink-lemmatizer' {
  const lemmatizer: Record<'verb' | 'noun' | 'adjective', (word: string) => string>
  export default lemmatizer
}
