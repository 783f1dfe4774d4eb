/*
 * Renders the hook in a bare component and follows its labels while the stored setting changes
 * under it, without rendering again by hand.
 */
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { addCustomLinkType, db, setSetting } from '../../../db/database'
import { useLinkTypes } from '../useLinkTypes'

function Labels() {
  const { types, meta } = useLinkTypes()
  return types.map((type) => meta[type]?.label).join(' ')
}

test("link types follow the user's own, and a damaged list leaves the built-in ones", async () => {
  // A custom type left in the settings would add its label to the first expectation.
  await db.settings.clear()
  const page = document.createElement('div')
  const root = createRoot(page)
  root.render(<Labels />)
  await waitFor(() => expect(page.textContent).toBe('近义 反义 相关 同族'))
  await addCustomLinkType({ label: '押韵', fg: 'red', bg: 'pink' })
  await waitFor(() => expect(page.textContent).toBe('近义 反义 相关 同族 押韵'))
  // A lone bracket is no valid JSON, so the list can't be parsed and counts as empty.
  await setSetting('custom_link_types', '[')
  await waitFor(() => expect(page.textContent).toBe('近义 反义 相关 同族'))
  root.unmount()
})
