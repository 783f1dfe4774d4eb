/*
 * Times the study statistics and the hard-word ranking over the same filled history, each beside a
 * bare read of the records.
 */
import type { Bench } from '../../../scripts/bench/bench'
import { DIFFICULT_LIST_SIZE, rankDifficultCards } from '../../reviews/difficultCards'
import { addDays } from '../../utils/time/days'
import { loadStudyStats } from '../stats/studyStats'
import { fillHistory, readHistory } from './history'

export const statistics: Bench = {
  name: 'statistics: the figures, beside reading all cards and half a year of reviews',
  rounds: 1,
  warmUps: 0,
  setup: fillHistory,
  ours: loadStudyStats,
  // The bounds are taken at each call, so the reviews read run from 186 days ago until now.
  bare: () => readHistory(IDBKeyRange.bound(addDays(Date.now(), -186), Date.now())),
}

export const ranking: Bench = {
  name: 'statistics: the hard-word ranking, beside reading all cards and reviews',
  rounds: 1,
  warmUps: 0,
  setup: fillHistory,
  ours: () => rankDifficultCards(DIFFICULT_LIST_SIZE),
  bare: () => readHistory(),
}
