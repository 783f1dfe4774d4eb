/*
 * Shows the items of a test as a table, one row for each in the order given, with a button that
 * leads back. It holds no state; the caller supplies the items and decides where "back" goes.
 */
import { Button } from '../ui/controls/Button'
import type { LabItem } from './labRecord'

/**
 * In the order of the cells below. The texts are also the keys, so no two may be the same.
 */
const COLUMNS = ['#', '单词', '档位', 'rank', '阶段', '答案']
const PHASE_BADGES = { phase1: 'badge-new', phase2: 'badge-ok', pseudo: 'badge-warn' }

/**
 * The index counts from 0 and is shown from 1. An item without a rank gets "-", and a pseudo item
 * gets 伪 in place of its phase.
 */
export function LabDetail({ items, onBack }: { items: LabItem[]; onBack: () => void }) {
  return (
    <>
      <Button className="lab-back" small onClick={onBack}>
        ← 返回结果
      </Button>
      <section className="card lab-stack">
        <h1 className="t-lead">逐词答题记录</h1>
        <table className="lab-items t-small num">
          <thead>
            <tr>
              {COLUMNS.map((column) => (
                <th key={column}>{column}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {items.map((item) => (
              <tr key={item.index}>
                <td>{item.index + 1}</td>
                <td lang="en">{item.word}</td>
                <td>
                  <span className={`badge ${PHASE_BADGES[item.phase]}`}>{item.tierName}</span>
                </td>
                <td>{item.cocaRank ?? '-'}</td>
                <td>{item.isPseudo ? '伪' : item.phase}</td>
                <td className={`lab-answer-${item.answer}`}>{item.answerLabel}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </section>
    </>
  )
}
