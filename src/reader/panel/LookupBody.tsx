/*
 * Renders what stands below the panel's head: the word's main meaning, the AI section, and a row
 * of chips with the content of the open one. While the dictionary is loading, a skeleton takes the
 * place of everything. After that `tabChips` lists the possible chips with a flag for whether each
 * applies, and the body keeps the offered ones. The open tab is held by the parent, so a tap goes
 * out through `onTabChange` and comes back as `activeTab`.
 */
import type { ReactNode } from 'react'
import { LookupInlineError, LookupSkeleton } from '../../ai/lookupNotices'
import { stripLeadingTags } from '../../dictionary/glossLines'
import { DictHtmlView } from '../../dictionary/mdict/DictHtmlView'
import { mdictMatchesWord } from '../../dictionary/mdict/headwordScript'
import type { Sense } from '../../dictionary/senses'
import { Chip } from '../../ui/controls/Chip'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { AiStreamText } from './ai/AiStreamText'
import type { AiDisplay } from './ai/aiDisplay'
import { LookupAiSection, SentenceTranslation } from './ai/LookupAiSection'
import { MyExamples, PhraseList, SenseList } from './lookupLists'
import type { LookupAnalysis, LookupWord } from './lookupRecords'

export type LookupTab = 'translate' | 'grammar' | 'senses' | 'phrases' | 'dictHtml' | 'history'

interface Answer {
  word: LookupWord
  analysis: LookupAnalysis
  display: AiDisplay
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
  /**
   * Left out for grammar, because `LookupPanel` replaces this whole body when that tab is open.
   */
  content?: ReactNode
}

/** After this long the dictionary's meaning stands in for the AI's, which replaces it when it comes. */
const AI_PATIENCE_MS = 3000

/** The main meaning, the AI's note, and the chips that open everything else. */
export function LookupBody({ activeTab, onTabChange, ...answer }: LookupBodyProps) {
  const { word, analysis, display, senses } = answer
  // A phrase never waits here, as it gets no main meaning. For a word the skeleton stays until the
  // AI's meaning arrives, none is pending any more, or the delay passes with a dictionary sense to
  // show; without a sense it stays on.
  const isMeaningDue = !word.loading && !word.isPhrase && !display.meaning && display.meaningPending
  // This hook has to run before the early return below, since React needs the same hooks in each
  // render.
  const isAiSlow = useDelayedFlag(isMeaningDue, AI_PATIENCE_MS)
  if (word.loading) {
    return (
      <section aria-label="加载中">
        <LookupSkeleton />
      </section>
    )
  }

  const chips = tabChips(answer).filter((chip) => chip.offered)
  // The search runs over the offered chips, so a tab that stops applying shows nothing, even while
  // the parent still names it.
  const activeContent = chips.find((chip) => chip.key === activeTab)?.content
  return (
    <>
      {isMeaningDue && !(isAiSlow && senses.length > 0) ? (
        <LookupSkeleton />
      ) : (
        <div className="lookup-answer">
          {!word.isPhrase && <MainMeaning {...answer} />}
          <LookupAiSection word={word} ai={analysis.ai} display={display} />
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

function MainMeaning({ word: { entry, retry }, display, senses: [first] }: Answer) {
  const { meaning, streaming } = display
  if (meaning)
    return <AiStreamText className="lookup-meaning" text={meaning} streaming={streaming} />
  if (first) return <p className="lookup-meaning">{first.text}</p>
  // Reached when there is neither an AI meaning nor a sense, so a failed load isn't reported as a
  // missing word.
  if (retry) return <LookupInlineError message="词典加载失败，请重试" onAction={retry} />
  // `||` lets a gloss with nothing left after its tags fall through to `d`, and then to the fixed
  // text.
  const gloss = stripLeadingTags(entry?.t ?? '') || entry?.d || '未找到释义'
  return <p className="lookup-note lookup-gloss">{gloss}</p>
}

/**
 * While the AI's meaning is pending the first sense is already counted, so the number holds when
 * the meaning arrives: three senses give 3 before and after, but 2 if there is no AI meaning.
 */
function tabChips({ word, analysis, display, senses }: Answer): TabChip[] {
  const { isPhrase, mdictInfo, examples } = word
  const { ai, phrases, grammar } = analysis
  // The first sense joins the others when the AI's meaning takes its place.
  const otherSenses = display.meaning || display.meaningPending ? senses : senses.slice(1)
  return [
    {
      key: 'translate',
      label: '翻译',
      offered: ai.shown && !isPhrase,
      content: <SentenceTranslation ai={ai} display={display} />,
    },
    { key: 'grammar', label: '语法', offered: grammar !== null },
    {
      key: 'senses',
      label: '其他释义',
      offered: !isPhrase && otherSenses.length > 0,
      count: otherSenses.length,
      content: <SenseList senses={otherSenses} word={word} />,
    },
    {
      key: 'phrases',
      label: '短语',
      offered: phrases.length > 0,
      count: phrases.length,
      content: <PhraseList items={phrases} fallbackGloss={isPhrase ? '' : ai.result?.meaning} />,
    },
    {
      key: 'dictHtml',
      label: '词典原文',
      offered: mdictMatchesWord(mdictInfo, word.word, isPhrase),
      content: mdictInfo && (
        <DictHtmlView word={word.word} selectedForm={word.inflection} info={mdictInfo} />
      ),
    },
    {
      key: 'history',
      label: '例句',
      offered: !isPhrase && examples.records.length > 0,
      count: examples.records.length,
      content: <MyExamples word={word} />,
    },
  ]
}
