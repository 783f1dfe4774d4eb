import { useEffect } from 'react'
import {
  DEFAULT_FILTERS,
  getStagedWordsFiltered,
  type LinkedWordRef,
  type StagedWord,
} from '../../db/database'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import { useIsCurrentPath } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { IconButton } from '../../ui/controls/Button'
import { findSavedLinkedWord } from '../links/openLinkedWord'
import { useLinkTypes } from '../links/useLinkTypes'
import { StagedSentenceRow } from './stagedRows'
import {
  NO_NOTES_OR_LINKS,
  type NotesAndLinks,
  readNotesAndLinks,
  useNotesAndLinks,
} from './useStagedWords'

/** A staged word and one that it is linked to, as they were when the pair opened. */
export interface FocusPair {
  a: StagedWord
  b: StagedWord
  edit: NotesAndLinks
}

/** Null when the linked word is not among the saved ones. */
export async function findFocusPair(a: StagedWord, link: LinkedWordRef): Promise<FocusPair | null> {
  const b = await findSavedLinkedWord(link).catch(() => undefined)
  if (!b) return null
  return { a, b, edit: await readNotesAndLinks([a.id, b.id]).catch(() => NO_NOTES_OR_LINKS) }
}

/** Two linked words, one above the other; it closes when one of them is deleted. */
export function FocusPairView({ pair, onClose }: { pair: FocusPair; onClose: () => void }) {
  // The notebook lives on while another page is in view, which then gets the press.
  useCloseOnBack(useIsCurrentPath(ROUTES.staging), onClose)
  const focusIds = [pair.a.id, pair.b.id]
  const words = useLiveStoreQuery(
    () => getStagedWordsFiltered({ ...DEFAULT_FILTERS, focusIds }, 0, focusIds.length),
    focusIds,
    [pair.a, pair.b],
  )
  const edit = useNotesAndLinks(focusIds, pair.edit)
  const linkTypes = useLinkTypes()
  const [a, b] = focusIds.map((id) => words.find((word) => word.id === id))
  useEffect(() => {
    if (!a || !b) onClose()
  })

  return (
    <div className="page-column">
      <StagedSentenceRow word={a ?? pair.a} edit={edit} linkTypes={linkTypes} />
      <StagedSentenceRow word={b ?? pair.b} edit={edit} linkTypes={linkTypes} highlighted />
      <div className="staged-focus t-sub">
        <p className="one-line">
          聚焦：
          <b lang="en">
            {pair.a.word} ⟷ {pair.b.word}
          </b>
        </p>
        <IconButton icon="close" size={16} label="退出聚焦" onClick={onClose} />
      </div>
    </div>
  )
}
