import { isSingleWord, NO_RANK } from './common.ts'
import type { Ecdict } from './ecdict.ts'
import type { Ranks } from './frequencyTable.ts'

const COLLEGE_EXAMS = ['cet4', 'cet6', 'ky']
const EXAMS = [...COLLEGE_EXAMS, 'ielts', 'toefl', 'gre']
const LAST_BASIC_RANK = 3000

/** The exam lists of each word, such as "cet4 ky", or "base" for a common school word. */
export function buildExamTags(ecdict: Ecdict, ranks: Ranks): [word: string, tags: string][] {
  return [...ecdict.keys()]
    .filter(isSingleWord)
    .sort()
    .flatMap((word) => {
      const tags = examsOf(ecdict.get(word)!.examTags, ranks.get(word) ?? NO_RANK).join(' ')
      return tags ? [[word, tags]] : []
    })
}

// The source tags school words with "ielts" or "gre" too: taken literally, "go" is an IELTS word.
function examsOf(tags: Set<string>, rank: number): string[] {
  const exams = EXAMS.filter((exam) => tags.has(exam))
  if (COLLEGE_EXAMS.some((exam) => tags.has(exam))) return exams
  const isSchoolWord = tags.has('zk') || tags.has('gk')
  if (rank <= LAST_BASIC_RANK) return isSchoolWord ? ['base'] : []
  // A rare school word ("giraffe") would else count as beyond every exam.
  return isSchoolWord ? ['cet4', ...exams] : exams
}
