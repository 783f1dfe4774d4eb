import { numberOrZero, parseJson, parseJsonRecord, recordsIn } from '../utils/json'

/** Makes one stored value of a backup's and the device's own, so that neither loses what the user did. */
export type JoinValues = (theirs: string, ours: string) => string

export const keepOurs: JoinValues = (_, ours) => ours

/** The record that is ahead in the first of the fields in which the two differ. */
function chooseByAmount(...fields: string[]): JoinValues {
  return (theirs, ours) => {
    const [backup, own] = [parseJsonRecord(theirs), parseJsonRecord(ours)]
    const leads = fields.map((field) => numberOrZero(backup?.[field]) - numberOrZero(own?.[field]))
    return (leads.find((lead) => lead !== 0) ?? 0) > 0 || !own ? theirs : ours
  }
}

/** A day's study as the device has it that learned more, with the longer time of both. */
export const joinStudyDays: JoinValues = (theirs, ours) => {
  const timeOf = (day: string) => numberOrZero(parseJsonRecord(day)?.studyTime)
  const chosen = chooseByAmount('totalLearned', 'studyTime')(theirs, ours)
  const studyTime = Math.max(timeOf(theirs), timeOf(ours))
  if (studyTime === timeOf(chosen)) return chosen
  return JSON.stringify({ ...parseJsonRecord(chosen), studyTime })
}

/** The record of the later time. One from a clock that ran ahead counts as written now, or it would win for ever. */
export function chooseLatest(field: string): JoinValues {
  const inPast = (text: string) => {
    const record = parseJsonRecord(text)
    const isAhead = numberOrZero(record?.[field]) > Date.now()
    return isAhead ? JSON.stringify({ ...record, [field]: Date.now() }) : text
  }
  return (theirs, ours) => chooseByAmount(field)(inPast(theirs), inPast(ours))
}

/** The larger count of each day. */
export const joinCounts: JoinValues = (theirs, ours) => {
  const joined = parseJsonRecord(ours) ?? {}
  for (const [day, count] of Object.entries(parseJsonRecord(theirs) ?? {})) {
    joined[day] = Math.max(numberOrZero(joined[day]), numberOrZero(count))
  }
  return JSON.stringify(joined)
}

/** Both lists' entries once each, by date where they have one. */
export function joinLists(
  keyOf: (entry: Record<string, unknown>) => string,
  order: 'oldest first' | 'newest first' = 'oldest first',
): JoinValues {
  const direction = order === 'oldest first' ? 1 : -1
  return (theirs, ours) => {
    const entries = [theirs, ours].flatMap((list) => recordsIn(parseJson(list)))
    const byKey = new Map(entries.map((entry) => [keyOf(entry), entry]))
    const isLater = (a: { date?: unknown }, b: { date?: unknown }) =>
      Number(a.date! > b.date!) - Number(a.date! < b.date!)
    return JSON.stringify([...byKey.values()].sort((a, b) => direction * isLater(a, b)))
  }
}

/** The backup's link types, and behind them those that only the device's links have. */
export const joinLinkTypes: JoinValues = (theirs, ours) => {
  const [restored, own] = [theirs, ours].map((list) =>
    recordsIn(parseJson(list)).sort((a, b) => numberOrZero(a.order) - numberOrZero(b.order)),
  )
  const isRestored = new Set(restored!.map(({ id }) => id))
  const types = [...restored!, ...own!.filter(({ id }) => !isRestored.has(id))]
  return JSON.stringify(types.map((type, order) => ({ ...type, order })))
}
