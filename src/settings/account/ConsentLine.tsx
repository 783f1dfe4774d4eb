/*
 * Shows the consent sentence with its two document links, and holds the consent fields that the
 * sign-in requests spread into their data. The tick itself lives with the caller, which must hold
 * back the request until it is set.
 */
import { openExternalUrl } from '../../platform/externalLinks'
import { SITE_ORIGIN } from '../../utils/network/serverOrigin'
import { TickLine } from './fields'

const LEGAL_DOCS_VERSION = '2026-11-19'
const TERMS_URL = `${SITE_ORIGIN}/terms.html`
const PRIVACY_URL = `${SITE_ORIGIN}/privacy.html`

/** Sent with a request that may create an account, once the line is ticked. */
export const ACCEPTED_TERMS = {
  acceptedTerms: true,
  termsVersion: LEGAL_DOCS_VERSION,
  privacyVersion: LEGAL_DOCS_VERSION,
}

export function ConsentLine(props: { ticked: boolean; onChange: (ticked: boolean) => void }) {
  return (
    <TickLine label="同意用户协议与隐私政策" {...props}>
      我已阅读并同意 <LegalLink url={TERMS_URL} title="《用户协议》" /> 与{' '}
      <LegalLink url={PRIVACY_URL} title="《隐私政策》" />
    </TickLine>
  )
}

function LegalLink({ url, title }: { url: string; title: string }) {
  return (
    <a
      href={url}
      onClick={(event) => {
        // The href keeps this a real link, but the click must not navigate the app's own page
        // away.
        event.preventDefault()
        openExternalUrl(url)
      }}
    >
      {title}
    </a>
  )
}
