import type { ReactNode } from 'react'
import { LookupSkeleton } from '../../ai/lookupNotices'
import { stripLeadingTags } from '../../dictionary/glossLines'
import { DictHtmlView } from '../../dictionary/mdict/DictHtmlView'
import { mdictMatchesWord } from '../../dictionary/mdict/headwordScript'
import type { Sense } from '../../dictionary/senses'
import { Chip } from '../../ui/controls/Chip'
import { AiStreamText } from './ai/AiStreamText'
import type { AiDisplay } from './ai/aiDisplay'
import { LookupAiSection, SentenceTranslation } from './ai/LookupAiSection'
import { MyExamples, PhraseList, SenseList } from './lookupLists'
import type { LookupContentProps } from './lookupPanelProps'

export type LookupTab = 'translate' | 'grammar' | 'senses' | 'phrases' | 'dictHtml' | 'history'

interface Answer {
  lookup: LookupContentProps
  ai: AiDisplay
  senses: Sense[]
}

interface LookupBodyProps extends Answer {
  activeTab: LookupTab | null
  onTabChange: (tab: LookupTab | null) => void
}

interface TabChip {
  key: LookupTab
  label: string
  offered: boolean
  count?: number
  content?: ReactNode
}

/** The main meaning, the AI's note, and the chips that open everything else. */
export function LookupBody({ activeTab, onTabChange, ...answer }: LookupBodyProps) {
  const { lookup, ai } = answer
  if (lookup.loading && !lookup.entry && !lookup.notFound) {
    return (
      <section aria-label="加载中">
        <LookupSkeleton />
      </section>
    )
  }

  const chips = tabChips(answer).filter((chip) => chip.offered)
  const activeContent = chips.find((chip) => chip.key === activeTab)?.content
  const awaitsMeaning = !lookup.aiOnly && !ai.meaning && (ai.regenerating || ai.meaningPending)
  return (
    <>
      {awaitsMeaning ? (
        <LookupSkeleton />
      ) : (
        <div className="lookup-answer">
          {!lookup.aiOnly && <MainMeaning {...answer} />}
          <LookupAiSection lookup={lookup} ai={ai} />
        </div>
      )}
      {chips.length > 0 && (
        <div className="lookup-chips">
          {chips.map(({ key, label, count }) => (
            <Chip
              key={key}
              count={count}
              aria-expanded={key === activeTab}
              onClick={() => onTabChange(key === activeTab ? null : key)}
            >
              {label}
            </Chip>
          ))}
        </div>
      )}
      {activeContent && <div className="lookup-tab">{activeContent}</div>}
    </>
  )
}

function MainMeaning({ lookup: { isPhrase, entry }, ai, senses: [first] }: Answer) {
  if (ai.meaning)
    return <AiStreamText className="lookup-meaning" text={ai.meaning} streaming={ai.streaming} />
  if (first) return <p className="lookup-meaning">{first.text}</p>
  const gloss = stripLeadingTags(entry?.t ?? '') || entry?.d || '未找到释义'
  return <p className="lookup-note lookup-gloss">{isPhrase ? '请选择单个单词进行查询' : gloss}</p>
}

function tabChips({ lookup, ai, senses }: Answer): TabChip[] {
  const { aiOnly = false, word = '', mdictInfo = null, historyRecords = [] } = lookup
  // The first sense joins the others when the AI's meaning takes its place.
  const otherSenses = ai.meaning || ai.meaningPending ? senses : senses.slice(1)
  const phrases = (aiOnly ? lookup.selectionPhraseItems : lookup.phraseItems) ?? []
  return [
    {
      key: 'translate',
      label: '翻译',
      offered: ai.shown && !aiOnly,
      content: <SentenceTranslation lookup={lookup} ai={ai} />,
    },
    {
      key: 'grammar',
      label: '语法',
      offered: lookup.panelConfig?.grammarVisible !== false && Boolean(lookup.grammar),
    },
    {
      key: 'senses',
      label: '其他释义',
      offered: !aiOnly && otherSenses.length > 0,
      count: otherSenses.length,
      content: <SenseList senses={otherSenses} lookup={lookup} />,
    },
    {
      key: 'phrases',
      label: '短语',
      offered: phrases.length > 0,
      count: phrases.length,
      content: (
        <PhraseList items={phrases} fallbackGloss={aiOnly ? '' : lookup.aiResult?.meaning} />
      ),
    },
    {
      key: 'dictHtml',
      label: '词典原文',
      offered: mdictMatchesWord(mdictInfo, word, aiOnly),
      content: mdictInfo && <DictHtmlView word={word} info={mdictInfo} />,
    },
    {
      key: 'history',
      label: '例句',
      offered: !aiOnly && historyRecords.length > 0,
      count: historyRecords.length,
      content: <MyExamples lookup={lookup} />,
    },
  ]
}
