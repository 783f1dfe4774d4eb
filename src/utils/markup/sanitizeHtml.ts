import DOMPurify from 'dompurify'

/** http, https, blob and relative URLs; picture and sound elements may also hold data URLs. */
const SAFE_URLS = /^(?:https?:|blob:|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i

/** These let a tap lay an element of the markup over the whole app. */
const OVERLAY_ATTRIBUTES = [
  'command',
  'commandfor',
  'popover',
  'popovertarget',
  'popovertargetaction',
]

/**
 * Makes markup from outside (card packs, dictionaries, backups, the server) safe to insert.
 * Classes, ids, inline styles and data attributes stay. Style elements go: they would reach the
 * whole app, so a caller that needs them confines them first. Ids and names that the page itself
 * uses, such as "title", stay only in markup for a shadow tree, where they hide nothing.
 */
export function sanitizeHtml(html: string, { forShadowTree = false } = {}): string {
  return DOMPurify.sanitize(html, {
    SANITIZE_DOM: !forShadowTree,
    ALLOWED_URI_REGEXP: SAFE_URLS,
    FORBID_TAGS: ['form', 'style'],
    FORBID_ATTR: ['formaction', ...OVERLAY_ATTRIBUTES],
  })
}
