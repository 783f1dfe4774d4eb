import { DUMMY_FEATURE_TOKEN, DUMMY_SPEECH_TOKEN } from './network/appTokens'

/** What the maker fixes when the site is built, read from the build environment. */
interface BuildSettings {
  /** Scheme and host of the server, as configured; empty means the site's own origin. */
  serverOrigin: string
  featureAppToken: string
  speechAppToken: string
  aiEnabled: boolean
  /** Written into backups. */
  appVersion: string
  /** Where the public site lives, for links that leave the app. */
  siteOrigin: string
  /** The rights lines of the about page. */
  about: { developerName: string; year: string; filingNumber: string; filingLookupUrl: string }
}

const environment = import.meta.env

export const buildSettings: Readonly<BuildSettings> = {
  serverOrigin: environment.VANTREL_SERVER_ORIGIN ?? '',
  featureAppToken: environment.VANTREL_FEATURE_APP_TOKEN ?? DUMMY_FEATURE_TOKEN,
  speechAppToken: environment.VANTREL_SPEECH_APP_TOKEN ?? DUMMY_SPEECH_TOKEN,
  aiEnabled: environment.VANTREL_AI_ENABLED !== 'false',
  appVersion: environment.VANTREL_APP_VERSION ?? '0.1.0',
  siteOrigin: environment.VANTREL_SITE_ORIGIN ?? '',
  about: {
    developerName: environment.VANTREL_ABOUT_DEVELOPER_NAME ?? 'Vantrel',
    year: environment.VANTREL_ABOUT_YEAR ?? '2026',
    filingNumber: environment.VANTREL_ABOUT_FILING_NUMBER ?? '未备案',
    filingLookupUrl: environment.VANTREL_FILING_LOOKUP_URL ?? 'https://beian.miit.gov.cn/',
  },
}
