/*
 * Tells the user that linked words or a note will be saved with the card although their sections
 * are hidden on card backs. It renders nothing when neither case applies.
 */
import { useCardBackSections } from '../../cards/back/useCardBackSections'
import type { CardLinkInfo } from '../../db/database'
import { countLinkedWords } from '../editor/wordContext'

/** Says what goes onto the card although the user has hidden its section on card backs. */
export function CardBackNotice({ linkInfo }: { linkInfo: CardLinkInfo }) {
  const { hidden } = useCardBackSections()
  const notices = wordNotices(hidden, linkInfo)
  if (notices.length === 0) return null
  return <p className="cardify-notice t-small sec">{notices.join(' · ')}</p>
}

function wordNotices(hidden: readonly string[], linkInfo: CardLinkInfo): string[] {
  const linkCount = countLinkedWords(linkInfo)
  const notices: string[] = []
  // Both conditions are needed: a hidden section with no linked words has nothing to announce.
  if (hidden.includes('links') && linkCount > 0) {
    notices.push(`${linkCount} 个关联词将随卡保存（当前不显示）`)
  }
  if (hidden.includes('notes') && linkInfo.note) notices.push('笔记将随卡保存（当前不显示）')
  return notices
}
