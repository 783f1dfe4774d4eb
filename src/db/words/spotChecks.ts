import { db, type NewRecord, type VocabSpotCheck } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

/** One answer about a checked word. */
export type SpotCheckEvidence = NewRecord<VocabSpotCheck>

/** The outcome of one round of checked words. */
export interface SpotCheckRound {
  roundId: string
  date: number
  count: number
  knownCount: number
  /** 0 for a round without words. */
  passRate: number
  /** By how much the round changed the total of known words. */
  impact: number
  checkedLemmas: string[]
}

const MAX_ROUNDS = 10

export async function addSpotCheckEvidence(answers: SpotCheckEvidence[]): Promise<void> {
  if (answers.length) await db.vocabSpotChecks.bulkAdd(answers)
}

/** Whether each checked lemma is known, by its last answer. */
export async function getSpotCheckJudgments(): Promise<Map<string, boolean>> {
  const answers = await db.vocabSpotChecks.orderBy('checkedAt').toArray()
  return new Map(answers.map(({ lemma, known }) => [lemma, known]))
}

/** The last rounds, newest first. */
export function getSpotCheckHistory(): Promise<SpotCheckRound[]> {
  return readSetting(SETTINGS.spotCheckHistory)
}

/** Puts a round first, or in the place it has already. */
export async function appendSpotCheckHistory(round: SpotCheckRound): Promise<void> {
  await db.transaction('rw', db.settings, async () => {
    const rounds = await getSpotCheckHistory()
    const place = rounds.findIndex(({ roundId }) => roundId === round.roundId)
    if (place < 0) rounds.unshift(round)
    else rounds[place] = round
    await writeSetting(SETTINGS.spotCheckHistory, rounds.slice(0, MAX_ROUNDS))
  })
}

export async function getRecentCheckedLemmas(rounds = 3): Promise<Set<string>> {
  const recent = (await getSpotCheckHistory()).slice(0, rounds)
  return new Set(recent.flatMap(({ checkedLemmas }) => checkedLemmas))
}
