import type { CardLinkInfo } from '../../db/database'
import { useCardBackSections } from '../../study/card/useCardBackSections'
import { countLinkedWords } from '../editor/wordContext'

/** Says what goes onto the card although the user has hidden its section on card backs. */
export function CardBackNotice({ linkInfo }: { linkInfo: CardLinkInfo }) {
  const { hidden } = useCardBackSections()
  const linkCount = countLinkedWords(linkInfo)
  const notices = [
    hidden.includes('links') && linkCount > 0 && `${linkCount} 个关联词将随卡保存（当前不显示）`,
    hidden.includes('notes') && linkInfo.note && '笔记将随卡保存（当前不显示）',
  ].filter(Boolean)
  if (notices.length === 0) return null
  return <p className="cardify-notice t-small sec">{notices.join(' · ')}</p>
}
