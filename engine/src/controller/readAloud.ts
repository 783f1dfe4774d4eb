import type { TtsSentence, TtsSentenceInfo } from '../protocol'

/** Each step moves to a sentence, marks it and answers its text, empty when there is none. */
export function ttsHere(): string {
  return ''
}

export async function ttsFromCfi(_cfi: string): Promise<string> {
  return ''
}

export async function ttsNext(): Promise<string> {
  return ''
}

export async function ttsPrev(): Promise<string> {
  return ''
}

export async function ttsNextSection(): Promise<string> {
  return ''
}

export async function ttsPrevSection(_last = false): Promise<string> {
  return ''
}

export async function ttsGoToSection(_sectionIndex: number): Promise<string> {
  return ''
}

/** The text of the next sentence, which does not become current. */
export function ttsPrepare(): string | undefined {
  return undefined
}

export function ttsHighlightByCfi(_cfi: string): TtsSentence | null {
  return null
}

export function ttsCurrentInfo(): TtsSentenceInfo {
  return { text: '', cfi: null, sectionIndex: 0, sentenceIndex: -1 }
}

export function ttsSentenceList(): TtsSentence[] {
  return []
}

export function ttsStop(): void {}
