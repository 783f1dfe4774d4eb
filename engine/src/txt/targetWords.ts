import { escapeHtml } from '../shared/markup/escapeHtml'
import type { TxtArticleEnd } from './payload'

/** The forms to mark, longest first, so that "resiliences" is not marked as "resilience" and an s. */
export function markFormsOf(articleEnd: TxtArticleEnd | undefined): string[] {
  const forms = (articleEnd?.targetMarks ?? []).flatMap((mark) => nonEmptyTexts(mark?.hits))
  return [...new Set(forms)].sort((a, b) => b.length - a.length)
}

export function nonEmptyTexts(list: unknown[] | undefined): string[] {
  return (list ?? []).filter((item): item is string => typeof item === 'string' && item !== '')
}

/** The markup of a paragraph with every occurrence of the forms in a mark. */
export function markTargetWords(paragraph: string, forms: string[]): string {
  let pieces = [{ text: paragraph, marked: false }]
  for (const form of forms) {
    pieces = pieces.flatMap((piece) => (piece.marked ? piece : splitAt(piece.text, form)))
  }
  return pieces
    .map(({ text, marked }) =>
      marked ? `<span class="nuvik-tw">${escapeHtml(text)}</span>` : escapeHtml(text),
    )
    .join('')
}

function splitAt(text: string, form: string) {
  return String(text)
    .split(form)
    .flatMap((between, i) => [
      ...(i ? [{ text: form, marked: true }] : []),
      ...(between ? [{ text: between, marked: false }] : []),
    ])
}
