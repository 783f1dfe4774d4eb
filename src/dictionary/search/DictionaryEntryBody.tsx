/*
 * Renders one dictionary entry: a section for each part of speech, then the examples that belong
 * to no definition. Both kinds of example end in `Example`, which marks the headword and the typed
 * form. An entry without groups shows its own text instead, and that text falls back from `t` to
 * `d` to a fixed notice.
 */
import { highlightWordParts } from '../../utils/text/textMarks'
import type { DictEntry, ExampleItem } from '../dictionaryClient'
import { type SenseCandidateGroup, splitTextExamples, stripLeadingTags } from '../glossLines'
import './dictionaryEntry.css'

interface MarkedWord {
  word: string
  /** The form that was typed; marked in the examples like the headword. */
  inflection: string
}

interface DictionaryEntryBodyProps extends MarkedWord {
  entry: DictEntry
  posGroups: SenseCandidateGroup[]
}

/**
 * `definitions` and `examples` run in parallel: `definitions[1]` is followed by what `examples[1]`
 * holds, and a gap there leaves the definition alone. When `entry.x` is a string it can't be
 * matched by position, so it gets a section of its own. `pos` and the definition texts are React
 * keys and must not repeat among their siblings.
 */
export function DictionaryEntryBody({ entry, posGroups, ...marked }: DictionaryEntryBodyProps) {
  return (
    <>
      <div className="dict-section">
        {posGroups.map(({ pos, definitions, examples }) => (
          <section key={pos} className="dict-group">
            <h3 className="badge">{pos === 'core.' ? 'core' : pos}</h3>
            <ol>
              {definitions.map((text, i) => (
                <li key={text}>
                  {text}
                  {examples[i]?.d && <EnglishDefinition text={examples[i].d} />}
                  {examples[i]?.en && <Example example={examples[i]} {...marked} />}
                </li>
              ))}
            </ol>
          </section>
        ))}
        {posGroups.length === 0 && (
          <p className="dict-plain">{stripLeadingTags(entry.t ?? '') || entry.d || '暂无释义'}</p>
        )}
      </div>
      {typeof entry.x === 'string' && (
        <section className="dict-section">
          <h3 className="t-small muted">词典例句</h3>
          {splitTextExamples(entry.x).map((example, i) => (
            <Example key={i} example={example} {...marked} />
          ))}
        </section>
      )}
    </>
  )
}

function EnglishDefinition({ text }: { text: string }) {
  return (
    <span className="t-sub sec">
      {' '}
      <span className="badge">英</span> <span lang="en">{text}</span>
    </span>
  )
}

/**
 * Either language may be lacking: no English gives an empty line, no Chinese drops the second
 * paragraph.
 */
function Example({ example, word, inflection }: MarkedWord & { example: ExampleItem }) {
  return (
    <div className="dict-example">
      <p lang="en">{highlightWordParts(example.en ?? '', word, inflection)}</p>
      {example.zh && <p className="t-sub muted">{example.zh}</p>}
    </div>
  )
}
