/*
 * Lists what `stagedDefinitions` gives for a word, putting a badge before the text where a part of
 * speech is known, and draws nothing for an empty result.
 */
import { type StagedWord, stagedDefinitions } from '../../db/database'
import { PosBadge } from '../../ui/PosBadge'
import './definitionList.css'

/** The stored definitions of a staged word, one a line. */
export function DefinitionList({ word }: { word: StagedWord }) {
  const entries = stagedDefinitions(word)
  if (entries.length === 0) return null
  return (
    <ul className="definition-list t-body">
      {entries.map(({ pos, text }, at) => (
        <li key={at}>
          {pos && <PosBadge pos={pos} />}
          {text}
        </li>
      ))}
    </ul>
  )
}
