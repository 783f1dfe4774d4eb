import type { HeadwordScript, MdictInfo } from './mdictProtocol'

const HAN = /[\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff]/
const LATIN = /[A-Za-z]/
const SAMPLE_SIZE = 500

/** Whether a dictionary can be expected to know a word: an English one is not offered for Chinese. */
export function mdictMatchesWord(info: MdictInfo | null, word: string, aiOnly: boolean): boolean {
  if (aiOnly || !info) return false
  const scripts = [info.headwordScript, wordScript(word)]
  return !(scripts.includes('cjk') && scripts.includes('latin'))
}

/** The script of a dictionary's headwords, judged by an even sample of them. */
export function classifyHeadwordScript(headwords: readonly string[]): HeadwordScript {
  const step = Math.max(1, Math.floor(headwords.length / SAMPLE_SIZE))
  const length = Math.min(SAMPLE_SIZE, headwords.length)
  if (length === 0) return 'unknown'
  const sample = Array.from({ length }, (_, i) => headwords[i * step]!)
  const shareOf = (script: RegExp) => sample.filter((word) => script.test(word)).length / length
  const [cjk, latin] = [shareOf(HAN), shareOf(LATIN)]
  if (cjk >= 0.7 && latin <= 0.3) return 'cjk'
  if (latin >= 0.7 && cjk <= 0.3) return 'latin'
  return cjk >= 0.15 && latin >= 0.15 ? 'mixed' : 'unknown'
}

function wordScript(word: string): HeadwordScript {
  return classifyHeadwordScript([word])
}
