import type { CardDefinition } from '../../db/database'
import { PosBadge } from '../../ui/PosBadge'

/** One sense with its example; made of spans, so that it can stand in a button. */
export function SenseLine({ def }: { def: CardDefinition }) {
  return (
    <span className="card-sense">
      <PosBadge pos={def.pos} />
      <span>
        <span className="t-body">{def.text}</span>
        {def.example && (
          <span className="t-sub sec" lang="en">
            {def.example}
          </span>
        )}
        {def.exampleTranslation && <span className="t-small muted">{def.exampleTranslation}</span>}
      </span>
    </span>
  )
}
