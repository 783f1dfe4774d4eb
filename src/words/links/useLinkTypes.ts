import { useMemo } from 'react'
import { getSetting } from '../../db/settings'
import {
  CUSTOM_LINK_TYPES_KEY,
  catalogOfLinkTypes,
  type LinkTypeMeta,
  parseCustomLinkTypes,
} from '../../db/words/linkTypes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'

/** All link types in the order of display, and how each is shown. */
export function useLinkTypes(): { types: string[]; meta: Record<string, LinkTypeMeta> } {
  const stored = useLiveStoreQuery(() => getSetting(CUSTOM_LINK_TYPES_KEY), [], null)
  return useMemo(() => {
    const { order, meta } = catalogOfLinkTypes(parseCustomLinkTypes(stored))
    return { types: order, meta }
  }, [stored])
}
