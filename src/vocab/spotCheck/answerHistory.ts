const SINGLE_CELLS = 15
const GROUP_CELLS = 15

/** At most 30 cells: the last answers one by one, and the older ones in groups, by their majority. */
export function compactAnswerHistory(answers: boolean[]): boolean[] {
  if (answers.length <= SINGLE_CELLS + GROUP_CELLS) return answers
  const older = answers.slice(0, -SINGLE_CELLS)
  const groupStart = (group: number) => Math.floor((group * older.length) / GROUP_CELLS)
  const groups = Array.from({ length: GROUP_CELLS }, (_, group) => {
    const members = older.slice(groupStart(group), groupStart(group + 1))
    return members.filter(Boolean).length > members.length / 2
  })
  return [...groups, ...answers.slice(-SINGLE_CELLS)]
}
