import { parseJson } from '../../src/utils/json'

/** The JSON in a model's answer, an object or a list of them; undefined when there is none. */
export function readModelJson(answer: string): unknown {
  const text = answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1)
  const repaired = repairJson(text)
  return parseJson(text) ?? parseJson(repaired) ?? parseJson(text && `[${repaired}]`)
}

/** Models write speech in straight quotes inside a text, break its lines, and end lists with a comma. */
function repairJson(json: string): string {
  let isInside = false
  return json
    .replace(/\\.|["\n]/gs, (mark, at: number) => {
      if (mark === '\n') return isInside ? '\\n' : mark
      if (mark !== '"') return mark
      if (isInside && !endsText(json, at + 1)) return '\\"'
      isInside = !isInside
      return mark
    })
    .replace(/,(?=\s*[\]}])/g, '')
}

/** A text's own quotes have words behind them, its last one the next mark of the JSON. */
function endsText(json: string, at: number): boolean {
  return /^\s*(?:[:\]}]|,\s*["[{\]}])/.test(json.slice(at, at + 100))
}
