/*
 * Page that reads a wordbook's id from the route, follows its record in the database and hands id
 * and name to two entry forms, of which one is visible at a time.
 */
import { useState } from 'react'
import { useParams } from 'react-router-dom'
import { db } from '../../db/database'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { SegmentedControl } from '../../ui/controls/SegmentedControl'
import { BatchWords } from './BatchWords'
import { SingleWord } from './SingleWord'
import './addWords.css'

const MODES = [
  { value: 'single', label: '单个' },
  { value: 'batch', label: '批量' },
] as const

/** Puts typed or pasted words into a wordbook, without saving them in the notebook first. */
export function AddWordsPage() {
  // A missing or non-numeric id becomes 0, so the lookup always gets a number.
  const id = Number(useParams().id) || 0
  const deck = useLiveStoreQuery(() => db.decks.get(id), [id], null)
  const { goBack } = useBackTarget()
  const [mode, setMode] = useState<'single' | 'batch'>('single')
  // Null means still loading and undefined means no such record, so the message doesn't flash up
  // before the first result.
  if (deck === undefined) return <p className="page add-words-missing muted">词书不存在</p>

  const wordbook = { id, name: deck?.name || '词书' }
  // Keyed by id: another wordbook gets fresh forms, while the chosen mode stays.
  return (
    <div key={id} className="page add-words">
      <SubPageHeader title="添加到词书" onBack={goBack}>
        <SegmentedControl label="添加方式" choices={MODES} value={mode} onChange={setMode} />
      </SubPageHeader>
      {/* Both stay mounted, so that each keeps what was typed. */}
      <main hidden={mode !== 'single'}>
        <SingleWord wordbook={wordbook} />
      </main>
      <main hidden={mode !== 'batch'}>
        <BatchWords wordbook={wordbook} />
      </main>
    </div>
  )
}
