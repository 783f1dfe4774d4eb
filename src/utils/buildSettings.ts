/**
 * What the maker fixes when the site is built, read from the build environment.
 * Everything here is public in a web build: the tokens name the app to the server, they grant nothing.
 */
export interface BuildSettings {
  /** Scheme and host of the server; the site's own origin when the build names none. */
  serverOrigin: string
  featureAppToken: string
  speechAppToken: string
  aiEnabled: boolean
  /** Where the public site lives, for links that leave the app. */
  siteOrigin: string
}

const environment = import.meta.env

export const buildSettings: Readonly<BuildSettings> = {
  serverOrigin: environment.VANTREL_SERVER_ORIGIN ?? '',
  featureAppToken: environment.VANTREL_FEATURE_APP_TOKEN ?? '0'.repeat(32),
  speechAppToken: environment.VANTREL_SPEECH_APP_TOKEN ?? '1'.repeat(32),
  aiEnabled: environment.VANTREL_AI_ENABLED !== 'false',
  siteOrigin: environment.VANTREL_SITE_ORIGIN ?? '',
}
