/*
 * Shows the start screen of the vocabulary test, with its length, four tips and the start button.
 * It holds no state: the parent keeps it mounted with `disabled` set while it fades out, which
 * also blocks a second start.
 */
import { Button } from '../../ui/controls/Button'

interface VocabTestIntroProps {
  itemCount: number
  plannedPseudowords: number
  /** While it fades out. */
  disabled: boolean
  onStart: () => void
}

export function VocabTestIntro({
  itemCount,
  plannedPseudowords,
  disabled,
  onStart,
}: VocabTestIntroProps) {
  // Icon, title and text. The title serves as the React key, so it has to be unique.
  const tips = [
    ['👀', '快速判断', '知道意思选"认识"，不确定选"模糊"，完全没见过选"不认识"'],
    ['🔍', '诚实作答', `测试混入 ${plannedPseudowords} 个假词，夸大回答会被检测到`],
    ['🎯', '个性化校准', '测试结果将作为你的词汇量档案的统计基线'],
    ['📈', '实时调题', '每答 2 题重新评估，后续题目持续逼近你的知识边界'],
  ]
  // React leaves out an attribute that is undefined, so `data-leaving` exists only during the
  // fade.
  return (
    <section className="vtest-intro" data-leaving={disabled ? '' : undefined}>
      <span className="vtest-emblem" aria-hidden="true">
        📊
      </span>
      <h2 className="t-title">测一测你的词汇量</h2>
      <p className="t-sub muted">逐个判断 {itemCount} 个词，约 1 分钟完成</p>
      <ul className="card vtest-tips">
        {tips.map(([icon, title, line]) => (
          <li key={title}>
            <span aria-hidden="true">{icon}</span>
            <div>
              <h3>{title}</h3>
              <p className="t-sub muted">{line}</p>
            </div>
          </li>
        ))}
      </ul>
      <Button block variant="primary" disabled={disabled} onClick={onStart}>
        开始测试
      </Button>
    </section>
  )
}
