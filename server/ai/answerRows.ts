import { isRecord, isText } from '../../src/utils/json'
import { readModelJson } from './modelJson'

/** The rows of an answer. One in JSON, which can't be read before its end, gives those that it stands for. */
export function answerRows(answer: string): string[] {
  return /^[\s[]*\{/m.test(answer) ? jsonRows(readModelJson(answer) ?? {}) : answer.split('\n')
}

/** Each text below its name, with a blank row that ends it. */
function jsonRows(value: unknown, name = '', mark = ''): string[] {
  if (Array.isArray(value)) {
    return value.flatMap((item) =>
      isRecord(item) ? partRows(item, mark) : jsonRows(item, name, mark),
    )
  }
  return isRecord(value)
    ? Object.entries(value).flatMap(([name, item]) => jsonRows(item, name, mark))
    : [...`${mark}${name}: ${value}`.split('\n'), '']
}

/** What is told of one thing stands in one row, and its own parts below it. */
function partRows(part: Record<string, unknown>, mark: string): string[] {
  const texts = Object.values(part).filter(isText)
  const lists = Object.values(part).filter(Array.isArray)
  return [
    `${mark}${texts.slice(0, -1).join(' ')} | ${texts.at(-1)}`,
    ...jsonRows(lists.flat(), '', '- '),
  ]
}
